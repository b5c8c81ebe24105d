/*
 * Decides whether somebody may add, change or cancel reservations, from the person's role and one
 * switch of the outlet. The rule itself is a pure function over facts already read; one wrapper
 * turns its no into an error, another reads both facts first and answers true or false.
 */
import { bacaSerentak } from '@/db/database';
import { readOutlet } from '@/db/current-outlet';
import type { Tables } from '@/db/rows';
import { canManageReservations } from '@/lib/floor/reservation';
import { isActiveUser } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { readPeople } from './person';

export const PESAN_RESERVASI_HANYA_ATASAN =
  'Menambah, mengubah dan membatalkan reservasi dilayani owner atau manajer. Owner bisa mengizinkan kasir lewat pengaturan outlet.';

type Policy = Pick<Tables['outlets'], 'kasir_kelola_reservasi'> | null;

export function maySetReservations(person: StaffActor | null, outlet: Policy): boolean {
  // The active check comes first because it also rules out null before `role` is read. A missing
  // outlet counts as a switch that is off.
  return isActiveUser(person) && canManageReservations(person.role, outlet?.kasir_kelola_reservasi === 1);
}

export function assertMayManageReservations(person: StaffActor | null, outlet: Policy): void {
  if (!maySetReservations(person, outlet)) throw new Error(PESAN_RESERVASI_HANYA_ATASAN);
}

/** Screens ask the stores, and operations `maySetReservations` with what they have read. */
export function mayManageReservations(userId: string, outletId: string): Promise<boolean> {
  return bacaSerentak(async (read) => {
    // Both reads go through the same `read`, so person and outlet are judged within one turn.
    const [person, outlet] = await Promise.all([readPeople(read, [userId]), readOutlet(outletId, read)]);
    return maySetReservations(person(userId), outlet);
  });
}
