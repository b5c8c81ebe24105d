import { logAction } from '@/db/audit';
import { getFirst } from '@/db/database';
import { ALIGN_CENTER, buildBitmapCommand, encodeText } from '@/lib/escpos';
import { wrapWords } from '@/lib/text';
import { documentBytes, styledLinesToEscPos, type PaperLine, type PaperLook } from '@/printing/paper-line';
import { cutsPaper, paperWidth } from '@/printing/printer-configs';
import { encodeQr, qrModuleScale, qrToRaster } from '@/printing/qr-raster';
import { RECEIPT_COLUMNS, repeatChar, type PaperWidth } from '@/printing/receipt-lines';
import { infoTagihanNota } from '@/services/bills/guest-bill';
import { printAtCounter, type PrintResult } from './print-result';
import { PESAN_PRINTER_KASIR_BELUM_DIATUR } from './receipt-print.service';

export interface SlipInfo {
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
    return [await bytesSlipQrTagihan(slip, link, paperWidth(printer), cutsPaper(printer))];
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

export async function bytesSlipQrTagihan(
  info: SlipInfo,
  link: string,
  widthMm: PaperWidth,
  autoCut: boolean,
): Promise<Uint8Array<ArrayBuffer>> {
  const { atas, bawah } = barisSlipQrTagihan(info, widthMm);
  const modules = await encodeQr(link);
  const { data, lebarBait, tinggi } = qrToRaster(modules, qrModuleScale(modules.size, widthMm));
  return documentBytes(
    autoCut,
    ...styledLinesToEscPos(atas),
    ALIGN_CENTER,
    buildBitmapCommand(data, lebarBait, tinggi),
    encodeText('\n'),
    ...styledLinesToEscPos(bawah),
  );
}

/** What stands above the code and below it. */
export function barisSlipQrTagihan(
  { usaha, namaBill, kode }: SlipInfo,
  widthMm: PaperWidth,
): { atas: PaperLine[]; bawah: PaperLine[] } {
  const width = RECEIPT_COLUMNS[widthMm];
  const lines = (look: PaperLook, ...texts: string[]) =>
    texts.flatMap((whole) => wrapWords(whole, width).map((text) => ({ text, look })));
  const rule = repeatChar('-', width);
  return {
    atas: [
      ...lines('title', usaha),
      ...lines('centre', 'PESAN LAGI DARI HP', rule),
      ...lines('title', namaBill ?? ''),
      ...lines('centre', 'Kode pesanan'),
      ...lines('number', kode),
      ...lines('centre', rule, 'Pindai QR ini dengan kamera HP:'),
    ],
    bawah: lines('centre', 'Pesanan dari HP masuk ke bill ini dan dibayar sekali di kasir.'),
  };
}
