import { messageOf } from '@/lib/message-of';
import { serverRefusalText, type ServerAnswer } from '@/services/central/ask-server';

const MINUTE_MS = 60_000;
const LONGEST_REST_MS = 30 * MINUTE_MS;
/** What a gateway answers while the server behind it is being restarted. */
const NOT_NOW = [429, 502, 503, 504];

const resting = new Map<string, { failures: number; until: number }>();

/**
 * Moves one picture after the other, until a minute is over or something more urgent comes up, which also breaks off
 * the one under way: orders wait behind them. `transfer` tells whether the picture has got through, and fails when no
 * other would either. What failed goes again in the next run, then less and less often, so that it holds up nothing.
 */
export async function transferPictures<Picture>(
  pictures: readonly Picture[],
  keyOf: (picture: Picture) => string,
  urgent: AbortSignal,
  transfer: (picture: Picture, urgent: AbortSignal) => Promise<boolean>,
): Promise<void> {
  const end = Date.now() + MINUTE_MS;
  for (const picture of pictures) {
    if (urgent.aborted || Date.now() > end) return;
    const key = keyOf(picture);
    if (isResting(key)) continue;
    try {
      if (await transfer(picture, urgent)) resting.delete(key);
      else rest(key);
    } catch (error) {
      console.info('[sync] gambar belum berpindah:', key, messageOf(error));
      return rest(key);
    }
  }
}

export function isResting(key: string): boolean {
  return (resting.get(key)?.until ?? 0) > Date.now();
}

/** The server's own answer. Fails when it wasn't reached, which says nothing of what it was asked. */
export function judgement(answer: ServerAnswer): Exclude<ServerAnswer, { kind: 'unreachable' }> {
  if (answer.kind === 'unreachable') throw answer.error;
  if (answer.kind === 'refused' && NOT_NOW.includes(answer.status))
    throw new Error(serverRefusalText(answer));
  return answer;
}

function rest(key: string): void {
  const failures = (resting.get(key)?.failures ?? 0) + 1;
  const pause = failures === 1 ? 0 : Math.min(2 ** failures * MINUTE_MS, LONGEST_REST_MS);
  resting.set(key, { failures, until: Date.now() + pause });
}
