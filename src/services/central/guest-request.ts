import { askServer, GalatBelumTersambung, type ServerQuestion } from './ask-server';

/** Money from guests can wait this long for an answer. */
const LIMIT_MS = 20_000;

/**
 * Asks the server about the money that guests say to have sent, and gives its `data`. Fails with the sentence to
 * show and the status of the answer, 0 where none came.
 */
export async function askAboutGuestMoney(
  question: Pick<ServerQuestion, 'path' | 'method' | 'body'>,
  refusal: string,
  failure: (message: string, status: number) => Error,
): Promise<unknown> {
  const answer = await askServer({ ...question, as: 'registered', limitMs: LIMIT_MS });
  if (answer.kind === 'done') return answer.data;
  if (answer.kind === 'refused') throw failure(answer.message || refusal, answer.status);
  const isLinked = !(answer.error instanceof GalatBelumTersambung);
  throw failure(
    isLinked ? 'Tidak ada koneksi ke pusat. Coba lagi saat online.' : 'Tablet belum tersambung ke pusat.',
    0,
  );
}
