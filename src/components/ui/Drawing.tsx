import sprite from './drawings.svg?raw';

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

/** Nothing reaches over the edge, and without a clip per drawing a full menu is drawn much faster. */
export function Drawing({ name, className = '' }: { name: DrawingName; className?: string }) {
  return (
    <svg viewBox="0 0 100 100" className={`block overflow-visible ${className}`} aria-hidden>
      <use href={`#g-${name}`} />
    </svg>
  );
}

/** The tiled floor under everything, for the entrance. */
export function TiledFloor({ className = '' }: { className?: string }) {
  return (
    <svg className={className} aria-hidden>
      <rect width="100%" height="100%" fill="url(#tegel)" />
    </svg>
  );
}

// The shapes stand once in the page; every drawing only points to them.
if (typeof document !== 'undefined' && !document.getElementById('tegel')) {
  const holder = document.createElement('div');
  holder.style.cssText = 'position:absolute;width:0;height:0;overflow:hidden';
  holder.innerHTML = sprite;
  document.body.prepend(holder);
}
