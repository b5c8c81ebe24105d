import { query, runBatch } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import type { Tables } from '@/db/rows';
import { updateQuietly } from '@/db/statements';
import { recordOf } from '@/lib/parse-object';
import { nowIso } from '@/lib/time';
import { newId } from '@/lib/uuid';
import { files } from '@/platform/files';
import { askServer, type ServerAnswer } from '@/services/central/ask-server';
import { deleteExpensePhotoFile } from '@/services/cash/expense-photo';
import { antrikanNiatGambar } from '@/services/menu/menu-photos';

const MAX_MENU_IMAGE_ATTEMPTS = 3;
const EXPENSE_PHOTO_BATCH = 5;
const UPLOAD_MS = 120_000;
/** The server has the photo already, or never wants it. */
const FINAL_REFUSALS = [400, 409];

type MenuPhoto = Tables['menu_images'];

/** Sends the photos of the menu that were taken here. An item that its owner hasn't approved has none yet. */
export async function uploadMenuImages(): Promise<void> {
  const photos = await query<MenuPhoto>(
    `SELECT * FROM menu_images WHERE is_dirty = 1 AND local_path <> '' AND percobaan_kirim < ${MAX_MENU_IMAGE_ATTEMPTS}
       AND item_id NOT IN (SELECT baris_id FROM usulan_tertunda
         WHERE tabel = 'menu_items' AND COALESCE(status, 'menunggu') = 'menunggu')
     ORDER BY id`,
  );
  for (const photo of photos) {
    const picture = await files.read('app', photo.local_path!);
    if (!picture?.size) {
      await runBatch([updateQuietly('menu_images', photo.id, { percobaan_kirim: MAX_MENU_IMAGE_ATTEMPTS })]);
      continue;
    }
    const form = new FormData();
    form.set('images', picture, photo.local_path!.split('/').at(-1));
    // The same picture sent again, because an answer was lost, is known by it.
    form.set('kunci_unggah', photo.id);
    const path = `/api/v1/mobile/sync/menu/items/${encodeURIComponent(photo.item_id!)}/images/upload`;
    const answer = await askServer({ method: 'POST', path, body: form, limitMs: UPLOAD_MS });
    if (answer.kind === 'unreachable') return;
    await runBatch(uploadedStatements(photo, answer));
  }
}

function uploadedStatements(photo: MenuPhoto, answer: ServerAnswer): BatchStatement[] {
  const stored = answer.kind === 'done' && Array.isArray(answer.data) ? recordOf(answer.data[0]) : {};
  const { id, image_url, thumb_url } = stored as { id?: string; image_url?: string; thumb_url?: string };
  if (!id || !image_url) {
    return [updateQuietly('menu_images', photo.id, { percobaan_kirim: photo.percobaan_kirim + 1 })];
  }
  const known = {
    id,
    jalur_server: image_url,
    jalur_thumb: thumb_url || null,
    is_dirty: 0,
    percobaan_kirim: 0,
    synced_at: nowIso(),
  };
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
    updateQuietly('menu_images', photo.id, known),
    ...(photo.is_primary === 1 ? [antrikanNiatGambar('utama', { ...photo, id })] : []),
  ];
}

/** Sends the receipts of purchases that the server already has. */
export async function uploadExpensePhotos(outletId: string): Promise<void> {
  const expenses = await query<{ id: string; foto_lokal: string }>(
    `SELECT id, foto_lokal FROM expenses WHERE outlet_id = ? AND foto_lokal <> '' AND COALESCE(foto_url, '') = ''
       AND COALESCE(is_dirty, 0) = 0 AND synced_at IS NOT NULL ORDER BY created_at LIMIT ${EXPENSE_PHOTO_BATCH}`,
    [outletId],
  );
  for (const { id, foto_lokal: file } of expenses) {
    const picture = await files.read('app', file);
    let url: string | undefined;
    if (picture?.size) {
      const form = new FormData();
      form.set('image', picture, 'nota.jpg');
      const path = `/api/v1/mobile/sync/expenses/${encodeURIComponent(id)}/images/upload`;
      const answer = await askServer({ method: 'POST', path, body: form, limitMs: UPLOAD_MS });
      if (answer.kind === 'unreachable') return;
      if (answer.kind === 'done') {
        url = recordOf(answer.data).foto_url as string | undefined;
        if (!url) continue;
      } else if (!FINAL_REFUSALS.includes(answer.status)) continue;
    }
    await runBatch([updateQuietly('expenses', id, { foto_lokal: null, foto_url: url })]);
    await deleteExpensePhotoFile(file);
  }
}
