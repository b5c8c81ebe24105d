import type { ShownTheme } from '@/stores/theme.store';
import colors from './drawings.css?raw';
import shapes from './drawings.svg?raw';

/** Things on a table, seen from above. */
export type DrawingName =
  | 'kopi-susu'
  | 'kopi-pandan'
  | 'tubruk'
  | 'cappuccino'
  | 'es-teh'
  | 'wedang'
  | 'cendol'
  | 'nasi-goreng'
  | 'mie'
  | 'soto'
  | 'geprek'
  | 'pisang'
  | 'roti'
  | 'klepon'
  | 'tahu'
  | 'kosong'
  | 'piring'
  | 'gelas'
  | 'bundar'
  | 'bill'
  | 'meja'
  | 'antrean'
  | 'dashboard'
  | 'stok'
  | 'menu'
  | 'usaha'
  | 'laci'
  | 'riwayat'
  | 'karyawan'
  | 'absensi'
  | 'arena'
  | 'cuci'
  | 'dapur'
  | 'tumpah';

const pictures = new Map<string, string>();

/** The address of a drawing in the colours of a theme. */
export function pictureOf(name: DrawingName | 'tegel', theme: ShownTheme): string {
  const key = `${name} ${theme}`;
  let picture = pictures.get(key);
  if (!picture) {
    const [, box, drawn] = new RegExp(`id="g-${name}" viewBox="([^"]+)">(.*?)</symbol>`, 's').exec(shapes)!;
    const [, , width, height] = box!.split(' ');
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" width="${width}" height="${height}" data-tema="${theme}"><style>${colors}</style>${drawn}</svg>`;
    picture = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }));
    pictures.set(key, picture);
  }
  return picture;
}
