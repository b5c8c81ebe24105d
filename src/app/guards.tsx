import type { ReactNode } from 'react';
import { Navigate } from 'react-router';
import { holdsPermission, type PermissionFlag, type Role } from '@/lib/people/hak-akses';
import type { RoleMenu } from '@/lib/shell/menu-model';
import { pathOf } from '@/lib/shell/screens';
import { useAuthStore } from '@/stores/auth.store';
import { useFeatureFlags, type FeatureFlags } from '@/stores/feature-flags';
import { useMenuModel } from '@/stores/menu-model';

interface ProtectedOptions {
  roles?: readonly Role[];
  permission?: PermissionFlag;
  fallbackTo?: string;
}

/** Who may see a screen: signed in, with own credentials, in the right role, with the right. */
export function ProtectedRoute({
  roles,
  permission,
  fallbackTo = pathOf('cashier'),
  children,
}: ProtectedOptions & { children: ReactNode }) {
  const user = useAuthStore((state) => state.currentUser);
  const permissions = useAuthStore((state) => state.permissions);
  const mustReplaceCredentials = useAuthStore((state) => state.wajibGantiKredensial);

  if (!user) return <Navigate to={pathOf('login')} replace />;
  if (mustReplaceCredentials) return <Navigate to={pathOf('defaultCredentials')} replace />;
  const rightRole = !roles?.length || roles.includes(user.role as Role);
  const rightGranted = !permission || holdsPermission(user, permissions, permission);
  return rightRole && rightGranted ? children : <Navigate to={fallbackTo} replace />;
}

/** Waits for the role menu rather than sending anybody away too early. */
export function MenuGate({ boleh, children }: { boleh: (menu: RoleMenu) => boolean; children: ReactNode }) {
  const { menu, siap } = useMenuModel();
  if (!menu) return <Navigate to={pathOf('login')} replace />;
  if (!siap) return null;
  if (boleh(menu)) return children;
  return <Navigate to={pathOf(menu.stasiunDapur ? 'kitchen' : 'cashier')} replace />;
}

interface FeatureGateProps {
  feature: Exclude<keyof FeatureFlags, 'businessType' | 'labels'>;
  fallbackTo?: string;
  children: ReactNode;
}

export function FeatureGate({ feature, fallbackTo = pathOf('dashboard'), children }: FeatureGateProps) {
  return useFeatureFlags()[feature] ? children : <Navigate to={fallbackTo} replace />;
}
