import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import { pathOf } from '@/lib/shell/screens';
import { backButton } from '@/platform/lifecycle';
import { useAuthStore } from '@/stores/auth.store';
import { useMenuModel } from '@/stores/menu-model';

const EXIT_CONFIRM_WINDOW_MS = 2000;

/** The tablet's back button: back through the screens, then a double press to leave the app. */
export function BackButtonHandler() {
  const { menu } = useMenuModel();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const isLocked = useAuthStore((state) => state.isLocked);
  const promptedAt = useRef(-Infinity);
  const home = menu?.stasiunDapur ? pathOf('kitchen') : pathOf('home');

  const offerToLeave = () => {
    const now = performance.now();
    if (now - promptedAt.current < EXIT_CONFIRM_WINDOW_MS) return backButton.leaveApp();
    promptedAt.current = now;
    showToast('Tekan sekali lagi untuk keluar', { ms: EXIT_CONFIRM_WINDOW_MS });
  };

  const press = useEffectEvent(({ canGoBack }: { canGoBack: boolean }) => {
    const atRoot = [pathOf('home'), pathOf('login'), pathOf('connectTablet'), home].includes(pathname);
    if (atRoot || isLocked) return offerToLeave();
    void (canGoBack ? navigate(-1) : navigate(home, { replace: true }));
  });

  useEffect(() => (backButton.tersedia ? backButton.onPress(press) : undefined), []);
  return null;
}
