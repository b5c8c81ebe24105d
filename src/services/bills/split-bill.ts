import { logAction } from '@/db/audit';
import { readOutlet } from '@/db/current-outlet';
import type { CheckedChange } from '@/db/checked-change';
import { bacaSerentak, type BatchStatement, type Query } from '@/db/database';
import { insertQuietly, insertRow, updateQuietly, updateRow } from '@/db/statements';
import {
  splitMadeCounts,
  validateSplitSelection,
  type SplitChoice,
  type SplitPlan,
  type SplitPlanEntry,
} from '@/lib/money/bill-split';
import { committed } from '@/lib/committed';
import { calculateOrderTotals, type OrderTotals } from '@/lib/money/order-totals';
import { splitNote } from '@/lib/order/bill-notes';
import type { AppliedDiscount, CartLine } from '@/lib/order/cart-line';
import { orderDiscountOn } from '@/lib/order/discount';
import { splitReason } from '@/lib/order/move-reasons';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { derivedId } from '@/lib/derived-id';
import { portionId } from '@/lib/order/portion-id';
import { readCancellationFacts } from '@/services/accounts/rights/order-approval';
import { changeOrder } from '@/services/order/bill/change-order';
import { belumLunas, type OrderRow } from '@/services/order/ground/order-row';
import { assertOrderHeldHere } from '@/services/order/ground/order-holder';
import { othersBillDividedStatement } from '@/services/order/ground/others-bills';
import { billContent, orderDiscountRow, rowsBehind } from '@/services/order/ground/bill-content';
import { nextOrderNumber, numberTaken } from '@/services/order/bill/order-number';
import { totalsColumns } from '@/services/order/bill/totals-columns';
import {
  pernyataanBuangPotonganBasi,
  releaseDiscountStatements,
} from '@/services/order/price/released-discounts';
import {
  readDivisibleBill,
  type DivisibleBill,
  type StoredBill,
  type StoredLine,
} from '@/services/order/ground/stored-bill';
import { assertNotPriceLocked, resolveTariff } from '@/services/order/price/tariff';
import {
  copyLine,
  insertLineStatements,
  moveKitchenMarksStatement,
  splitKitchenMarksStatements,
  withLines,
  type LineCopy,
  type WholeLine,
} from './copy-lines';
import { adoptOrderForKitchen } from '@/services/kitchen/adoption';
import { bacaBarisPisah } from './split-lines';

export const PESAN_PISAH_NOTA_MEMBER =
  'Nota ini memakai diskon member, jadi tidak bisa dipisah. Lepas diskon membernya dulu atau bayar notanya langsung.';

export interface SplitOptions {
  /** Instead of the note that it was split off. */
  keterangan?: string;
  /** The guests' own bill goes with the new order. */
  bawaTagihan?: boolean;
  /** The bill is being paid without them: what forbids dividing it has nothing to do with them. */
  areLater?: boolean;
  /** The new order belongs to this games session, and so to no table. */
  arenaSesiId?: string;
  arenaMeja?: string;
}

/** Moves the chosen lines into a new open order, so that they can be paid or moved by themselves. */
export async function pisahNotaTerbuka(
  orderId: string,
  choices: readonly SplitChoice[],
  userId: string,
  options: SplitOptions = {},
): Promise<{ baruId: string; nomor: string }> {
  // Both orders then know what the kitchen has.
  await adoptOrderForKitchen(orderId).catch(() => undefined);
  const divided = await changeOrder(
    orderId,
    (read) => readSplit(read, orderId),
    (facts) => divide(facts, { choices, userId, options }),
  );
  tellDivided(divided, userId);
  return { baruId: divided.moved.order.id, nomor: divided.moved.order.local_order_number };
}

/** What follows a division that is stored. */
export function tellDivided({ from, moved, plan }: Divided, userId: string): void {
  const [{ id: orderId }, { id: baruId }] = [from, moved.order];
  committed({ kind: 'divided', orderId, userId, otherOrderId: baruId });
  void logAction({
    category: 'order',
    action: 'order_split',
    userId,
    targetType: 'order',
    targetId: orderId,
    detail: {
      asal: from.local_order_number,
      baru: moved.order.local_order_number,
      baru_id: baruId,
      baris: plan.pindah.length,
      nilai: plan.nilaiPindah,
    },
  });
}

export interface SplitPreview {
  whole: number;
  moved: number;
  left: number;
  /** An amount, which stays with what is left; a percentage goes along with each part. */
  discount: AppliedDiscount | null;
}

/** What both parts would cost, or the refusal. */
export function pratinjauPisahNota(orderId: string, choices: readonly SplitChoice[]): Promise<SplitPreview> {
  return bacaSerentak(async (read) => {
    const facts = await readSplit(read, orderId);
    assertDivisible(facts);
    const parts = priceSplitParts(facts, validateSplitSelection(facts.choosable, choices).pindah);
    const { utuh, baru, sisa, discounts } = parts;
    const discount = discounts.moved ? null : discounts.left;
    return { whole: utuh.total, moved: baru.total, left: sisa.total, discount };
  });
}

export type SplitFacts = Awaited<ReturnType<typeof readSplit>>;

export async function readSplit(read: Query, orderId: string) {
  const bill = await readDivisibleBill(read, orderId, 'Nota tidak ditemukan.');
  const { outlet_id, table_id } = bill.order;
  const [choosable, outlet, [table = null], { isInherited }, nomor] = await Promise.all([
    bacaBarisPisah(orderId, read),
    readOutlet(outlet_id, read),
    read<{ table_number: string; isOfOutlet: number }>(
      `SELECT meja.table_number, ruang.outlet_id IS ? AS isOfOutlet FROM dining_tables AS meja
       LEFT JOIN dining_rooms AS ruang ON ruang.id = meja.room_id WHERE meja.id = ?`,
      [outlet_id, table_id],
    ),
    readCancellationFacts(read, '', { orderId }),
    nextOrderNumber(read),
  ]);
  return { bill, choosable, outlet, table, isInherited, nomor };
}

export interface Split {
  choices: readonly SplitChoice[];
  userId: string;
  options: SplitOptions;
}

export interface Divided {
  from: OrderRow;
  /** The new order, as it is stored. */
  moved: DivisibleBill;
  plan: SplitPlan;
}

/** The change that takes the chosen lines out of a bill, for an operation that stores it. */
export function divide(
  facts: SplitFacts,
  { choices, userId, options }: Split,
): CheckedChange<Divided> & { statements: readonly BatchStatement[] } {
  const { bill, table, nomor } = facts;
  const { order, lines } = bill;
  assertDivisible(facts, options.areLater);
  // What the parts would cost is told before the bill is taken over.
  assertOrderHeldHere(bill);
  // Rent that has joined a bill while that is being paid goes on alone, as it had come.
  const choosable = options.areLater
    ? facts.choosable.map((line) => ({ ...line, sewa: false }))
    : facts.choosable;
  const plan = validateSplitSelection(choosable, choices);
  const { discounts, ...totals } = priceSplitParts(facts, plan.pindah, options.areLater);
  const now = nowIso();
  const from = `${splitNote(order.local_order_number)}${table ? ` meja ${table.table_number}` : ''}`;
  // What players order while they pay is for their game, too.
  const game = options.areLater
    ? { id: order.arena_sesi_id, table: order.arena_meja }
    : { id: options.arenaSesiId, table: options.arenaMeja };
  const staysAtTable = !game.id && order.order_type === 'dine_in' && table?.isOfOutlet === 1;
  const baru = {
    ...copiedColumns(order),
    ...totalsColumns(totals.baru),
    ...(options.bawaTagihan ? guestBillColumns(order) : {}),
    id: newId(),
    local_order_number: nomor,
    user_id: userId,
    table_id: staysAtTable ? order.table_id : null,
    arena_sesi_id: game.id ?? null,
    arena_meja: game.table ?? null,
    discount_pct: 0,
    deposit_amount: 0,
    status: 'open' as const,
    notes: options.keterangan ?? from,
    created_at: now,
  };
  const copies = plan.pindah.map((entry) => {
    const line = lines.find(({ id }) => id === entry.id)!;
    return { line, ...copiesOf(line, bill, entry, baru.id, now) };
  });
  const given = orderDiscountRow(bill.discounts);
  const along =
    given && discounts.moved
      ? [
          {
            ...given,
            id: derivedId(given.id, baru.id),
            order_id: baru.id,
            amount: discounts.moved.amount,
            approved_by: discounts.moved.approved_by,
            synced_at: null,
            versi_lokal: 0,
          },
        ]
      : [];
  const statements = [
    insertRow('orders', baru),
    othersBillDividedStatement(order.id, baru.id),
    ...along.map((row) => insertQuietly('order_discounts', row)),
    pernyataanBuangPotonganBasi(order.id),
    ...copies.flatMap(({ line, moved, left }) => movedLineStatements(line, moved, left, nomor, now)),
    ...(discounts.left ? orderDiscountStatements(bill, discounts.left) : []),
    updateRow('orders', order.id, {
      ...totalsColumns(totals.sisa),
      loyalty_discount_amount: order.loyalty_discount_amount,
    }),
  ];
  const moved = withLines(
    // The fee stays with what is left, and whatever else a bill can have forbids dividing it.
    { ...bill, order: { ...order, ...baru, delivery_fee: 0 }, lines: [], discounts: along },
    copies.map((copy) => copy.moved),
  );
  return { obstacles: [numberTaken(nomor)], statements, result: { from: order, moved, plan } };
}

function assertDivisible({ bill, isInherited }: SplitFacts, areLater = false): void {
  const { order } = bill;
  if (!belumLunas(order.status)) throw new Error('Hanya nota yang belum lunas yang bisa dipisah.');
  if (areLater) return;
  if (order.loyalty_discount_amount > 0) throw new Error(PESAN_PISAH_NOTA_MEMBER);
  assertNotPriceLocked(order);
  if (bill.hasDeposit) {
    throw new Error('Nota reservasi atau pesanan ber-DP tidak bisa dipisah. Bayar notanya langsung.');
  }
  if (isInherited) {
    throw new Error('Pesanan dari shift sebelumnya tidak bisa dipisah. Selesaikan pembayarannya dulu.');
  }
}

/** The delivery fee stays with what is left. */
function priceSplitParts(
  { bill, outlet }: SplitFacts,
  plan: readonly SplitPlanEntry[],
  areLater = false,
): Record<'utuh' | 'sisa' | 'baru', OrderTotals> & { discounts: DividedDiscount } {
  if (!outlet) throw new Error('Pengaturan outlet belum tersedia.');
  const tariff = resolveTariff(outlet, null, bill.order);
  const { items, orderDiscount } = billContent(bill);
  const entries = new Map(plan.map((entry) => [entry.id, entry]));
  const moved = items.flatMap((line) => {
    const entry = entries.get(line.line_id);
    if (!entry) return [];
    return entry.jumlahSisa === 0 ? [line] : [{ ...line, quantity: entry.jumlahPindah, discount: null }];
  });
  const left = items.flatMap((line) => {
    const entry = entries.get(line.line_id);
    if (!entry) return [line];
    return entry.jumlahSisa === 0 ? [] : [{ ...line, quantity: entry.jumlahSisa, discount: null }];
  });
  const discounts = divideDiscount(orderDiscount, moved, left, areLater);
  const withFee = (totals: OrderTotals) => ({
    ...totals,
    total: totals.total + Math.max(0, bill.order.delivery_fee),
  });
  return {
    discounts,
    utuh: withFee(calculateOrderTotals(items, tariff, orderDiscount ? [orderDiscount] : [])),
    sisa: withFee(
      calculateOrderTotals(
        left,
        tariff,
        discounts.left ? [discounts.left] : [],
        bill.order.loyalty_discount_amount,
      ),
    ),
    baru: calculateOrderTotals(moved, tariff, discounts.moved ? [discounts.moved] : []),
  };
}

type DividedDiscount = Record<'moved' | 'left', AppliedDiscount | null>;

/**
 * A percentage off the bill is one off each part. An amount stays where it was given; so does a voucher, which is
 * used once: it keeps what it has taken off the whole bill.
 */
function divideDiscount(
  discount: AppliedDiscount | null,
  moved: readonly CartLine[],
  left: readonly CartLine[],
  areLater: boolean,
): DividedDiscount {
  if (!discount) return { moved: null, left: null };
  const isVoucher = discount.source === 'voucher';
  // What has come later never was part of what the voucher pays.
  if (discount.value_type === 'percent' && (!isVoucher || areLater)) {
    const share = isVoucher ? null : shareOn(moved, discount);
    return { moved: share?.amount ? share : null, left: shareOn(left, discount) };
  }
  const amount =
    discount.value_type === 'nominal'
      ? discount
      : ({ ...discount, value_type: 'nominal', value: discount.amount } as const);
  return { moved: null, left: orderDiscountOn(left, amount) };
}

/** What has outgrown what anybody allowed isn't allowed in parts either. */
function shareOn(lines: readonly CartLine[], discount: AppliedDiscount): AppliedDiscount {
  const share = orderDiscountOn(lines, discount);
  return { ...share, approved_by: discount.approved_by && share.approved_by };
}

/** The discount of the whole bill is now one of less, and goes where only gifts are left. */
function orderDiscountStatements(
  { order, discounts }: StoredBill,
  { amount, value_type, value, approved_by }: AppliedDiscount,
): BatchStatement[] {
  const row = orderDiscountRow(discounts)!;
  const { id } = row;
  const rows = rowsBehind(row, discounts).map((one) => one.id);
  const gone = rows.filter((one) => amount <= 0 || one !== id);
  return [
    ...releaseDiscountStatements(order.id, gone),
    // A discount travels with its order.
    ...(amount > 0 ? [updateQuietly('order_discounts', id, { value_type, value, amount, approved_by })] : []),
  ];
}

/** Of a line that is divided, a part stays. */
function copiesOf(
  line: StoredLine,
  bill: DivisibleBill,
  { jumlahPindah, nilaiPindah, jumlahSisa, nilaiSisa }: SplitPlanEntry,
  baruId: string,
  now: string,
): { moved: WholeLine; left: WholeLine | null } {
  const isWhole = jumlahSisa === 0;
  const made = isWhole ? null : splitMadeCounts(jumlahPindah, jumlahSisa, ...progressOf(line));
  const moved: LineCopy = {
    id: portionId(line, bill.portions, baruId),
    orderId: baruId,
    quantity: jumlahPindah,
    subtotal: nilaiPindah,
    made: made?.pindah ?? null,
  };
  const left: LineCopy = {
    id: portionId(line, bill.portions, 'sisa'),
    orderId: bill.order.id,
    quantity: jumlahSisa,
    subtotal: nilaiSisa,
    made: made?.sisa ?? null,
  };
  return {
    moved: copyLine(line, bill, moved, now),
    left: isWhole ? null : copyLine(line, bill, left, now),
  };
}

/** The old line is never deleted: server and reports see where it went. */
function movedLineStatements(
  line: StoredLine,
  moved: WholeLine,
  left: WholeLine | null,
  nomor: string,
  now: string,
): BatchStatement[] {
  return [
    ...[moved, ...(left ? [left] : [])].flatMap(insertLineStatements),
    ...(left
      ? splitKitchenMarksStatements(line.id, moved.line, left.line)
      : [
          moveKitchenMarksStatement(line.id, moved.line),
          {
            statement: `INSERT OR IGNORE INTO potongan_dilepas (order_id, discount_id, dicatat_pada)
              SELECT order_id, id, ? FROM order_discounts
              WHERE order_item_id = ? AND promotion_id IS NULL AND voucher_id IS NULL`,
            values: [now, line.id],
          },
        ]),
    { statement: 'DELETE FROM order_discounts WHERE order_item_id = ?', values: [line.id] },
    updateRow('order_items', line.id, {
      cancelled: 1,
      cancel_reason: splitReason(nomor),
      discount_amount: 0,
    }),
  ];
}

/** Portions made and served; a dish may be ready as a whole, and served only in part. */
function progressOf(line: StoredLine): [made: number, served: number] {
  const { status, quantity, jumlah_dibuat, jumlah_diantar } = line;
  if (status === 'served') return [quantity, quantity];
  return [status === 'ready' ? quantity : jumlah_dibuat, jumlah_diantar];
}

function copiedColumns(order: OrderRow): Partial<OrderRow> {
  const { shift_id, outlet_id, order_type, customer_name, customer_phone, customer_address } = order;
  return {
    shift_id,
    outlet_id,
    order_type,
    customer_name,
    customer_phone,
    customer_address,
    customer_id: order.customer_id,
    price_level_id: order.price_level_id,
    waiter_id: order.waiter_id,
    delivery_partner_id: order.delivery_partner_id,
    asal_publik: order.asal_publik,
    tax_type_snapshot: order.tax_type_snapshot,
    tax_rate_snapshot: order.tax_rate_snapshot,
    service_charge_rate_snapshot: order.service_charge_rate_snapshot,
    price_mode_snapshot: order.price_mode_snapshot,
    rounding_mode_snapshot: order.rounding_mode_snapshot,
    rounding_to_snapshot: order.rounding_to_snapshot,
  };
}

function guestBillColumns(order: OrderRow): Partial<OrderRow> {
  const { tagihan_tamu_id, tagihan_kode, tagihan_rahasia, tagihan_jalur } = order;
  return { tagihan_tamu_id, tagihan_kode, tagihan_rahasia, tagihan_jalur };
}
