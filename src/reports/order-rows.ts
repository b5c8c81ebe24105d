/*
 * Makes the flat rows that exports write out, one for a paid bill and one for a line of it. Both
 * functions hand `readSales` a statement with a gap for its sale condition, and share the SQL for
 * number, day and time and the order by time. Many texts that may be missing become empty strings,
 * so that a cell needn't be checked for null. Where a bill kept no tax or service terms of its
 * own, the outlet's present ones step in.
 */
import { ORDER_SHIFT_OWNER_SQL } from '@/db/order-shift-owner';
import { revenueExTaxSql } from '@/db/pembayaran-nota';
import { SPLIT_METHOD } from '@/lib/money/payment-methods';
import { readSales, wibDaySql } from './counted-sales';
import { readOutletTerms } from './outlet-terms';
import { ORDER_COGS_SQL } from './refunds';
import type { SalesQuery } from './sales';

/** A paid bill, as files tell of it. */
export interface OrderExportRow {
  id: string;
  nomor: string;
  tanggal: string;
  jam: string;
  kasir: string;
  order_type: string;
  meja: string;
  pelanggan: string;
  price_level: string;
  subtotal: number;
  diskon: number;
  diskon_loyalty: number;
  service: number;
  pajak: number;
  pembulatan: number;
  ongkir: number;
  total: number;
  /** Without tax and delivery fee. */
  pendapatan_usaha: number;
  metode: string;
  /**
   * For a split payment its parts with their amounts, otherwise the name of the payment method;
   * empty if neither is found.
   */
  nama_metode: string;
  jenis_pajak: string;
  tarif_pajak: number;
  tarif_service: number;
  mode_harga: string;
  hpp: number;
  /**
   * 1 or 0, as SQLite answers EXISTS: 0 if the bill has no line or all of them were cancelled.
   */
  punya_barang: number;
  dp: number;
  /**
   * Sums the bill's refunds whatever their date, also those made after the period. `total` is not
   * lowered by them.
   */
  retur: number;
}

/** A sold line of such a bill. */
export interface ItemExportRow {
  nomor: string;
  tanggal: string;
  jam: string;
  nama: string;
  varian: string;
  kategori: string;
  merek: string;
  qty: number;
  satuan: string;
  harga: number;
  subtotal: number;
  diskon: number;
  catatan: string;
}

/**
 * The 7 hours turn UTC into local time: a bill stored at 18:30 shows 01:30.
 */
const PLACE_SQL = `orders.local_order_number AS nomor,
  ${wibDaySql('orders.created_at')} AS tanggal, strftime('%H:%M', orders.created_at, '+7 hours') AS jam`;
/**
 * The id settles the order of bills from the same moment. The clause must stay open at its end,
 * because the item rows append `oi.rowid` to it.
 */
const BY_TIME_SQL = 'ORDER BY orders.created_at, orders.id';

/** "Tunai 50000 + QRIS 25000". */
const PARTS_SQL = `SELECT GROUP_CONCAT(bagian, ' + ') FROM (
  SELECT CASE metode WHEN 'cash' THEN 'Tunai' WHEN 'qris' THEN 'QRIS' WHEN 'edc' THEN 'EDC' ELSE 'Transfer' END
    || ' ' || CAST(jumlah AS INTEGER) AS bagian
  FROM order_payments WHERE order_id = orders.id ORDER BY urutan)`;

export async function localOrderRows(query: SalesQuery): Promise<OrderExportRow[]> {
  const outlet = await readOutletTerms(query.outletId);
  // Its arguments become part of the SQL text, so they have to be names and expressions from the
  // code, not values.
  const nameOf = (table: string, id: string, column = 'name') =>
    `COALESCE((SELECT ${column} FROM ${table} WHERE id = ${id}), '')`;
  // The four terms after the statement fill ?5 to ?8 in just this order, so the arguments and the
  // numbers in the SQL must change together.
  return readSales<OrderExportRow>(
    query,
    (sale) => `SELECT orders.id, ${PLACE_SQL}, ${nameOf('users', ORDER_SHIFT_OWNER_SQL)} AS kasir, order_type,
        ${nameOf('dining_tables', 'orders.table_id', 'table_number')} AS meja,
        COALESCE(customer_name, '') AS pelanggan, ${nameOf('price_levels', 'orders.price_level_id')} AS price_level,
        subtotal, discount_amount AS diskon, loyalty_discount_amount AS diskon_loyalty,
        service_charge_amount AS service, tax_amount AS pajak, rounding_amount AS pembulatan,
        delivery_fee AS ongkir, total,
        COALESCE(${revenueExTaxSql('orders')}, 0) AS pendapatan_usaha, COALESCE(payment_method, '') AS metode,
        COALESCE(CASE payment_method WHEN '${SPLIT_METHOD}' THEN (${PARTS_SQL})
          ELSE (SELECT name FROM payment_methods WHERE id = orders.payment_method_id) END, '') AS nama_metode,
        COALESCE(tax_type_snapshot, ?5) AS jenis_pajak, COALESCE(tax_rate_snapshot, ?6) AS tarif_pajak,
        COALESCE(service_charge_rate_snapshot, ?7) AS tarif_service, COALESCE(price_mode_snapshot, ?8) AS mode_harga,
        ${ORDER_COGS_SQL} AS hpp,
        EXISTS (SELECT 1 FROM order_items WHERE order_id = orders.id AND cancelled = 0) AS punya_barang,
        deposit_amount AS dp,
        COALESCE((SELECT SUM(amount) FROM refunds WHERE order_id = orders.id), 0) AS retur
      FROM orders WHERE ${sale} ${BY_TIME_SQL}`,
    outlet.tax_type,
    outlet.tax_rate,
    outlet.service_charge_rate,
    outlet.price_mode,
  );
}

export function localOrderItemRows(query: SalesQuery): Promise<ItemExportRow[]> {
  // CROSS JOIN makes SQLite go through the orders first and look up their lines from there. The
  // left joins keep a line whose menu item or category no longer exists.
  return readSales(
    query,
    (sale) => `SELECT ${PLACE_SQL}, oi.name AS nama, COALESCE(oi.variant_name, '') AS varian,
        COALESCE(kategori.name, '') AS kategori, COALESCE(menu.merek, '') AS merek, oi.quantity AS qty,
        COALESCE(oi.satuan, '') AS satuan, oi.unit_price AS harga, oi.subtotal,
        oi.discount_amount AS diskon, COALESCE(oi.notes, '') AS catatan
      FROM orders CROSS JOIN order_items AS oi ON oi.order_id = orders.id AND oi.cancelled = 0
      LEFT JOIN menu_items AS menu ON menu.id = oi.menu_item_id
      LEFT JOIN menu_categories AS kategori ON kategori.id = menu.category_id
      WHERE ${sale} ${BY_TIME_SQL}, oi.rowid`,
  );
}
