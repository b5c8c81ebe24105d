import { fromBase64 } from '@/lib/backup/base64';
import { technicalTextOf } from '@/lib/message-of';
import { recordOf } from '@/lib/parse-object';
import { files } from '@/platform/files';
import { shareSheet } from '@/platform/share-sheet';
import type { BrowserWindow } from '@/platform/in-app-browser';

/** A file that the dashboard's page hands over, since the in-app browser has no downloads. */
export interface DashboardDownload {
  id: string;
  nama: string;
  /** In base64. */
  isi: string;
  bait: number;
}

const MOST_BYTES = 15 * 1024 * 1024;
const LONGEST_NAME = 120;
const FOLDER = 'Sorvena';

/** null for anything that isn't a harmless file with a harmless name. */
export function parseDashboardDownload(message: unknown): DashboardDownload | null {
  const { jenis, id, nama, isi } = recordOf(message);
  if (jenis !== 'unduh' || typeof id !== 'string' || typeof nama !== 'string' || typeof isi !== 'string')
    return null;
  if (!/^[a-z0-9]{4,40}$/.test(id) || nama.length > LONGEST_NAME) return null;
  if (!/^\w[\w.-]*\.(?:pdf|xlsx|csv|png)$/i.test(nama) || nama.includes('..')) return null;
  if (isi.length % 4 !== 0 || !/^[A-Za-z0-9+/]+={0,2}$/.test(isi)) return null;
  const bait = (isi.length / 4) * 3 - (/=*$/.exec(isi)?.[0].length ?? 0);
  return bait > 0 && bait <= MOST_BYTES ? { id, nama, isi, bait } : null;
}

/** Keeps the file, tells the page how it went, and offers to pass it on. */
export async function handleDashboardDownload(
  download: DashboardDownload,
  page: Pick<BrowserWindow, 'run'>,
): Promise<void> {
  const tell = (isSaved: boolean, text: string) => {
    // As quoted texts, never as script: the name comes from the page.
    const args = [download.id, isSaved, text].map((value) => JSON.stringify(value)).join(', ');
    return page.run(`window.__sorvenaUnduh && window.__sorvenaUnduh(${args})`).catch(() => undefined);
  };
  let saved: { uri: string; shown: string };
  try {
    saved = await saveDownloadedFile(download);
  } catch (error) {
    return tell(false, `Berkas belum bisa disimpan di HP: ${technicalTextOf(error)}`);
  }
  await tell(true, `Tersimpan di HP: ${saved.shown}`);
  await shareSheet
    .open({
      title: download.nama,
      text: '',
      url: saved.uri,
      dialogTitle: 'Buka atau kirim berkas',
    })
    .catch(() => undefined);
}

async function saveDownloadedFile({
  nama,
  isi,
  bait,
}: DashboardDownload): Promise<{ uri: string; shown: string }> {
  const path = `${FOLDER}/${nama}`;
  await files.write('documents', path, new Blob([fromBase64(isi)]));
  const size = (await files.read('documents', path))?.size ?? 0;
  if (size !== bait) throw new Error(`berkas tertulis ${size} dari ${bait} bait`);
  return { uri: await files.address('documents', path), shown: `Documents/${path}` };
}
