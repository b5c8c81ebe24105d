import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateQuietly } from '@/db/statements';
import { recordOf, textOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';
import { askServer, type ServerAnswer } from '@/services/central/ask-server';
import { deleteExpensePhotoFile } from '@/services/cash/expense-photo';
import { antrikanNiatGambar } from '@/services/menu/menu-photos';
import { isResting, judgement, transferPictures } from './transfers';

const MAX_MENU_IMAGE_ATTEMPTS = 3;
const EXPENSE_PHOTO_BATCH = 5;
const UPLOAD_MS = 120_000;
/** The server has the photo already, or never wants it. */
const FINAL_REFUSALS = [400, 409];

type MenuPhoto = Tables['menu_images'];
interface Receipt {
  id: string;
  foto_lokal: string;
  foto_url: string | null;
}

/** Sends the photos of the menu that were taken here. An item that the server doesn't know yet has none there. */
export async function uploadMenuImages(urgent: AbortSignal): Promise<void> {
  const photos = await query<MenuPhoto>(
    `SELECT * FROM menu_images WHERE is_dirty = 1 AND local_path <> '' AND percobaan_kirim < ${MAX_MENU_IMAGE_ATTEMPTS}
       AND item_id NOT IN (SELECT baris_id FROM usulan_tertunda
         WHERE tabel = 'menu_items' AND COALESCE(status, 'menunggu') = 'menunggu')
       AND item_id NOT IN (SELECT id FROM menu_items WHERE is_dirty = 1 AND synced_at IS NULL)
     ORDER BY item_id, sort_order, id`,
  );
  await transferPictures(photos, ({ id }) => id, urgent, uploadMenuPhoto);
}

async function uploadMenuPhoto(photo: MenuPhoto, urgent: AbortSignal): Promise<boolean> {
  const picture = await files.read('app', photo.local_path!);
  if (!picture?.size) {
    await runBatch([updateQuietly('menu_images', photo.id, { percobaan_kirim: MAX_MENU_IMAGE_ATTEMPTS })]);
    return true;
  }
  const form = new FormData();
  form.set('images', picture, photo.local_path!.split('/').at(-1));
  // The same picture sent again, because an answer was lost, is known by it.
  form.set('kunci_unggah', photo.id);
  const path = `/api/v1/mobile/sync/menu/items/${encodeURIComponent(photo.item_id!)}/images/upload`;
  const answer = judgement(await upload(path, form, urgent));
  const stored = answer.kind === 'done' && Array.isArray(answer.data) ? recordOf(answer.data[0]) : {};
  const [id, url] = [textOf(stored.id), textOf(stored.image_url)];
  const isStored = id !== '' && url !== '';
  await runBatch(
    isStored
      ? uploadedStatements(photo, { id, jalur_server: url, jalur_thumb: textOf(stored.thumb_url) || null })
      : [updateQuietly('menu_images', photo.id, { percobaan_kirim: photo.percobaan_kirim + 1 })],
  );
  return isStored;
}

function uploadedStatements(
  photo: MenuPhoto,
  stored: Pick<MenuPhoto, 'id' | 'jalur_server' | 'jalur_thumb'>,
): BatchStatement[] {
  const { id } = stored;
  return [
    // Somebody may have removed it while it was on its way.
    {
      statement: `INSERT INTO gambar_antrian (id, aksi, item_id, gambar_id, dibuat_pada, percobaan)
        SELECT ?, 'hapus', ?, ?, ?, 0 WHERE NOT EXISTS (SELECT 1 FROM menu_images WHERE id = ?)
        ON CONFLICT DO NOTHING`,
      values: [newId(), photo.item_id, id, nowIso(), photo.id],
    },
    // An earlier answer was lost, and a pull has brought the photo as the server's.
    { statement: 'DELETE FROM menu_images WHERE id = ? AND is_dirty = 0', values: [id] },
    updateQuietly('menu_images', photo.id, {
      ...stored,
      is_dirty: 0,
      percobaan_kirim: 0,
      synced_at: nowIso(),
    }),
    // Chosen or not as it stands now: somebody may have changed their mind meanwhile.
    antrikanNiatGambar('utama', { ...photo, id }),
  ];
}

/** Sends the receipts of purchases that the server already has. */
export async function uploadExpensePhotos(outletId: string, urgent: AbortSignal): Promise<void> {
  const expenses = await query<Receipt>(
    `SELECT id, foto_lokal, foto_url FROM expenses WHERE outlet_id = ? AND foto_lokal <> ''
       AND COALESCE(is_dirty, 0) = 0 AND synced_at IS NOT NULL ORDER BY created_at`,
    [outletId],
  );
  const due = expenses.filter(({ id }) => !isResting(id)).slice(0, EXPENSE_PHOTO_BATCH);
  await transferPictures(due, ({ id }) => id, urgent, uploadReceipt);
}

async function uploadReceipt(
  { id, foto_lokal: file, foto_url }: Receipt,
  urgent: AbortSignal,
): Promise<boolean> {
  // Where an answer was lost, the pull has told that the server has it.
  let url = foto_url;
  const picture = url ? null : await files.read('app', file);
  if (picture?.size) {
    const form = new FormData();
    form.set('image', picture, 'nota.jpg');
    const path = `/api/v1/mobile/sync/expenses/${encodeURIComponent(id)}/images/upload`;
    const answer = judgement(await upload(path, form, urgent));
    if (answer.kind === 'done') url = textOf(recordOf(answer.data).foto_url);
    if (answer.kind === 'done' ? !url : !FINAL_REFUSALS.includes(answer.status)) return false;
  }
  await runBatch([updateQuietly('expenses', id, { foto_lokal: null, foto_url: url || null })]);
  await deleteExpensePhotoFile(file);
  return true;
}

function upload(path: string, body: FormData, signal: AbortSignal): Promise<ServerAnswer> {
  return askServer({ method: 'POST', path, body, read: query, limitMs: UPLOAD_MS, signal });
}
