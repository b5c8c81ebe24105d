import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';
import { cutsPaper, paperWidth } from '@/printing/printer-configs';
import { qrPageToEscPos, wrappedLines, type QrPage } from '@/printing/qr-page';
import { RECEIPT_COLUMNS, repeatChar, type PaperWidth } from '@/printing/receipt-lines';
import { infoTagihanNota } from '@/services/bills/guest-bill';
import { printAtCounter, type PrintResult } from './print-result';
import { PESAN_PRINTER_KASIR_BELUM_DIATUR } from './receipt-print.service';

interface SlipInfo {
  usaha: string;
  namaBill: string | null;
  kode: string;
}

/** A slip for the guests' table: its code lets them add to their bill from their phones. */
export async function cetakSlipQrTagihan(orderId: string, actorId: string | null): Promise<PrintResult> {
  const info = await infoTagihanNota(orderId).catch(() => null);
  const link = info?.tautanGabung;
  if (!link) {
    return { status: 'gagal', pesan: 'QR belum siap. Tunggu QR tampil di layar, lalu cetak lagi.' };
  }
  const result = await printAtCounter(async (printer) => {
    const outlet = await getFirst<{ name: string }>(
      'SELECT name FROM outlets WHERE id = (SELECT outlet_id FROM orders WHERE id = ?)',
      [orderId],
    );
    const slip = { usaha: outlet?.name ?? '', namaBill: info.nama, kode: info.kode };
    const width = paperWidth(printer);
    return [await qrPageToEscPos(slipLines(slip, width), link, width, cutsPaper(printer))];
  });
  if (result.status === 'tercetak') {
    await logAction({
      category: 'order',
      action: 'qr_tambah_pesanan_dicetak',
      userId: actorId,
      targetId: orderId,
      targetType: 'order',
      detail: { kode: info.kode },
    });
  }
  return result;
}

export function pesanCetakSlipQr(result: PrintResult): string {
  if (result.status === 'tercetak') return 'QR tercetak. Taruh kertasnya di meja pembeli.';
  return result.status === 'gagal' ? `QR gagal dicetak. ${result.pesan}` : PESAN_PRINTER_KASIR_BELUM_DIATUR;
}

/** What stands above the code and below it. */
function slipLines({ usaha, namaBill, kode }: SlipInfo, widthMm: PaperWidth): QrPage {
  const [title, centre] = [wrappedLines(widthMm, 'title'), wrappedLines(widthMm, 'centre')];
  const rule = repeatChar('-', RECEIPT_COLUMNS[widthMm]);
  return {
    atas: [
      ...title(usaha),
      ...centre('PESAN LAGI DARI HP', rule),
      ...title(namaBill ?? ''),
      ...centre('Kode pesanan'),
      ...wrappedLines(widthMm, 'number')(kode),
      ...centre(rule, 'Pindai QR ini dengan kamera HP:'),
    ],
    bawah: centre('Pesanan dari HP masuk ke bill ini dan dibayar sekali di kasir.'),
  };
}
