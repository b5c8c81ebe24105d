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
import { applyPullAnswer, type AppliedPull } from './apply';
import { PullCursor } from './cursor';
import { applyServerResetCounter } from './outlet-emptied';
import { assertOwnOutlet } from './own-outlet';
import { wantsWholeMasters } from '@/sync/ground/whole-masters';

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
}

const SLOW_LIST_MS = 20_000;
const BODY_MS = { total: 600_000, piece: 30_000 };

/** Brings in what has changed at the central server. */
export async function pullFromServer(outletId: string, onProgress?: SyncProgress): Promise<PullOutcome> {
  if (!(await isRegistered())) {
    console.info('[sync] sync_server_ready=0 — skipping pull');
    return { success: true, recordsPulled: 0 };
  }
  if (!(await getTokenPerangkat(query))) throw new Error(PESAN_BELUM_TERDAFTAR);
  const sum: AppliedPull = { recordsPulled: 0, disapu: 0, ditahan: 0, dilepas: 0 };
  let tahap: PullStage = 'jaringan';
  let dikosongkan: OutletClearResult | null = null;
  try {
    let cursor = await PullCursor.read();
    const wantsWhole = await wantsWholeMasters();
    let hasTold = false;
    let isOldList: boolean | undefined;
    let list = { began: Date.now(), parts: 0 };
    const tellBegun = () => onProgress?.('connect', 'Terhubung ke server', 0);
    const ask = (place: string, onBegun?: () => void) => askForPart(outletId, place, wantsWhole, onBegun);
    let ahead: { place: string; part: ReturnType<typeof ask> } | undefined;
    for (let hasMore = true; hasMore;) {
      tahap = 'jaringan';
      const { place } = cursor;
      const early = ahead?.place === place ? ahead.part : undefined;
      ahead = undefined;
      const { answer, begun } = await (early ?? ask(place, tellBegun));
      if (early && begun.at > 0) tellBegun();
      if (answer.kind === 'unreachable') throw answer.error;
      if (answer.kind === 'refused') {
        tahap = 'pusat';
        throw new Error(serverRefusalText(answer));
      }
      // Half of it, or the page on which a public network asks for a password.
      if (answer.reply === undefined)
        throw new Error('Jawaban pusat tidak terbaca. Periksa koneksi internet lalu coba lagi.');
      const reply = recordOf(answer.reply);
      tahap = 'pusat';
      await assertOwnOutlet(textOf(recordOf(reply.outlet).id));
      tahap = 'perangkat';
      hasTold = textOf(reply.server_time) !== '';
      // The rest of a list tells when that began.
      if (reply.outlet && reply.masih_ada !== true) await followServerClock(reply.server_time, begun);
      const emptied = await applyServerResetCounter(outletId, reply.outlet);
      if (emptied) {
        // Nothing of what this answer goes on from is here any more.
        dikosongkan ??= emptied;
        cursor = await PullCursor.read();
        continue;
      }
      // The rest of a list that had broken off, perhaps hours ago: until the news has come, too, nothing may be sent.
      isOldList ??= reply.outlet === undefined;
      list.parts += 1;
      // So is one that came slowly: it tells of nothing since it began.
      const wasSlow = list.parts > 1 && Date.now() - list.began > SLOW_LIST_MS;
      const masih_ada = reply.masih_ada === true || isOldList || wasSlow;
      if (reply.masih_ada !== true) {
        isOldList = false;
        list = { began: Date.now(), parts: 0 };
      }
      const following = textOf(reply.server_time);
      // While this one is written. What comes with a first part the server may forget once it is asked for the next.
      if (reply.masih_ada === true && reply.outlet === undefined && following !== '') {
        ahead = { place: following, part: ask(following) };
        // Should this part fail to be written, nobody waits for it.
        ahead.part.catch(() => undefined);
      }
      const question = { cursor, wantsWhole };
      const applied = await applyPullAnswer(outletId, { ...reply, masih_ada }, question, onProgress);
      sum.recordsPulled += applied.recordsPulled;
      sum.disapu += applied.disapu;
      // The held and released rows count what the pages before have left, too.
      sum.dilepas = applied.dilepas;
      sum.ditahan = applied.ditahan;
      // The server sends long lists in parts, so that neither side has to hold them whole.
      hasMore = masih_ada && cursor.place !== place;
    }
    // Something else may answer in the server's place: "{}" says nothing about what was restored.
    if (hasTold) await forgetRestore();
    await logDirection(outletId, 'pull', sum.recordsPulled);
  } catch (error) {
    const message = messageOf(error);
    await logDirection(outletId, 'pull', 0, message).catch(() => undefined);
    return { success: false, recordsPulled: 0, error: message, tahap, ...(dikosongkan && { dikosongkan }) };
  }
  return { success: true, ...sum, ...(dikosongkan && { dikosongkan }) };
}

/** The server's answer from this place on, and when and how fast it began. */
async function askForPart(outletId: string, place: string, wantsWhole: boolean, onBegun?: () => void) {
  const since = place && `&since=${encodeURIComponent(place)}`;
  const headers = await pendingMoneyHeaders(outletId);
  const asked = jamMonoton();
  let begun = { at: 0, tookMs: 0 };
  const answer = await askServer({
    path: `/api/v1/mobile/sync/pull?outlet_id=${encodeURIComponent(outletId)}${since}${wantsWhole ? '&utuh=1' : ''}`,
    headers,
    read: query,
    limitMs: 30_000,
    bodyMs: BODY_MS,
    label: 'tarikan',
    onBegun: () => {
      begun = { at: Date.now(), tookMs: jamMonoton() - asked };
      onBegun?.();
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
