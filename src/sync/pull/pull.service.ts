import { query, runBatch } from '@/db/background';
import { settingUpsertStatement } from '@/db/settings';
import { messageOf } from '@/lib/message-of';
import { recordOf, textOf } from '@/lib/parse-object';
import { CLOCK_LEAD_KEY, learnClockLead } from '@/lib/server-clock';
import { readServerTime } from '@/lib/server-time';
import { jamMonoton } from '@/lib/web/ambil-berbatas';
import { serverRefusalText, takeFromServer } from '@/services/central/ask-server';
import { getTokenPerangkat } from '@/services/central/server-connection';
import type { OutletClearResult } from '@/services/device/outlet-clearing';
import { pendingMoneyHeaders } from '@/sync/ground/pending-money';
import { PESAN_BELUM_TERDAFTAR, type SyncProgress } from '@/sync/push/push.service';
import { isRegistered } from '@/sync/ground/registration';
import { logDirection } from '@/sync/ground/sync-log';
import { forgetRestore } from './after-restore';
import { applyPullAnswer } from './apply';
import { PullCursor } from './cursor';
import { bringInHistory } from './history';
import {
  forgetWaitingAnswer,
  readWaitingAnswer,
  receiveAnswer,
  type Question,
  type Received,
} from './long-answer';
import { applyServerResetCounter } from './outlet-emptied';
import { assertOwnOutlet } from './own-outlet';

/** Where a pull came to its end: without an answer, at the server's refusal, or while its rows were written. */
export type PullStage = 'jaringan' | 'pusat' | 'perangkat';

export interface PullOutcome {
  success: boolean;
  recordsPulled: number;
  disapu?: number;
  ditahan?: number;
  dilepas?: number;
  error?: string;
  tahap?: PullStage;
  /** What went when the owner had emptied the outlet. */
  dikosongkan?: OutletClearResult;
  /** It took so long to come that others may have changed since what it tells. */
  isSlow?: boolean;
}

/** Others may have changed what it tells of before it has come. */
const SLOW_ANSWER_MS = 20_000;
const BODY_MS = { total: 600_000, piece: 30_000 };

/** Brings in what has changed at the central server. */
export async function pullFromServer(outletId: string, onProgress?: SyncProgress): Promise<PullOutcome> {
  if (!(await isRegistered())) {
    console.info('[sync] sync_server_ready=0 — skipping pull');
    return { success: true, recordsPulled: 0 };
  }
  if (!(await getTokenPerangkat(query))) throw new Error(PESAN_BELUM_TERDAFTAR);
  const pull: Progress = { tahap: 'jaringan', isOld: false };
  let dikosongkan: OutletClearResult | null = null;
  let before = 0;
  try {
    for (;;) {
      const cursor = await PullCursor.read();
      const asked = jamMonoton();
      const { reply, isLong } = await fetchNews({ outletId, place: cursor.place }, pull, onProgress);
      const isSlow = jamMonoton() - asked > SLOW_ANSWER_MS;
      const emptied = await applyServerResetCounter(outletId, reply.outlet);
      if (emptied) {
        // Nothing of what this answer goes on from is here any more.
        dikosongkan ??= emptied;
        continue;
      }
      const { rest, count } = isLong
        ? await bringInHistory(outletId, reply, cursor, onProgress)
        : { rest: reply, count: 0 };
      const applied = await applyPullAnswer(outletId, rest, cursor, onProgress);
      const recordsPulled = before + count + applied.recordsPulled;
      if (isLong) await forgetWaitingAnswer();
      // Nothing is sent before the news of the hours since have come, too.
      if (pull.isOld) {
        before = recordsPulled;
        continue;
      }
      // Something else may answer in the server's place: "{}" says nothing about what was restored.
      if (reply.server_time) await forgetRestore();
      await logDirection(outletId, 'pull', recordsPulled);
      return { success: true, ...applied, recordsPulled, isSlow, ...(dikosongkan && { dikosongkan }) };
    }
  } catch (error) {
    // One that fails again comes anew.
    if (pull.isOld) await forgetWaitingAnswer().catch(() => undefined);
    const message = messageOf(error);
    await logDirection(outletId, 'pull', 0, message).catch(() => undefined);
    const { tahap } = pull;
    return { success: false, recordsPulled: 0, error: message, tahap, ...(dikosongkan && { dikosongkan }) };
  }
}

interface Progress {
  tahap: PullStage;
  /** An app that was ended while it took in a long answer goes on with that. */
  isOld: boolean;
}

/** What the own outlet's server says. The rows of a long answer wait in the database. */
async function fetchNews(question: Question, pull: Progress, onProgress?: SyncProgress): Promise<Received> {
  pull.tahap = 'jaringan';
  const old = await readWaitingAnswer(question);
  pull.isOld = old !== null;
  const received = old ? { reply: old, isLong: true } : await ask(question, pull, onProgress);
  pull.tahap = 'pusat';
  await assertOwnOutlet(textOf(recordOf(received.reply.outlet).id)).catch(async (error: unknown) => {
    await forgetWaitingAnswer();
    throw error;
  });
  pull.tahap = 'perangkat';
  return received;
}

/** The server's answer from this place on. */
async function ask(
  { outletId, place }: Question,
  pull: Progress,
  onProgress?: SyncProgress,
): Promise<Received> {
  const since = place && `&since=${encodeURIComponent(place)}`;
  const headers = await pendingMoneyHeaders(outletId);
  const asked = jamMonoton();
  let begun = { at: 0, tookMs: 0 };
  const answer = await takeFromServer(
    {
      path: `/api/v1/mobile/sync/pull?outlet_id=${encodeURIComponent(outletId)}${since}`,
      headers,
      read: query,
      limitMs: 30_000,
      bodyMs: BODY_MS,
      label: 'tarikan',
      onBegun: () => {
        begun = { at: Date.now(), tookMs: jamMonoton() - asked };
        onProgress?.('connect', 'Terhubung ke server', 0);
      },
    },
    (pieces) => receiveAnswer(pieces, { outletId, place }),
  );
  if (answer.kind === 'unreachable') throw answer.error;
  if (answer.kind === 'refused') {
    pull.tahap = 'pusat';
    throw new Error(serverRefusalText(answer));
  }
  // Half of it, or the page on which a public network asks for a password.
  if (!answer.data) throw new Error('Jawaban pusat tidak terbaca. Periksa koneksi internet lalu coba lagi.');
  const lead = learnClockLead(readServerTime(textOf(answer.data.reply.server_time)), begun.at, begun.tookMs);
  if (lead) await runBatch([settingUpsertStatement(CLOCK_LEAD_KEY, lead)]);
  return answer.data;
}
