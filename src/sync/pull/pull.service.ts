import { query, runBatch } from '@/db/background';
import { settingUpsertStatement } from '@/db/settings';
import { messageOf } from '@/lib/message-of';
import { recordOf, textOf } from '@/lib/parse-object';
import { CLOCK_LEAD_KEY, learnClockLead } from '@/lib/server-clock';
import { jamMonoton } from '@/lib/web/ambil-berbatas';
import { askServer, serverRefusalText } from '@/services/central/ask-server';
import { getTokenPerangkat } from '@/services/central/server-connection';
import type { OutletClearResult } from '@/services/device/outlet-clearing';
import { pendingMoneyHeaders } from '@/sync/ground/pending-money';
import { PESAN_BELUM_TERDAFTAR, type SyncProgress } from '@/sync/push/push.service';
import { isRegistered } from '@/sync/ground/registration';
import { logDirection } from '@/sync/ground/sync-log';
import { forgetRestore } from './after-restore';
import { applyPullAnswer } from './apply';
import { PullCursor } from './cursor';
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
  let tahap: PullStage = 'jaringan';
  let dikosongkan: OutletClearResult | null = null;
  try {
    for (;;) {
      tahap = 'jaringan';
      const cursor = await PullCursor.read();
      const asked = jamMonoton();
      const { answer, begun } = await ask(outletId, cursor.place, onProgress);
      if (answer.kind === 'unreachable') throw answer.error;
      if (answer.kind === 'refused') {
        tahap = 'pusat';
        throw new Error(serverRefusalText(answer));
      }
      // Half of it, or the page on which a public network asks for a password.
      if (answer.reply === undefined)
        throw new Error('Jawaban pusat tidak terbaca. Periksa koneksi internet lalu coba lagi.');
      const isSlow = jamMonoton() - asked > SLOW_ANSWER_MS;
      const reply = recordOf(answer.reply);
      tahap = 'pusat';
      await assertOwnOutlet(textOf(recordOf(reply.outlet).id));
      tahap = 'perangkat';
      await followServerClock(reply.server_time, begun);
      const emptied = await applyServerResetCounter(outletId, reply.outlet);
      if (emptied) {
        // Nothing of what this answer goes on from is here any more.
        dikosongkan ??= emptied;
        continue;
      }
      const applied = await applyPullAnswer(outletId, reply, cursor, onProgress);
      // Something else may answer in the server's place: "{}" says nothing about what was restored.
      if (reply.server_time) await forgetRestore();
      await logDirection(outletId, 'pull', applied.recordsPulled);
      return { success: true, ...applied, isSlow, ...(dikosongkan && { dikosongkan }) };
    }
  } catch (error) {
    const message = messageOf(error);
    await logDirection(outletId, 'pull', 0, message).catch(() => undefined);
    return { success: false, recordsPulled: 0, error: message, tahap, ...(dikosongkan && { dikosongkan }) };
  }
}

/** The server's answer from this place on, and when and how fast it began. */
async function ask(outletId: string, place: string, onProgress?: SyncProgress) {
  const since = place && `&since=${encodeURIComponent(place)}`;
  const headers = await pendingMoneyHeaders(outletId);
  const asked = jamMonoton();
  let begun = { at: 0, tookMs: 0 };
  const answer = await askServer({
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
  });
  return { answer, begun };
}

async function followServerClock(
  serverTime: unknown,
  { at, tookMs }: { at: number; tookMs: number },
): Promise<void> {
  const lead = learnClockLead(textOf(serverTime), at, tookMs);
  if (lead) await runBatch([settingUpsertStatement(CLOCK_LEAD_KEY, lead)]);
}
