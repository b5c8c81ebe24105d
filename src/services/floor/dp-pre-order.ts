import { getFirst, query } from '@/db/database';
import type { Tables } from '@/db/rows';
import { roundRupiah } from '@/lib/money/order-totals';

export interface DpPreOrder {
  total: number;
  items: (Omit<Tables['reservasi_barang'], 'modifiers'> & { modifiers: { option_name: string }[] })[];
}

/** What was ordered with a deposit, to be fetched later. */
export async function loadDpPreOrder(reservationId: string): Promise<DpPreOrder> {
  const [reservation, items] = await Promise.all([
    getFirst<{ total_dipesan: number }>(
      "SELECT total_dipesan FROM dining_reservations WHERE id = ? AND jenis = 'pesanan'",
      [reservationId],
    ),
    query<Tables['reservasi_barang']>(
      'SELECT * FROM reservasi_barang WHERE reservation_id = ? ORDER BY urutan',
      [reservationId],
    ),
  ]);
  if (!reservation) throw new Error('Pesanan tidak ditemukan.');
  return {
    total: roundRupiah(reservation.total_dipesan),
    items: items.map((item) => ({
      ...item,
      modifiers: JSON.parse(item.modifiers || '[]') as { option_name: string }[],
    })),
  };
}
