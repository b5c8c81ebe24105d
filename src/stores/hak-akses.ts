import {
  batchCancelRefusal,
  canCancelOrders,
  canDeleteLocalData,
  canDeleteMenu,
  canExportData,
  canRefundOrders,
  canVoidOrders,
  holdsPermission,
  menuEditRefusal,
  stockInputRefusal,
  type HeldFlags,
  type PermissionFlag,
  type RightsHolder,
} from '@/lib/people/hak-akses';
import { useAuthStore } from './auth.store';

/** The rules of `lib/hak-akses` asked for whoever is signed in. */
function useRight(allowed: (user: RightsHolder | null, flags: HeldFlags) => boolean): boolean {
  return useAuthStore((state) => allowed(state.currentUser, state.permissions));
}

export const useHasPermission = (flag: PermissionFlag) =>
  useRight((user, flags) => holdsPermission(user, flags, flag));
export const useHasCancelRight = () => useHasPermission('can_cancel_order');
export const useCanExportData = () => useRight(canExportData);
export const useCanEditMenu = () => useRight((user, flags) => menuEditRefusal(user, flags) === null);
export const useCanInputStock = () => useRight((user, flags) => stockInputRefusal(user, flags) === null);
export const useCanCancelBatch = () => useRight((user, flags) => batchCancelRefusal(user, flags) === null);
export const useCanDeleteMenu = () => useRight(canDeleteMenu);
export const useCanDeleteLocalData = () => useRight(canDeleteLocalData);
/** Screens offer it to whoever has the right, if need be with a superior's PIN: `useHasCancelRight`. */
export const useCanCancelOrders = () => useRight(canCancelOrders);
export const useCanVoidOrders = () => useRight(canVoidOrders);
export const useCanRefundOrders = () => useRight(canRefundOrders);
