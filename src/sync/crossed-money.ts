/*
 * Looks for money that went wrong because two tablets acted apart: debts and suppliers paid too
 * much, vouchers used too often, and cash that reached a drawer after its count. Four finders read
 * the last two days and return ready notices. tellCrossedMoney drops those already told, then
 * writes each remaining notice together with a settings key that marks it as told. The notice
 * store is called afterwards, and only if there was news.
 */
import * as background from '@/db/background';
import { writeChecked } from '@/db/checked-change';
import type { Query } from '@/db/database';
import { settingUpsertStatement } from '@/db/settings';
import { formatRupiah } from '@/lib/money/money';
import { readExpectedCash } from '@/services/cash/drawer-cash';
import { noticeStatement, type KeptNotice } from '@/services/kitchen/kept-notices';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';

/**
 * This prefix and the row's id form both the notice's orderId and its settings key. Changing it
 * would make recent cases be told again.
 */
const TOLD = 'uang_silang:';
const DAY_MS = 24 * 60 * 60_000;
/**
 * A difference must exceed this to be told: 1 too much is let pass, 2 is not.
 */
const CENTS = 1;

/**
 * Money that moved on two tablets before either could know of the other. Both tell it once, and name the same drawer,
 * so that nobody puts it right twice.
 */
export async function tellCrossedMoney(): Promise<void> {
  const told = await writeChecked(
    async (read) => {
      // SQL compares this with the stored times as text, so both need the same ISO form.
      const since = new Date(Date.now() - 2 * DAY_MS).toISOString();
      const found = await Promise.all(
        [overpaidDebts, overpaidSuppliers, overusedVouchers, uncountedCash].map((find) => find(read, since)),
      );
      // GLOB takes the underscore in the prefix literally, where LIKE would match any character.
      const known = await read<{ key: string }>(`SELECT key FROM app_settings WHERE key GLOB '${TOLD}*'`);
      const keys = new Set(known.map(({ key }) => key));
      return found.flat().filter(({ orderId }) => !keys.has(orderId));
    },
    (news) => ({
      statements:
        news.length > 0
          ? news.flatMap((one) => [noticeStatement(one), settingUpsertStatement(one.orderId, '1')])
          : null,
      result: news,
    }),
    background,
  );
  if (told.length > 0) await useKitchenPrintStore.getState().muatKabar();
}

type Find = (read: Query, since: string) => Promise<KeptNotice[]>;

/** The one whose drawer the payment went through, else who took it. */
const drawerOf = (payment: string) => `COALESCE(
  (SELECT users.name FROM shifts JOIN users ON users.id = shifts.user_id WHERE shifts.id = ${payment}.shift_id),
  (SELECT name FROM users WHERE id = ${payment}.created_by), 'kasir')`;

interface Overpaid {
  id: string;
  name: string;
  over: number;
  drawer: string;
  /**
   * SQLite gives 0 or 1 here, not a boolean, so test it for truth.
   */
  isUndone: number;
}

const overpaidDebts: Find = async (read, since) => {
  // The latest payment, with the id breaking ties, yields one row per debt and names the drawer,
  // while the sum covers all payments. A debt of 50,000 paid twice with 30,000 is 10,000 over. If
  // the order was voided or refunded, nothing is owed and the full 60,000 goes back.
  const rows = await read<Overpaid>(
    `SELECT bon.id, bon.customer_name AS name, nota.isUndone,
       (SELECT SUM(amount) FROM receivable_payments WHERE receivable_id = bon.id)
         - CASE WHEN nota.isUndone THEN 0 ELSE bon.amount END AS over, ${drawerOf('akhir')} AS drawer
     FROM receivable_payments AS akhir JOIN receivables AS bon ON bon.id = akhir.receivable_id
     JOIN (SELECT id, status IN ('void', 'voided', 'refunded') OR COALESCE(refunded_at, '') <> '' AS isUndone
       FROM orders) AS nota ON nota.id = bon.order_id
     WHERE akhir.paid_at > ? AND akhir.id = (SELECT id FROM receivable_payments
       WHERE receivable_id = bon.id ORDER BY paid_at DESC, id DESC LIMIT 1)`,
    [since],
  );
  return rows
    .filter(({ over }) => over > CENTS)
    .map(({ id, name, over, drawer, isUndone }) => ({
      orderId: `${TOLD}${id}`,
      judul: 'Bon dibayar terlalu banyak',
      pesan: `Bon ${name} dibayar, padahal ${isUndone ? 'barangnya sudah diretur' : 'sudah dibayar'} di perangkat lain. Kembalikan ${formatRupiah(over)} kepada ${name} dari laci ${drawer}.`,
    }));
};

const overpaidSuppliers: Find = async (read, since) => {
  // Reckoned like the debts: a purchase of 200,000 paid twice with 150,000 is 100,000 over, and a
  // cancelled one is over by all that was paid. The left join keeps purchases whose supplier isn't
  // found.
  const rows = await read<Overpaid>(
    `SELECT beli.id, COALESCE(suppliers.name, 'pemasok') AS name, beli.dibatalkan_pada IS NOT NULL AS isUndone,
       (SELECT SUM(amount) FROM supplier_payments WHERE purchase_order_id = beli.id)
         - CASE WHEN beli.dibatalkan_pada IS NULL THEN beli.total_amount ELSE 0 END AS over,
       ${drawerOf('akhir')} AS drawer
     FROM supplier_payments AS akhir JOIN purchase_orders AS beli ON beli.id = akhir.purchase_order_id
     LEFT JOIN suppliers ON suppliers.id = beli.supplier_id
     WHERE akhir.paid_at > ? AND akhir.id = (SELECT id FROM supplier_payments
       WHERE purchase_order_id = beli.id ORDER BY paid_at DESC, id DESC LIMIT 1)`,
    [since],
  );
  return rows
    .filter(({ over }) => over > CENTS)
    .map(({ id, name, over, drawer, isUndone }) => ({
      orderId: `${TOLD}${id}`,
      judul: 'Hutang dibayar terlalu banyak',
      pesan: `Hutang ke ${name} dibayar, padahal ${isUndone ? 'pembeliannya sudah dibatalkan' : 'sudah dibayar'} di perangkat lain. Minta kembali ${formatRupiah(over)} dari ${name} untuk laci ${drawer}.`,
    }));
};

const overusedVouchers: Find = async (read, since) => {
  // Counts the paid uses before this one, ordered by time and then id, so equal times still have
  // one order. With max_uses 1, the first use has 0 before it and passes; the second has 1 and is
  // told. Vouchers with max_uses 0 are left out.
  const rows = await read<{ id: string; code: string; number: string; amount: number; cashier: string }>(
    `SELECT pakai.id, vouchers.code, nota.local_order_number AS number, potongan.amount,
       COALESCE(users.name, 'kasir') AS cashier
     FROM voucher_usages AS pakai JOIN vouchers ON vouchers.id = pakai.voucher_id
     JOIN orders AS nota ON nota.id = pakai.order_id AND nota.status = 'paid'
     JOIN order_discounts AS potongan ON potongan.order_id = nota.id AND potongan.voucher_id = vouchers.id
     LEFT JOIN users ON users.id = pakai.used_by
     WHERE pakai.used_at > ? AND vouchers.max_uses > 0 AND vouchers.max_uses <= (
       SELECT COUNT(*) FROM voucher_usages AS awal JOIN orders ON orders.id = awal.order_id AND orders.status = 'paid'
       WHERE awal.voucher_id = vouchers.id AND (awal.used_at, awal.id) < (pakai.used_at, pakai.id))`,
    [since],
  );
  return rows.map(({ id, code, number, amount, cashier }) => ({
    orderId: `${TOLD}${id}`,
    judul: 'Voucher dipakai terlalu sering',
    pesan: `Voucher ${code} di nota ${number} sudah habis dipakai di perangkat lain. ${cashier}, tagih ${formatRupiah(amount)} lagi bila tamunya masih ada.`,
  }));
};

/** Refunds of later days take from what a closed drawer once held; only what came to it matters. */
const uncountedCash: Find = async (read, since) => {
  const shifts = await read<{ id: string; name: string; counted: number }>(
    `SELECT shifts.id, COALESCE(users.name, 'kasir') AS name, closing_cash_expected AS counted
     FROM shifts LEFT JOIN users ON users.id = shifts.user_id
     WHERE shifts.status = 'closed' AND closed_at > ? AND closing_cash_expected IS NOT NULL`,
    [since],
  );
  const notices: KeptNotice[] = [];
  for (const { id, name, counted } of shifts) {
    // Reckons the drawer anew against the sum expected at closing: 350,000 now against 300,000
    // then means 50,000 came in uncounted. Later refunds make this negative, and the next line
    // skips it.
    const missing = (await readExpectedCash(id, read)) - counted;
    if (missing <= CENTS) continue;
    notices.push({
      orderId: `${TOLD}${id}`,
      judul: `Laci ${name} ditutup terlalu awal`,
      pesan: `${formatRupiah(missing)} tunai masuk ke laci ${name} saat laci itu ditutup di perangkat lain, jadi tidak ikut dihitung. Hitung lagi uangnya bersama ${name}.`,
    });
  }
  return notices;
};
