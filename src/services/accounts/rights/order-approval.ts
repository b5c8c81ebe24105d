import { bacaSerentak, getFirst, type Query } from '@/db/database';
import { UNPAID_STATUS_SQL } from '@/db/order-status';
import type { OrderAction } from '@/lib/money/refund-instruction';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import { PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { canCancelOrders, holderOf } from '@/lib/people/hak-akses';
import type { StaffActor } from '@/lib/people/kebijakan-staf';
import { approvalWithoutPin } from './approval';
import { hasPermission, may, readPeople } from './person';

/** What decides whether somebody takes something off an unpaid bill alone. */
export interface CancellationFacts {
  person: StaffActor | null;
  /** An earlier shift left the bill unpaid. */
  isInherited: boolean;
  /** The outlet wants a superior for every cancellation. */
  isSuperiorWanted: boolean;
}

/** Of the bill, or of any bill at the outlet; in the turn in which an operation reads its other facts. */
export async function readCancellationFacts(
  read: Query,
  userId: string,
  { orderId = null, outletId = null }: { orderId?: string | null; outletId?: string | null },
): Promise<CancellationFacts> {
  const person = (await readPeople(read, [userId]))(userId);
  const [row] = await read<{ inherited: number; setting: string | null; outlet: number | null }>(
    `SELECT
      EXISTS (SELECT 1 FROM orders JOIN shifts ON shifts.id = COALESCE(orders.shift_id, orders.shift_id_asal)
        WHERE orders.id = ? AND orders.${UNPAID_STATUS_SQL} AND shifts.status = 'closed') AS inherited,
      (SELECT value FROM app_settings WHERE key = 'cancel_require_approval') AS setting,
      (SELECT batal_wajib_atasan FROM outlets WHERE id = COALESCE(?,
        (SELECT outlet_id FROM orders WHERE id = ?),
        (SELECT value FROM app_settings WHERE key = 'outlet_id'))) AS outlet`,
    [orderId, outletId, orderId],
  );
  return {
    person,
    isInherited: row?.inherited === 1,
    isSuperiorWanted: wajibPersetujuanBatal(row?.setting ?? null, row?.outlet),
  };
}

/** Calling off the whole bill. Who may not cancel at all is refused elsewhere, with or without a PIN. */
export function cancellingBillNeedsPin(facts: CancellationFacts): boolean {
  return !may(facts.person, canCancelOrders) && (facts.isInherited || facts.isSuperiorWanted);
}

/** Taking saved lines off it: a superior's PIN also replaces the right that the person lacks. */
export function cancellingItemsNeedsPin(facts: CancellationFacts): boolean {
  return cancellingBillNeedsPin(facts) || !may(facts.person, holderOf('can_cancel_order'));
}

/**
 * What undoing an order asks of somebody: a superior's PIN, or nothing. Whoever answers for a void or refund
 * himself is its approver.
 */
export async function approvalToUndo(
  action: OrderAction,
  userId: string,
  orderId: string,
): Promise<{ needsPin: boolean; own: Approval | null }> {
  if (action === 'cancel') {
    return { needsPin: !userId || (await pembatalanNotaPerluPin(userId, orderId)), own: null };
  }
  const own = await approvalWithoutPin(userId, action === 'void' ? 'can_void_order' : 'can_refund');
  return { needsPin: own === null, own };
}

/** Lets saved lines leave their bill: who does it alone needs nobody, others have a superior agree. */
export async function approveItemCancellation(
  {
    userId,
    orderId,
    lines,
    reason,
  }: {
    userId: string;
    orderId: string;
    lines: readonly { name: string; quantity: number; satuan: string | null }[];
    reason: string;
  },
  approvedBy: Approval | null,
): Promise<Approval | null> {
  if (approvedBy || !(await pembatalanBarangNotaPerluPin(userId, orderId))) return approvedBy;
  throw new PerluPersetujuan(
    'Barang yang sudah tersimpan di nota akan dibatalkan. Masukkan PIN manager atau owner.',
    {
      right: 'can_cancel_order',
      title: 'Setujui Pembatalan Barang',
      details: [
        ...lines.map(({ name, quantity, satuan }) => [name, formatQtyTimesSign(quantity, satuan)] as const),
        `Alasan: ${reason}`,
      ],
    },
  );
}

export function pembatalanNotaPerluPin(userId: string, orderId: string): Promise<boolean> {
  return ask(userId, { orderId }, cancellingBillNeedsPin);
}

export function pembatalanBarangNotaPerluPin(userId: string, orderId: string): Promise<boolean> {
  return ask(userId, { orderId }, cancellingItemsNeedsPin);
}

export function diskonWarisanPerluAtasan(orderId: string | null, userId: string): Promise<boolean> {
  return ask(userId, { orderId }, (facts) => facts.isInherited && !may(facts.person, canCancelOrders));
}

export function pelakuBolehBatalNota(userId: string): Promise<boolean> {
  return hasPermission(userId, 'can_cancel_order');
}

export function wajibPersetujuanBatal(
  setting: string | null,
  outletSwitch: number | null | undefined,
): boolean {
  return setting === '1' || outletSwitch === 1;
}

// Single answers. The app's operations read all facts in their own turn, and its screens ask `approvalToUndo`.

export function pembatalanPerluPin(userId: string, outletId: string | null): Promise<boolean> {
  return ask(userId, { outletId }, cancellingBillNeedsPin);
}

export function pembatalanBarangPerluPin(userId: string, outletId: string | null): Promise<boolean> {
  return ask(userId, { outletId }, cancellingItemsNeedsPin);
}

export async function voidPerluPin(userId: string): Promise<boolean> {
  return (await approvalWithoutPin(userId, 'can_void_order')) === null;
}

export async function refundPerluPin(userId: string): Promise<boolean> {
  return (await approvalWithoutPin(userId, 'can_refund')) === null;
}

export function pembatalanWajibPersetujuan(outletId: string | null): Promise<boolean> {
  return ask('', { outletId }, (facts) => facts.isSuperiorWanted);
}

/** Whether an earlier shift left this bill unpaid. */
export function notaWarisan(orderId: string | null): Promise<boolean> {
  return ask('', { orderId }, (facts) => facts.isInherited);
}

export async function orderOutletId(orderId: string): Promise<string | null> {
  const order = await getFirst<{ outlet_id: string | null }>('SELECT outlet_id FROM orders WHERE id = ?', [
    orderId,
  ]);
  return order?.outlet_id ?? null;
}

function ask(
  userId: string,
  about: { orderId?: string | null; outletId?: string | null },
  question: (facts: CancellationFacts) => boolean,
): Promise<boolean> {
  return bacaSerentak(async (read) => question(await readCancellationFacts(read, userId, about)));
}
