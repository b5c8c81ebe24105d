import { getFirst, query } from '@/db/database';
import { readOrderPayments } from '@/db/pembayaran-nota';
import { isOfOwnPayment } from '@/db/refused-rows';
import type { Tables } from '@/db/rows';
import { readSettings } from '@/db/settings';
import { dishName } from '@/lib/order/dish-name';
import { rapikanHP } from '@/lib/people/phone-field';
import type { ReceiptItem } from '@/printing/receipt-items';
import type { ReceiptOrder } from '@/printing/receipt-text';
import { alamatServerSah } from '@/services/central/server-address';
import { loadOrderBundleContents } from '@/services/menu/sold-bundles';
import { returnedDishes, type ReturnedLine } from '@/services/order/undo/refund-items';

export interface ReceiptData {
  order: Omit<Tables['orders'], 'pembayaran'> & Pick<ReceiptOrder, 'pembayaran' | 'retur'>;
  items: (Tables['order_items'] & ReceiptItem)[];
  outlet: Tables['outlets'];
  cashierName: string;
  tableNumber: string | null;
}

/** How this tablet gives receipts. */
export interface ReceiptSettings {
  cetakOtomatis: boolean;
  /** Chosen, and possible: the tablet belongs to a business on the central server. */
  linkDigital: boolean;
  linkDigitalDipilih: boolean;
  syncAktif: boolean;
  serverUrl: string | null;
}

/** All that a receipt tells of an order. */
export async function loadReceiptData(orderId: string): Promise<ReceiptData | null> {
  const [order, items, contents, payments, returned] = await Promise.all([
    getFirst<Tables['orders'] & { kasir: string | null; meja: string | null }>(
      `SELECT orders.*, users.name AS kasir, dining_tables.table_number AS meja FROM orders
       LEFT JOIN users ON users.id = orders.user_id
       LEFT JOIN dining_tables ON dining_tables.id = orders.table_id WHERE orders.id = ?`,
      [orderId],
    ),
    query<Tables['order_items']>(
      'SELECT * FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY rowid',
      [orderId],
    ),
    loadOrderBundleContents(orderId),
    readOrderPayments(orderId),
    query<ReturnedLine>(
      `SELECT order_items.*, refund_id, refunds.amount AS refunded, refund_items.quantity AS minta
       FROM refund_items JOIN refunds ON refunds.id = refund_id
       JOIN order_items ON order_items.id = order_item_id
       WHERE refunds.order_id = ? AND ${isOfOwnPayment('refunds')} ORDER BY order_items.rowid`,
      [orderId],
    ),
  ]);
  const outlet =
    order && (await getFirst<Tables['outlets']>('SELECT * FROM outlets WHERE id = ?', [order.outlet_id]));
  if (!outlet) return null;
  const { kasir, meja, ...row } = order;
  const pelanggan_kode = row.pelanggan_kode || (await kodeAnggotaNota(orderId, row.customer_phone));
  return {
    order: {
      ...row,
      pelanggan_kode,
      retur: returnedDishes(row, outlet, returned),
      pembayaran: row.payment_method === 'split' ? payments : undefined,
    },
    items: items.map((item) => ({ ...item, name: dishName(item), komponen: contents.get(item.id) })),
    outlet,
    cashierName: kasir ?? '',
    tableNumber: meja,
  };
}

/** The buyer's personal code, unless the phone number on the order is somebody else's. */
export async function kodeAnggotaNota(orderId: string, phone: string | null): Promise<string | null> {
  const people = await query<{ kode: string | null; phone: string | null }>(
    `SELECT pelanggan_kode AS kode, phone FROM loyalty_members
     WHERE id = (SELECT loyalty_member_id FROM orders WHERE id = ?)
     UNION ALL SELECT pelanggan_kode, phone FROM customers WHERE id = (SELECT customer_id FROM orders WHERE id = ?)`,
    [orderId, orderId],
  );
  const { hp, sah } = rapikanHP(phone ?? '');
  const isBuyer = (own: string | null) => !hp || (sah && rapikanHP(own ?? '').hp === hp);
  return people.find(({ kode, phone: own }) => kode && isBuyer(own))?.kode ?? null;
}

export async function loadReceiptSettings(): Promise<ReceiptSettings> {
  const [stored, serverUrl] = await Promise.all([
    readSettings(['struk_cetak_otomatis', 'struk_link_digital', 'sync_server_ready']),
    alamatServerSah(),
  ]);
  const linkDigitalDipilih = stored.struk_link_digital !== '0';
  const syncAktif = stored.sync_server_ready === '1';
  return {
    cetakOtomatis: stored.struk_cetak_otomatis !== '0',
    linkDigital: linkDigitalDipilih && syncAktif && serverUrl !== null,
    linkDigitalDipilih,
    syncAktif,
    serverUrl,
  };
}
