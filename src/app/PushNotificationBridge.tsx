import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { showToast } from '@/components/ui/Toast';
import {
  initPushNotifications,
  registerPushAddress,
  routeForNotice,
  setPushHandlers,
  setPushIdentity,
} from '@/services/settings/push-notification.service';

const SHOWN_MS = 8000;

/** Announces orders that come from outside. There while somebody works online; draws nothing. */
export function PushNotificationBridge({ userId, outletId }: { userId: string; outletId: string }) {
  const navigate = useNavigate();
  const open = useEffectEvent((jenis: string | undefined) => void navigate(routeForNotice(jenis)));

  useEffect(() => {
    setPushHandlers({
      // TODO(printing): keep the notice among those of the kitchen, and ring until somebody has seen it
      onMessage: ({ title, body }) =>
        showToast([title || 'Pesanan baru masuk', body].filter(Boolean).join('. '), { ms: SHOWN_MS }),
      onOpened: ({ data }) => open(data.jenis),
    });
    void initPushNotifications().then(registerPushAddress);
  }, []);

  useEffect(() => void setPushIdentity(userId, outletId), [userId, outletId]);
  return null;
}
