/*
 * Keeps the dishes that a kitchen has refused, from the refusal until the buyer's choice. A
 * refusal finds the line and its order in the synced records, values the refused portions and adds
 * a waiting entry to business.menuChanges. The list hands out all entries, settled ones too. A
 * choice prices the new dishes, closes the entry and tells what is still owed or left over.
 */
import type { Tables } from '@/db/rows';
import type { Routes } from './server';
import { asTablet } from './tablets';

/** A paid dish that the kitchen refused, whose buyer has yet to choose. */
export interface ServerMenuChange {
  id: string;
  status: 'menunggu' | 'selesai';
  nama_menu: string;
  jumlah: number;
  pembeli: string;
  hp: string;
  nota_nomor: string;
  nilai: number;
  arena_sesi_id: string | null;
  batas: string;
}

const PATH = '/api/v1/mobile/sync/ganti-menu';
const HOUR_MS = 60 * 60_000;

export const menuChangeRoutes: Routes = {
  /** The same request again, after an answer that got lost, pays nothing back a second time. */
  [`POST ${PATH}/tolak`]: asTablet(({ body }, business) => {
    const id = String(body.id);
    // The tablet picks the id. A known one skips the creation below and gets the first answer's
    // value again, even if the amounts in the request differ.
    let change = business.menuChanges.find((known) => known.id === id);
    if (!change) {
      const { records } = business.sync;
      const line = records.find('order_items', String(body.order_item_id))?.data;
      const order = records.find('orders', String(body.order_id))?.data;
      // Nothing is kept in this case, so the same request can succeed once the order has been
      // synced.
      if (!line || !order) return { status: 404, body: { error: 'Pesanan belum sampai di pusat.' } };
      const { customer_name, customer_phone, local_order_number, arena_sesi_id } =
        order as unknown as Tables['orders'];
      // Without a number, the whole line counts as refused.
      const jumlah = Number(body.jumlah ?? line.quantity);
      // The value is the refused share of the line's subtotal, in a whole number: 2 of 3 portions
      // at a subtotal of 50000 are worth 33333.
      change = {
        id,
        status: 'menunggu',
        nama_menu: String(line.name),
        jumlah,
        pembeli: customer_name ?? '',
        hp: customer_phone ?? '',
        nota_nomor: local_order_number,
        nilai: Math.round((Number(line.subtotal) * jumlah) / Number(line.quantity)),
        arena_sesi_id: arena_sesi_id,
        batas: new Date(Date.now() + HOUR_MS).toISOString(),
      };
      business.menuChanges.push(change);
    }
    return { body: { data: { nilai: change.nilai, pembeli: change.pembeli } } };
  }),

  [`GET ${PATH}`]: asTablet((_call, business) => ({ body: { data: business.menuChanges } })),

  [`POST ${PATH}/:change/putus`]: asTablet(({ params, body }, business) => {
    const change = business.menuChanges.find(({ id }) => id === params.change);
    if (!change) return { status: 404, body: { error: 'Menu ditolak tidak ditemukan.' } };
    // A second choice must not price the same value again.
    if (change.status !== 'menunggu') return { status: 409, body: { error: 'Pembeli sudah memilih.' } };
    const items = (body.items ?? []) as { menu_item_id: string; quantity: number }[];
    // Prices come from the server's own menu, not from the request. A dish that isn't there adds
    // 0.
    const total = items.reduce((sum, { menu_item_id, quantity }) => {
      const item = business.sync.records.find('menu_items', menu_item_id)?.data;
      return sum + Number(item?.base_price ?? 0) * quantity;
    }, 0);
    // The entry is closed even if the buyer still owes something. With a value of 30000, dishes
    // for 45000 leave kurang at 15000 and lunas false; dishes for 20000 leave sisa_saldo at 10000
    // and lunas true.
    change.status = 'selesai';
    const kurang = Math.max(0, total - change.nilai);
    const sisa_saldo = Math.max(0, change.nilai - total);
    return { body: { data: { lunas: kurang === 0, total, sisa_saldo, ganti: { kurang } } } };
  }),
};
