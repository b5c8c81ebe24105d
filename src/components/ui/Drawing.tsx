import { useThemeStore, type ShownTheme } from '@/stores/theme.store';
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

export function Drawing({
  name,
  letters,
  className = '',
}: {
  name: DrawingName;
  /** On the plain plate and glass. */
  letters?: string;
  className?: string;
}) {
  const theme = useThemeStore((state) => state.tampil);
  return (
    <img src={pictureOf(name, theme, letters)} alt="" draggable={false} className={`block ${className}`} />
  );
}

/** The tiled floor under everything, for the entrance. */
export function TiledFloor({ className = '' }: { className?: string }) {
  const theme = useThemeStore((state) => state.tampil);
  return <div className={className} style={{ backgroundImage: `url("${pictureOf('tegel', theme)}")` }} />;
}

const pictures = new Map<string, string>();

/** A menu full of drawings costs far less as pictures than as shapes in the page. */
function pictureOf(name: DrawingName | 'tegel', theme: ShownTheme, letters = ''): string {
  const key = `${name} ${theme} ${letters}`;
  let picture = pictures.get(key);
  if (!picture) {
    const [, box, drawn] = new RegExp(`id="g-${name}" viewBox="([^"]+)">(.*?)</symbol>`, 's').exec(shapes)!;
    const [, , width, height] = box!.split(' ');
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" width="${width}" height="${height}" data-tema="${theme}"><style>${colors}</style>${drawn!.replace('</text>', `${letters}</text>`)}</svg>`;
    picture = `data:image/svg+xml,${encodeURIComponent(svg)}`;
    pictures.set(key, picture);
  }
  return picture;
}
