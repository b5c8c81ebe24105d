import { messageOf } from '@/lib/message-of';
import type { FormatDetails } from '@/services/import/format-error';
import { ImporDitolakError, type ImportLine, type ImportResult } from '@/services/import/result';

/** What an alert says about a file, with the details that help to mend it. */
export interface ImportErrorContent {
  judul: string;
  pesan: string;
  daftar: { label: string; items: readonly string[] }[];
  saran?: string;
}

const MAX_LISTED = 5;

/** Where a failure is shown: what can be mended in the file as an alert, everything else as a line. */
export function importFailure(error: unknown): {
  alert?: ImportErrorContent;
  warning?: string;
  preview?: ImportResult;
} {
  if (!(error instanceof ImporDitolakError)) {
    return { warning: messageOf(error) || 'Gagal menghubungi pusat' };
  }
  const { jenisGalat, message, about } = error;
  if (jenisGalat === 'format') return { alert: formatErrorDialog(message, about.rincian) };
  if (jenisGalat === 'baris' && about.hasil) {
    return { alert: rowErrorsDialog(about.hasil), preview: about.hasil };
  }
  return { alert: { judul: 'Impor ditolak', pesan: message, daftar: [] } };
}

export function formatErrorDialog(
  sentence: string,
  details: Partial<FormatDetails> = {},
): ImportErrorContent {
  const groups = [
    { label: 'Kolom wajib yang tidak ada', items: details.kolom_hilang ?? [] },
    { label: 'Kolom yang tidak dikenal', items: details.kolom_asing ?? [] },
    { label: 'Kolom yang dipakai template', items: details.kolom_template ?? [] },
  ];
  return {
    judul: 'Berkas tidak sesuai template',
    pesan: details.pesan ?? sentence,
    daftar: groups.filter(({ items }) => items.length > 0),
    saran: details.saran,
  };
}

export function rowErrorsDialog({ baris, galat }: ImportResult): ImportErrorContent {
  const wrong = baris.filter(({ status }) => status === 'galat');
  return {
    judul: `${galat} baris belum sesuai format`,
    pesan: 'Belum ada yang disimpan. Semua baris harus benar dulu supaya tidak ada data yang masuk setengah.',
    daftar: [
      {
        label: wrong.length > MAX_LISTED ? 'Lima masalah pertama' : 'Masalahnya',
        items: wrong
          .slice(0, MAX_LISTED)
          .map((line) => `Baris ${line.baris}${line.nama && ` (${line.nama})`}: ${messagesOf(line)}`),
      },
    ],
    saran: 'Perbaiki baris tersebut di berkas lalu unggah lagi. Daftar lengkapnya ada di jendela impor.',
  };
}

export function messagesOf({ pesan = [] }: ImportLine): string {
  return pesan.join(' ');
}
