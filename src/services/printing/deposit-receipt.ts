import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';
import { readOutlet } from '@/db/current-outlet';
import type { Tables } from '@/db/rows';
import { dishName } from '@/lib/order/dish-name';
import { buildDpReceiptText, type DpReceiptData, type DpReceiptItem } from '@/printing/deposit-text';
import { couponPageToEscPos } from '@/printing/styled-line';
import { cutsPaper, paperWidth } from '@/printing/printer-configs';
import { loadDpPreOrder } from '@/services/floor/dp-pre-order';
import { printAtCounter, type PrintResult } from './print-result';

/** What guests keep to prove their deposit. */
export async function cetakTandaTerimaDp(
  reservationId: string,
  actorId: string | null,
): Promise<PrintResult> {
  let printed: DpReceiptData | undefined;
  const result = await printAtCounter(async (printer) => {
    const data = await loadDpReceiptData(reservationId);
    if (!data) throw new Error('Data DP tidak ditemukan.');
    printed = data.isi;
    const lines = buildDpReceiptText(data.isi, data.outlet, paperWidth(printer));
    return [couponPageToEscPos(lines, cutsPaper(printer))];
  });
  if (printed && result.status === 'tercetak') {
    const { nomor, deposit_amount: dp, jenis } = printed;
    await logAction({
      category: 'order',
      action: 'dp_tanda_terima_cetak',
      userId: actorId,
      targetId: reservationId,
      targetType: 'reservation',
      detail: { nomor, dp, jenis },
    });
  }
  return result;
}

export async function loadDpReceiptData(
  reservationId: string,
): Promise<{ isi: DpReceiptData; outlet: Tables['outlets'] } | null> {
  const row = await getFirst<Tables['dining_reservations'] & { kasir: string | null }>(
    `SELECT r.*, users.name AS kasir FROM dining_reservations AS r
     LEFT JOIN users ON users.id = r.created_by WHERE r.id = ?`,
    [reservationId],
  );
  const deposit = Number(row?.deposit_amount);
  const outlet = row && deposit > 0 ? await readOutlet(row.outlet_id) : null;
  if (!row || !outlet) return null;
  const isOrder = row.jenis === 'pesanan';
  const ordered = isOrder ? await loadDpPreOrder(reservationId) : null;
  return {
    outlet,
    isi: {
      jenis: isOrder ? 'pesanan' : 'meja',
      nomor: reservationId.replaceAll('-', '').slice(0, 8).toUpperCase(),
      customer_name: row.customer_name,
      customer_phone: row.customer_phone,
      kode_pribadi: row.pelanggan_kode,
      tanggal: row.reservation_date,
      jam: row.arrival_time,
      party_size: row.party_size,
      deposit_amount: deposit,
      deposit_method: row.deposit_method,
      diterima_pada: row.deposit_paid_at ?? row.created_at,
      kasir: row.kasir,
      notes: row.notes,
      total: ordered?.total,
      items: ordered?.items.map(depositItem),
    },
  };
}

function depositItem(item: Awaited<ReturnType<typeof loadDpPreOrder>>['items'][number]): DpReceiptItem {
  const { item_name: name, variant_name, modifiers, quantity, satuan, unit_price } = item;
  const options = modifiers.map(({ option_name }) => `+ ${option_name}`).join(', ');
  return {
    nama: dishName({ name, variant_name }),
    keterangan: options || null,
    quantity,
    satuan,
    unit_price,
  };
}
