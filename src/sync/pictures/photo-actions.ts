/*
 * Works off the queue of choices and removals, oldest first: each row becomes one request, and the
 * answer either deletes the row or raises its count, until the query leaves it out at three.
 */
import { query, runBatch } from '@/db/background';
import type { Tables } from '@/db/rows';
import { askServer } from '@/services/central/ask-server';
import { judgement } from './transfers';

export const MAX_IMAGE_ACTION_ATTEMPTS = 3;
const ACTION_MS = 20_000;
const GONE = 404;

/** Tells the server which photos were chosen or removed here. Only what it has answered counts as a try. */
export async function flushImageActionQueue(): Promise<void> {
  const actions = await query<Tables['gambar_antrian']>(
    `SELECT * FROM gambar_antrian WHERE percobaan < ${MAX_IMAGE_ACTION_ATTEMPTS} ORDER BY dibuat_pada`,
  );
  for (const { id, aksi, item_id, gambar_id, dibuat_pada } of actions) {
    const photo = `/api/v1/mobile/sync/menu/items/${encodeURIComponent(item_id)}/images/${encodeURIComponent(gambar_id)}`;
    const question = {
      ...(aksi === 'utama'
        ? ({ method: 'PATCH', path: `${photo}/utama` } as const)
        : ({ method: 'DELETE', path: photo } as const)),
      read: query,
      limitMs: ACTION_MS,
    };
    // An unreachable server or a gateway's 503 throws here and ends the whole run, so this row and
    // those after it keep their counts. A 500 is returned as an answer: it counts, and the loop
    // goes on.
    const answer = judgement(await askServer(question));
    const isDone = answer.kind === 'done' || answer.status === GONE;
    // Said anew meanwhile, it goes once more.
    const [which, values] = ['WHERE id = ? AND dibuat_pada = ?', [id, dibuat_pada]];
    await runBatch([
      isDone
        ? { statement: `DELETE FROM gambar_antrian ${which}`, values }
        : { statement: `UPDATE gambar_antrian SET percobaan = percobaan + 1 ${which}`, values },
    ]);
  }
}
