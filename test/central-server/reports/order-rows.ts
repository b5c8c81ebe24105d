/*
 * Answers one report with three lists: a row for each bill, a row for each line on those bills,
 * and a row for each refund. The sold bills are sorted and cut to the asked number once, and bill
 * rows and line rows both come from that cut list, so a line never appears without its bill.
 * Refunds come from facts.refunds and are not cut.
 */
import { wibDate, wibTimeHm } from '@/lib/time';
import { costOf, dayOf, paymentsOf, total, withoutTax, type ReportAnswers } from './facts';

/**
 * Names the parts of a split payment; a method without an entry reads "Transfer". Parts of cash
 * 50000 and qris 25000 become "Tunai 50000 + QRIS 25000".
 */
const PART_NAMES: Readonly<Record<string, string>> = { cash: 'Tunai', qris: 'QRIS', edc: 'EDC' };

/** The bills themselves, for files. */
export const orderRowAnswers: ReportAnswers = {
  'order-rows': (facts, query) => {
    const { outlet, nameOf, rowsOf, linesOf } = facts;
    // Without "batas" this is Number(null), so 0: no bill is listed, and terpotong is true as soon
    // as one was sold.
    const limit = Number(query.get('batas'));
    // Oldest first, compared as text. The id after the time decides between bills of the same
    // moment, so the cut below falls in the same place on each call.
    const orders = facts.sold.toSorted((a, b) => (a.created_at! + a.id < b.created_at! + b.id ? -1 : 1));
    const menu = new Map(rowsOf('menu_items').map((item) => [item.id, item]));
    const categories = new Map(rowsOf('menu_categories').map(({ id, name }) => [id, name]));
    const tables = new Map(rowsOf('dining_tables').map((table) => [table.id, table.table_number]));
    const placeOf = (order: (typeof orders)[number]) => ({
      nomor: order.server_order_number ?? order.local_order_number,
      tanggal: wibDate(order.created_at!),
      jam: wibTimeHm(order.created_at!),
    });
    const listed = orders.slice(0, limit);
    // Rates fall back to the outlet's only where the bill recorded none; a recorded 0 stays 0.
    return {
      terpotong: orders.length > limit,
      nota: listed.map((order) => ({
        id: order.id,
        ...placeOf(order),
        kasir: nameOf('users', facts.cashierOf(order)),
        order_type: order.order_type,
        meja: tables.get(order.table_id ?? ''),
        pelanggan: order.customer_name,
        price_level: nameOf('price_levels', order.price_level_id),
        subtotal: order.subtotal,
        diskon: order.discount_amount,
        diskon_loyalty: order.loyalty_discount_amount,
        service: order.service_charge_amount,
        pajak: order.tax_amount,
        pembulatan: order.rounding_amount,
        ongkir: order.delivery_fee,
        total: order.total,
        pendapatan_usaha: withoutTax(order),
        metode: order.payment_method,
        nama_metode:
          order.payment_method === 'split'
            ? paymentsOf(order)
                .map(({ metode, jumlah }) => `${PART_NAMES[metode] ?? 'Transfer'} ${Math.trunc(jumlah)}`)
                .join(' + ')
            : nameOf('payment_methods', order.payment_method_id),
        jenis_pajak: order.tax_type_snapshot ?? outlet.tax_type,
        tarif_pajak: order.tax_rate_snapshot ?? outlet.tax_rate,
        tarif_service: order.service_charge_rate_snapshot ?? outlet.service_charge_rate,
        mode_harga: order.price_mode_snapshot ?? outlet.price_mode,
        hpp: total(linesOf(order), costOf),
        punya_barang: linesOf(order).length > 0 ? 1 : 0,
        dp: order.deposit_amount,
        retur: total(
          rowsOf('refunds').filter((refund) => refund.order_id === order.id),
          (refund) => refund.amount,
        ),
      })),
      barang: listed.flatMap((order) =>
        linesOf(order).map((line) => {
          // Category and brand come from the menu, name and price from the line itself, so a line
          // whose dish is not found still gets its row.
          const dish = menu.get(line.menu_item_id ?? '');
          return {
            ...placeOf(order),
            nama: line.name,
            varian: line.variant_name,
            kategori: categories.get(dish?.category_id ?? ''),
            merek: dish?.merek,
            qty: line.quantity,
            satuan: line.satuan,
            harga: line.unit_price,
            subtotal: line.subtotal,
            diskon: line.discount_amount,
            catatan: line.notes,
          };
        }),
      ),
      retur: facts.refunds
        .toSorted((a, b) => (a.refund_at < b.refund_at ? -1 : 1))
        .map((refund) => ({
          date: dayOf(refund.refund_at),
          nota: facts.paid.get(refund.order_id)!.local_order_number,
          jenis: refund.jenis,
          pendapatan: withoutTax(refund),
          hpp: total(facts.returnedOf(refund), costOf),
        })),
    };
  },
};
