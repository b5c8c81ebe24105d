import { Notice } from '@/components/ui/Notice';
import type { ImportResult } from '@/services/import/result';
import { messagesOf } from './import-errors';

const MAX_NOTICES = 8;

/** What the check has found, row by row where something is wrong. */
export function ImportPreview({ result }: { result: ImportResult }) {
  const wrong = result.baris.filter(({ status }) => status === 'galat');
  const notices = [
    ...new Set(result.baris.flatMap(({ status, info = [] }) => (status === 'siap' ? info : []))),
  ];
  return (
    <section ref={showFromTop} className="flex flex-col gap-3" aria-label="Hasil pemeriksaan">
      <div className="grid grid-cols-3 gap-2 text-center">
        <Count label="Diperiksa" value={result.total} />
        <Count label="Siap" value={result.siap} />
        <Count
          label="Bermasalah"
          value={result.galat}
          tone={result.galat > 0 ? 'bg-bahaya-muda text-bahaya' : 'bg-baki text-tinta-2'}
        />
      </div>
      {wrong.length === 0 ? (
        <Notice tone="baik">Semua {result.total} baris siap diimpor.</Notice>
      ) : (
        <ul className="text-label">
          {wrong.map((line) => (
            <li
              key={line.baris}
              className="border-b border-garis py-2 wrap-anywhere [contain-intrinsic-size:auto_60px] [content-visibility:auto]"
            >
              <strong>
                Baris {line.baris}
                {line.nama && `: ${line.nama}`}
              </strong>
              <p className="text-bahaya">{messagesOf(line)}</p>
            </li>
          ))}
        </ul>
      )}
      {result.kategori_baru && (
        <p className="text-label">
          Kategori baru yang akan dibuat: {result.kategori_baru.join(', ')}. Pastikan ejaannya benar supaya
          tidak muncul kategori ganda.
        </p>
      )}
      {notices.length > 0 && (
        <Notice tone="awas">
          <p className="font-tebal">Perlu dicek</p>
          {notices.slice(0, MAX_NOTICES).map((notice) => (
            <p key={notice}>{notice}</p>
          ))}
          {notices.length > MAX_NOTICES && <p>Dan {notices.length - MAX_NOTICES} keterangan lain.</p>}
        </Notice>
      )}
      {result.catatan.map((note) => (
        <p key={note} className="text-label text-tinta-2">
          {note}
        </p>
      ))}
    </section>
  );
}

/** The preview appears below the steps that led to it, often out of sight. */
function showFromTop(section: HTMLElement | null): void {
  section?.scrollIntoView({ block: 'start' });
}

function Count({ label, value, tone = 'bg-baki' }: { label: string; value: number; tone?: string }) {
  return (
    <p className={`rounded-tombol p-2 ${tone}`}>
      <span className="block text-judul font-tebal">{value}</span>
      <span className="text-kecil">{label}</span>
    </p>
  );
}
