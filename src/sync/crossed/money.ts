import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import { familySql, inFamilySql } from '@/db/families';
import { IS_UNDONE_SALE_SQL } from '@/db/order-status';
import { formatRupiah } from '@/lib/money/money';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { DP_REFUND_MUTATION_KIND } from '@/services/floor/deposit-decision';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { doubledBirthdays } from './birthdays';
import { crossedNoticeStatements, idsIn, withoutTold, type Crossed, type Find } from './notices';
import { doubledReturns } from './refunds';
import { MAYBE_SAME_MONEY } from '@/sync/ground/pending-money';
import type { PulledTables } from '@/sync/ground/statement';

// Joins are read in their order here: what is new comes first, or all orders would be looked through.
const DAY_MS = 24 * 60 * 60_000;
const CENTS = 1;

/**
 * Money that moved on two tablets before either could know of the other. Both tell it once, and name the same drawer,
 * so that nobody puts it right twice. What there can be only once stands here already: the other is seen in the answer.
 * A tablet may have been away for weeks: what has arrived just now is looked at, however long ago it happened.
 */
export async function tellCrossedMoney(
  { loyalty_birthday_claims: claims = [], refunds = [], orders = [] }: PulledTables,
  arrived: PulledTables,
): Promise<void> {
  const hasNews = await writeChecked(
    async (read) => {
      const since = new Date(Date.now() - 2 * DAY_MS).toISOString();
      const found = await Promise.all(
        [
          overpaidDebts,
          overpaidSuppliers,
          overusedVouchers,
          uncountedCash,
          doubledDeposits,
          doubledRefunds,
          doubledBirthdays(claims),
          doubledReturns(refunds, orders),
        ].map((find) => find(read, since, arrived)),
      );
      return withoutTold(read, found.flat());
    },
    (news) => ({
      statements: news.length > 0 ? news.flatMap(crossedNoticeStatements) : null,
      result: news.length > 0,
    }),
    background,
  );
  if (hasNews) await useKitchenPrintStore.getState().muatKabar();
}

/** The one whose drawer the payment went through, else who took it. */
const drawerOf = (payment: string) => `COALESCE(
  (SELECT users.name FROM shifts JOIN users ON users.id = shifts.user_id WHERE shifts.id = ${payment}.shift_id),
  (SELECT name FROM users WHERE id = ${payment}.created_by), 'kasir')`;

interface Overpaid {
  id: string;
  name: string;
  over: number;
  drawer: string;
  isUndone: number;
}

const overpaidDebts: Find = async (read, since, arrived) => {
  const rows = await read<Overpaid & { mayBeSameMoney: number }>(
    `SELECT bon.id, bon.customer_name AS name, nota.isUndone,
       NOT nota.isUndone AND akhir.method IS 'qris' AND EXISTS (SELECT 1 FROM receivable_payments
         WHERE receivable_id = bon.id AND id <> akhir.id AND method = 'qris') AS mayBeSameMoney,
       (SELECT SUM(amount) FROM receivable_payments WHERE receivable_id = bon.id)
         - CASE WHEN nota.isUndone THEN 0 ELSE bon.amount END AS over, ${drawerOf('akhir')} AS drawer
     FROM receivable_payments AS akhir CROSS JOIN receivables AS bon ON bon.id = akhir.receivable_id
     CROSS JOIN (SELECT id, ${IS_UNDONE_SALE_SQL} AS isUndone FROM orders) AS nota ON nota.id = bon.order_id
     WHERE (akhir.paid_at > ?1 OR akhir.receivable_id IN (SELECT value FROM json_each(?2)))
       AND akhir.id = (SELECT id FROM receivable_payments
         WHERE receivable_id = bon.id ORDER BY paid_at DESC, id DESC LIMIT 1)`,
    [since, idsIn(arrived.receivable_payments, 'receivable_id')],
  );
  return rows
    .filter(({ over }) => over > CENTS)
    .map(({ id, name, over, drawer, isUndone, mayBeSameMoney }) => ({
      id,
      judul: 'Kelebihan bayar bon',
      pesan: `Bon ${name} dibayar, padahal ${isUndone ? 'barangnya sudah diretur' : 'sudah dibayar'} di tablet lain. Kembalikan ${formatRupiah(over)} kepada ${name} dari laci ${drawer}.${mayBeSameMoney ? ` ${MAYBE_SAME_MONEY}` : ''}`,
    }));
};

const overpaidSuppliers: Find = async (read, since, arrived) => {
  const rows = await read<Overpaid>(
    `SELECT beli.id, COALESCE(suppliers.name, 'supplier') AS name, beli.dibatalkan_pada IS NOT NULL AS isUndone,
       (SELECT SUM(amount) FROM supplier_payments WHERE purchase_order_id = beli.id)
         - CASE WHEN beli.dibatalkan_pada IS NULL THEN beli.total_amount ELSE 0 END AS over,
       ${drawerOf('akhir')} AS drawer
     FROM supplier_payments AS akhir CROSS JOIN purchase_orders AS beli ON beli.id = akhir.purchase_order_id
     LEFT JOIN suppliers ON suppliers.id = beli.supplier_id
     WHERE (akhir.paid_at > ?1 OR akhir.purchase_order_id IN (SELECT value FROM json_each(?2)))
       AND akhir.id = (SELECT id FROM supplier_payments
         WHERE purchase_order_id = beli.id ORDER BY paid_at DESC, id DESC LIMIT 1)`,
    [since, idsIn(arrived.supplier_payments, 'purchase_order_id')],
  );
  return rows
    .filter(({ over }) => over > CENTS)
    .map(({ id, name, over, drawer, isUndone }) => ({
      id,
      judul: 'Kelebihan bayar hutang',
      pesan: `Hutang ke ${name} dibayar, padahal ${isUndone ? 'pembeliannya sudah dibatalkan' : 'sudah dibayar'} di tablet lain. Minta kembali ${formatRupiah(over)} dari ${name} untuk laci ${drawer}.`,
    }));
};

const overusedVouchers: Find = async (read, since) => {
  const rows = await read<{ id: string; code: string; number: string; amount: number; cashier: string }>(
    `SELECT pakai.id, vouchers.code, nota.local_order_number AS number, potongan.amount,
       COALESCE(users.name, 'Kasir') AS cashier
     FROM voucher_usages AS pakai CROSS JOIN vouchers ON vouchers.id = pakai.voucher_id
     CROSS JOIN orders AS nota ON nota.id = pakai.order_id AND nota.status = 'paid'
     CROSS JOIN order_discounts AS potongan ON potongan.order_id = nota.id AND potongan.voucher_id = vouchers.id
     LEFT JOIN users ON users.id = pakai.used_by
     WHERE pakai.used_at > ? AND vouchers.max_uses > 0 AND vouchers.max_uses <= (
       SELECT COUNT(*) FROM voucher_usages AS awal JOIN orders ON orders.id = awal.order_id AND orders.status = 'paid'
       WHERE awal.voucher_id = vouchers.id AND (awal.used_at, awal.id) < (pakai.used_at, pakai.id))`,
    [since],
  );
  return rows.map(({ id, code, number, amount, cashier }) => ({
    id,
    judul: 'Voucher melewati batas pakai',
    pesan: `Voucher ${code} di nota ${number} sudah habis dipakai di tablet lain. ${cashier}, tagih kekurangannya ${formatRupiah(amount)} bila tamunya masih ada.`,
  }));
};

/** Guests who got their deposit back from two drawers. The second payment stands under a related id. */
const doubledRefunds: Find = async (read, since) => {
  const rows = await read<{ id: string; name: string; amount: number; drawer: string }>(
    `SELECT lagi.id, pesan.customer_name AS name, lagi.amount, ${drawerOf('lagi')} AS drawer
     FROM cash_mutations AS lagi CROSS JOIN cash_mutations AS awal ON awal.jenis = '${DP_REFUND_MUTATION_KIND}'
       AND ${inFamilySql('awal.id', familySql('lagi.id'))}
       AND (awal.created_at, awal.id) < (lagi.created_at, lagi.id)
     CROSS JOIN dining_reservations AS pesan ON SUBSTR(LOWER(pesan.id), 5) IN (SUBSTR(awal.id, 5), SUBSTR(lagi.id, 5))
     WHERE lagi.created_at > ? AND lagi.jenis = '${DP_REFUND_MUTATION_KIND}'`,
    [since],
  );
  return rows.map(({ id, name, amount, drawer }) => ({
    id,
    judul: 'DP dikembalikan dua kali',
    pesan: `DP ${name} sudah dikembalikan di tablet lain. Minta kembali ${formatRupiah(amount)} dari ${name} untuk laci ${drawer}.`,
  }));
};

/** Guests whose one deposit came to two drawers: its cash stands under ids that are related to the reservation's. */
const doubledDeposits: Find = async (read, since) => {
  const isOfDeposit = (id: string) => inFamilySql(id, familySql('pesan.id'));
  const rows = await read<Overpaid>(
    `SELECT masuk.id, pesan.customer_name AS name, ${drawerOf('masuk')} AS drawer,
       (SELECT SUM(amount) FROM cash_mutations WHERE ${isOfDeposit('id')}) - pesan.deposit_amount AS over
     FROM dining_reservations AS pesan CROSS JOIN cash_mutations AS masuk ON ${isOfDeposit('masuk.id')}
     WHERE pesan.reservation_date >= SUBSTR(?1, 1, 10) AND masuk.created_at > ?1 AND EXISTS (
       SELECT 1 FROM cash_mutations AS awal WHERE ${isOfDeposit('awal.id')}
         AND (awal.amount, awal.created_at, awal.id) < (masuk.amount, masuk.created_at, masuk.id))`,
    [since],
  );
  return rows
    .filter(({ over }) => over > CENTS)
    .map(({ id, name, over, drawer }) => ({
      id,
      judul: 'DP diterima dua kali',
      pesan: `DP ${name} juga diterima di tablet lain. Kembalikan ${formatRupiah(over)} kepada ${name} dari laci ${drawer}.`,
    }));
};

/**
 * Refunds of later days take from what a closed drawer once held; only what came to it matters. Its tablet may still be
 * sending some.
 */
const uncountedCash: Find = async (read, since, arrived) => {
  const shifts = await read<{ id: string; name: string; counted: number }>(
    `SELECT shifts.id, COALESCE(users.name, 'kasir') AS name, closing_cash_expected AS counted
     FROM shifts LEFT JOIN users ON users.id = shifts.user_id
     WHERE shifts.status = 'closed' AND closing_cash_expected IS NOT NULL
       AND (closed_at > ?1 OR shifts.id IN (
         SELECT value FROM json_each(?2) UNION ALL SELECT value FROM json_each(?3)))`,
    [since, idsIn(arrived.shifts, 'id'), idsIn(arrived.orders, 'shift_id')],
  );
  const notices: Crossed[] = [];
  for (const { id, name, counted } of shifts) {
    const missing = (await readExpectedCash(id, read)) - counted;
    if (missing <= CENTS) continue;
    notices.push({
      id,
      judul: `Laci ${name} ditutup terlalu awal`,
      pesan: `Sedikitnya ${formatRupiah(missing)} tunai masuk ke laci ${name} saat laci itu ditutup di tablet lain, jadi tidak ikut dihitung. Hitung lagi uangnya bersama ${name}.`,
    });
  }
  return notices;
};
