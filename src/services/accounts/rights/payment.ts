import type { Tables } from '@/db/rows';
import { holderOf, isActiveOwner } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { may, requireRight } from './person';

/** Whoever takes the money of a sale, as the database knows them at that moment. */
export function assertMayTakePayment(person: StaffActor | null): void {
  if (may(person, holderOf('can_settle_payment'))) return;
  throw new Error(
    'Akun ini tidak berhak menerima pembayaran. Simpan pesanannya, lalu minta kasir yang menutupnya.',
  );
}

/** Where the outlet wants it, a guest's debt is an owner's decision. */
export function assertMayGiveCredit(
  outlet: Pick<Tables['outlets'], 'bon_wajib_pemilik'> | null,
  people: readonly (StaffActor | null)[],
): void {
  if (outlet?.bon_wajib_pemilik !== 1 || people.some((person) => may(person, isActiveOwner))) return;
  throw new Error('Bon pelanggan di outlet ini wajib disetujui owner.');
}

/** Whoever decides on money that a guest says to have sent. */
export async function requireGuestPaymentRight(userId: string): Promise<void> {
  const refusal = 'Kasir yang masuk belum punya hak menerima pembayaran.';
  await requireRight(userId, holderOf('can_settle_payment'), refusal);
}
