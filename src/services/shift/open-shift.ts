/*
 * Opens a cashier's drawer as one row in shifts and then notes it in the audit log. openShift
 * hands writeChecked two functions: readOpening gathers the facts, and open judges them and
 * returns the insert together with the condition that stands in its way. Refusals are thrown from
 * open, so a refused opening leaves openShift before logAction is reached. The facts that open
 * passes back as its result decide what the audit entry tells.
 */
import { logAction } from '@/db/audit';
import { writeChecked, type CheckedChange } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { insertRow } from '@/db/statements';
import type { Approval } from '@/lib/people/approval';
import { isSuperior } from '@/lib/people/hak-akses';
import { nowIso } from '@/lib/time';
import { may, readPeople } from '@/services/accounts/rights/person';
import {
  drawerDeviceLabel,
  findOtherDeviceDrawer,
  ShiftMasihTerbukaDiPerangkatLain,
  type OtherDeviceDrawer,
} from '@/services/cash/other-device-drawer';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';
import { newDrawerId } from '@/services/kitchen/older-version';
import { listInheritedOrders, type UnpaidOrderRow } from '@/services/order/lists/open-orders';

export interface OpenShiftRequest {
  userId: string;
  outletId: string;
  name: string;
  openingCash: number;
  notes?: string | null;
  /** The cashier has declared to have received the unpaid orders of earlier shifts. */
  terimaWarisan?: boolean;
  /** Allows it while another device still holds the cashier's drawer. */
  approvedBy?: Approval | null;
}

/** Opens the cashier's drawer and returns the id of its shift. */
export async function openShift(request: OpenShiftRequest): Promise<string> {
  const { userId, name, openingCash, approvedBy = null } = request;
  // Made before the write because the row, the audit entry and the caller must all carry the same
  // id.
  const id = newDrawerId();
  const { elsewhere, inherited } = await writeChecked(
    (read) => readOpening(read, request),
    (facts) => open(facts, id, request),
  );
  // The approver is named only when a drawer elsewhere made the approval necessary; one handed in
  // without need is left out. The inherited orders are listed with number and total, as an empty
  // list when there are none.
  await logAction({
    category: 'shift',
    action: 'open',
    userId,
    targetId: id,
    targetType: 'shift',
    approvedBy: elsewhere ? approvedBy : null,
    detail: {
      openingCash,
      name,
      ...(elsewhere && {
        shiftLainMasihTerbuka: {
          id: elsewhere.id,
          perangkat: drawerDeviceLabel(elsewhere),
          dibuka: elsewhere.opened_at,
        },
      }),
      pesananDiterima: inherited.map((order) => ({ nomor: order.local_order_number, total: order.total })),
    },
  });
  return id;
}

type OpeningFacts = Awaited<ReturnType<typeof readOpening>>;

async function readOpening(read: Query, { userId, outletId, approvedBy }: OpenShiftRequest) {
  // None of these reads needs the result of another, so they run side by side. They use the query
  // function that was handed in rather than one of their own.
  const [own, elsewhere, person, inherited, [cashier]] = await Promise.all([
    getOpenShiftOfUser(userId, outletId, read),
    findOtherDeviceDrawer(userId, outletId, read),
    readPeople(read, [approvedBy]),
    listInheritedOrders(outletId, read),
    read<{ name: string }>('SELECT name FROM users WHERE id = ?', [userId]),
  ]);
  return { own, elsewhere, approver: person(approvedBy), inherited, cashier };
}

function open(
  { own, elsewhere, approver, inherited, cashier }: OpeningFacts,
  id: string,
  request: OpenShiftRequest,
): CheckedChange<{ elsewhere: OtherDeviceDrawer | null; inherited: readonly UnpaidOrderRow[] }> {
  const { userId, outletId, name, openingCash, notes } = request;
  // The order of the checks decides which refusal the cashier sees: the user's own open shift here
  // comes before a drawer elsewhere, and both come before the cash and the inherited orders.
  if (own) {
    throw new Error(
      `Shift "${own.name || '(tanpa nama)'}" masih terbuka untuk user ini. Tutup dulu sebelum buka shift baru.`,
    );
  }
  // A missing approval gets an error class of its own, so that callers can tell it from the plain
  // errors. An approval by someone without the rank falls through to the next check.
  if (elsewhere && !request.approvedBy) {
    throw new ShiftMasihTerbukaDiPerangkatLain(elsewhere, cashier?.name ?? '');
  }
  if (elsewhere && !may(approver, isSuperior)) {
    throw new Error('Penyetuju buka shift harus owner atau manajer yang aktif.');
  }
  // Written as a negation so that NaN is refused too: NaN >= 0 is false, while 0 passes.
  if (!(openingCash >= 0)) throw new Error('Modal awal tidak boleh negatif.');
  if (inherited.length > 0 && !request.terimaWarisan) {
    throw new Error(
      `Ada ${inherited.length} pesanan belum dibayar dari shift sebelumnya. Nyatakan dulu bahwa daftarnya sudah diterima.`,
    );
  }
  return {
    // A second tap, or one on another screen, opens no second drawer.
    obstacles: [
      {
        condition: "EXISTS (SELECT 1 FROM shifts WHERE user_id = ? AND outlet_id = ? AND status = 'open')",
        values: [userId, outletId],
      },
    ],
    statements: [
      insertRow('shifts', {
        id,
        outlet_id: outletId,
        user_id: userId,
        name: name.trim() || null,
        opened_at: nowIso(),
        opening_cash: openingCash,
        status: 'open',
        notes: notes?.trim() || null,
      }),
    ],
    result: { elsewhere, inherited },
  };
}
