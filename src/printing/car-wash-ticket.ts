import { formatPlate, vehicleKindLabel, type CarWashTicket } from '@/lib/arena/car-wash';
import { wrappedLines, type QrPage } from './qr-page';
import { RECEIPT_COLUMNS, repeatChar, type PaperWidth } from './receipt-lines';

/** What a vehicle's owner takes along, with the code of its status page between the two blocks. */
export function buildCarWashTicket(
  { unit, tagihan_kode: code, tagihan_rahasia: secret }: CarWashTicket,
  business: string,
  link: string,
  hasCafe: boolean,
  widthMm: PaperWidth,
): QrPage {
  const [title, centre] = [wrappedLines(widthMm, 'title'), wrappedLines(widthMm, 'centre')];
  const rule = repeatChar('-', RECEIPT_COLUMNS[widthMm]);
  return {
    atas: [
      ...title(business),
      ...centre('TANDA TERIMA CUCI', rule, 'Nomor antrean'),
      ...wrappedLines(widthMm, 'number')(String(unit.nomor)),
      ...title(formatPlate(unit.plat)),
      ...centre(vehicleKindLabel(unit.jenis), rule),
      ...wrappedLines(widthMm)(unit.layanan.join(' + '), unit.catatan ? `Catatan: ${unit.catatan}` : ''),
      ...centre(rule, hasCafe && code ? 'Pantau status dan pesan kopi:' : 'Pantau status cuci:'),
    ],
    bawah: centre(
      link.replace(/^\w+:\/\//, ''),
      ...(code ? [rule, `Kode tagihan ${code}`, `Kode rahasia ${secret ?? ''}`] : []),
      rule,
      'Tunjukkan kertas ini saat mengambil kendaraan.',
    ),
  };
}
