import { canManageReservations } from '@/lib/floor/reservation';
import { useAppStore } from '@/stores/app.store';
import { useAuthStore } from '@/stores/auth.store';

/** Owners and managers may; cashiers where the outlet lets them. */
export function useMayManageReservations(): boolean {
  const role = useAuthStore((state) => state.currentUser?.role ?? '');
  const mayCashiers = useAppStore((state) => state.outlet?.kasir_kelola_reservasi === 1);
  return canManageReservations(role, mayCashiers);
}
