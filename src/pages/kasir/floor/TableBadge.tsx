import { TABLE_STATE_STYLES, type FloorStatusCode } from '@/lib/floor/table-status';

/** The table in the plan's colours, small; without a number, the place where one will stand. */
export function TableBadge({ number, code }: { number: string | null; code: FloorStatusCode }) {
  const { garis, isi, putus } = TABLE_STATE_STYLES[code];
  const frame = 'grid h-12 min-w-14 shrink-0 place-items-center rounded-tombol border-2 px-1';
  if (!number) {
    return (
      <span className={`${frame} border-dashed border-garis-kuat text-center text-kecil text-tinta-2`}>
        Belum
        <br />
        ada
      </span>
    );
  }
  return (
    <span
      className={`${frame} text-judul font-tebal ${putus ? 'border-dashed' : ''}`}
      style={{ borderColor: garis, background: isi, color: garis }}
    >
      {number}
    </span>
  );
}
