import type { ReactNode } from 'react';
import { Navigate } from 'react-router';
import { ShiftGate } from '@/components/ShiftGate';
import { pathOf, SCREENS, type ScreenDefinition, type ScreenId } from '@/lib/shell/screens';
import { useAuthStore } from '@/stores/auth.store';
import { FeatureGate, MenuGate, ProtectedRoute } from './guards';
import { PAGES, page } from './pages';

const KitPage = import.meta.env.DEV ? page(() => import('@/pages/dev/KitPage'), 'KitPage') : null;

export const screenRoutes: { path: string; element: ReactNode }[] = [
  ...(Object.keys(SCREENS) as ScreenId[]).map((id) => ({ path: SCREENS[id].path, element: guarded(id) })),
  { path: `${pathOf('reports')}/shift`, element: <Navigate to={`${pathOf('reports')}?tab=shift`} replace /> },
  ...(KitPage ? [{ path: '/dev/kit', element: <KitPage /> }] : []),
  { path: '*', element: <WayIn /> },
];

/** Behind its guards, the innermost first; each asks only when the ones around it let the user pass. */
function guarded(id: ScreenId): ReactNode {
  const { right, feature, withoutFeature }: ScreenDefinition = SCREENS[id];
  const Page = PAGES[id];
  let screen: ReactNode = <Page />;
  if (right === 'anybody') return screen;

  if (feature) {
    screen = (
      <FeatureGate feature={feature} fallbackTo={withoutFeature && pathOf(withoutFeature)}>
        {screen}
      </FeatureGate>
    );
  }
  const { menu, openShift, otherwise, ...needed } = right;
  if (menu) screen = <MenuGate boleh={menu}>{screen}</MenuGate>;
  if (openShift) screen = <ShiftGate>{screen}</ShiftGate>;
  return (
    <ProtectedRoute {...needed} fallbackTo={otherwise && pathOf(otherwise)}>
      {screen}
    </ProtectedRoute>
  );
}

function WayIn() {
  const signedInUser = useAuthStore((state) => state.currentUser);
  return <Navigate to={pathOf(signedInUser ? 'home' : 'login')} replace />;
}
