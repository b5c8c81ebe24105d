import { getFirst } from '@/db/database';
import type { Tables } from '@/db/rows';
import { namaPembeli } from '@/lib/people/buyer-name';
import { alamatServerSah } from '@/services/central/server-address';

/** A bill that guests may add to from their own phones. */
export interface GuestBillInfo {
  tagihanId: string;
  /** "T-182" */
  kode: string;
  nama: string | null;
  rahasia: string | null;
  /** Where a phone joins the bill; null until the server has given everything that belongs to it. */
  tautanGabung: string | null;
}

export async function infoTagihanNota(orderId: string): Promise<GuestBillInfo | null> {
  const [order, server] = await Promise.all([
    getFirst<Tables['orders']>('SELECT * FROM orders WHERE id = ?', [orderId]),
    alamatServerSah(),
  ]);
  if (!order?.tagihan_tamu_id || !order.tagihan_kode) return null;
  const { tagihan_kode: code, tagihan_rahasia: secret, tagihan_jalur: path } = order;
  return {
    tagihanId: order.tagihan_tamu_id,
    kode: `T-${code}`,
    nama: namaPembeli(order.customer_name),
    rahasia: secret,
    tautanGabung: server && path && secret ? `${server}${path}#gabung=${code}-${secret}` : null,
  };
}
