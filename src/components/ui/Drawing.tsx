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
  const picture = pictureOf(name, theme);
  if (!letters) return <img src={picture} alt="" draggable={false} className={`block ${className}`} />;
  // Written over the one picture that all such dishes share: making one for each pair of letters takes far longer.
  return (
    <svg
      aria-hidden
      viewBox="0 0 100 100"
      className={`block bg-cover ${className}`}
      style={{ backgroundImage: `url("${picture}")` }}
    >
      <text
        x="50"
        y="61"
        textAnchor="middle"
        fontSize={name === 'gelas' ? 30 : 32}
        className="fill-[#5a3d2b] font-tebal forced-color-adjust-none"
      >
        {letters}
      </text>
    </svg>
  );
}

/** The tiled floor under everything, for the entrance. */
export function TiledFloor({ className = '' }: { className?: string }) {
  const theme = useThemeStore((state) => state.tampil);
  return <div className={className} style={{ backgroundImage: `url("${pictureOf('tegel', theme)}")` }} />;
}

const pictures = new Map<string, string>();

/** A menu full of drawings costs far less as pictures than as shapes in the page. */
function pictureOf(name: DrawingName | 'tegel', theme: ShownTheme): string {
  const key = `${name} ${theme}`;
  let picture = pictures.get(key);
  if (!picture) {
    const [, box, drawn] = new RegExp(`id="g-${name}" viewBox="([^"]+)">(.*?)</symbol>`, 's').exec(shapes)!;
    const [, , width, height] = box!.split(' ');
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}" width="${width}" height="${height}" data-tema="${theme}"><style>${colors}</style>${drawn}</svg>`;
    // Each card gets this address, so it is a short one.
    picture = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }));
    pictures.set(key, picture);
  }
  return picture;
}
