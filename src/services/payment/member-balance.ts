import { arenaRequest } from '@/services/central/arena-request';

/** Members who pay in beforehand. What they have left is known to the central server alone. */
export interface BalanceMember {
  id: string;
  nama: string;
  nomor: string;
  saldo: number;
  /** Without one, the personal code of the phone number takes its place. */
  punya_pin: boolean;
}

export interface BalanceChargeRequest {
  member_id: string;
  order_id: string;
  jumlah: number;
  /** As the member typed it. */
  pin: string;
  user_id: string;
}

const CONTEXT = 'Bayar saldo member';

export async function findBalanceMember(text: string): Promise<BalanceMember | null> {
  const path = `/member/cari?kunci=${encodeURIComponent(text.trim())}`;
  return (await arenaRequest<BalanceMember | null | undefined>(path, {}, CONTEXT)) ?? null;
}

export async function chargeMemberBalance(body: BalanceChargeRequest): Promise<void> {
  await arenaRequest('/member/potong', { method: 'POST', body }, CONTEXT);
}

/** Gives back what was charged for the bill. */
export async function undoMemberBalanceCharge(orderId: string, userId: string): Promise<void> {
  const body = { order_id: orderId, user_id: userId };
  await arenaRequest('/member/batal-potong', { method: 'POST', body }, CONTEXT);
}
