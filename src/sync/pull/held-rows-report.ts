/*
 * Sends the server a summary of the rows held back here, unless an earlier report or failure is
 * too recent. The stored state drives this: the fingerprint of the last report taken tells whether
 * there is news, and two times tell how long to wait. Each attempt that reaches the server writes
 * that state anew, which the next call reads first.
 */
import { query, runBatch } from '@/db/background';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { parseObject } from '@/lib/parse-object';
import { isWithin } from '@/lib/time';
import { masihDiJalan } from '@/lib/web/ambil-berbatas';
import { askServer } from '@/services/central/ask-server';
import { getTokenPerangkat } from '@/services/central/server-connection';
import { contentFingerprint, readPullHoldStatus, type PullHoldStatus } from './held-rows';

type ReportOutcome = 'ditunda' | 'sama' | 'terkirim' | 'gagal';

/**
 * Both times are in milliseconds, and 0 stands for never.
 */
interface ReportState {
  /** Of the last report that the server has taken. */
  sidik: string | null;
  pada: number;
  gagalPada: number;
}

const KEY = 'laporan_tarikan_terkirim';
const LANE = 'lapor-tarikan';
/** The newest. */
const MOST_REPORTED = 100;
const MINUTE_MS = 60_000;
const AFTER_FAILURE_MS = 15 * MINUTE_MS;
const UNCHANGED_MS = 6 * 60 * MINUTE_MS;
const BETWEEN_MS = 5 * MINUTE_MS;

/** Tells the server which of its rows this tablet couldn't take in, so that the dashboard knows. Never fails. */
export async function reportPullRejections(now = Date.now()): Promise<ReportOutcome> {
  let state: ReportState = { sidik: null, pada: 0, gagalPada: 0 };
  try {
    state = await readPullReportState();
    const body = pullRejectionReportBody(await readPullHoldStatus(query));
    const sidik = fingerprintOf(body);
    // The wait after a failure comes first, so even news has to sit out the 15 minutes. After a
    // report that was taken, news goes out once 5 minutes have passed, the same content only after
    // 6 hours.
    if (isWithin(now, state.gagalPada, AFTER_FAILURE_MS)) return 'ditunda';
    if (sidik === state.sidik && isWithin(now, state.pada, UNCHANGED_MS)) return 'sama';
    if (isWithin(now, state.pada, BETWEEN_MS)) return 'ditunda';
    // Without a token no failure is noted, so the next call needn't wait 15 minutes.
    if (!(await getTokenPerangkat(query))) return 'gagal';
    if (masihDiJalan(LANE)) return 'ditunda';
    const path = '/api/v1/mobile/sync/tarikan-ditolak';
    const answer = await askServer({ method: 'PUT', path, body, read: query, limitMs: 15_000, lane: LANE });
    const isTaken = answer.kind === 'done';
    // A failure keeps the old fingerprint and time, since the server still has that earlier
    // report.
    await storeState(isTaken ? { sidik, pada: now, gagalPada: 0 } : { ...state, gagalPada: now });
    return isTaken ? 'terkirim' : 'gagal';
  } catch {
    await storeState({ ...state, gagalPada: now }).catch(() => undefined);
    return 'gagal';
  }
}

export async function readPullReportState(): Promise<ReportState> {
  const stored = parseObject(await readSetting(KEY, query));
  return {
    sidik: typeof stored?.sidik === 'string' ? stored.sidik : null,
    pada: Number(stored?.pada) || 0,
    gagalPada: Number(stored?.gagalPada) || 0,
  };
}

/**
 * Of 130 rows the first 30 are dropped. Sorting comes after the cut, or it would decide which rows
 * stay.
 */
export function pullRejectionReportBody(status: PullHoldStatus | null) {
  const { ditolak = [], ditahan = {}, dilepas = {}, tanpaEmail = 0 } = status ?? {};
  return {
    ditolak: ditolak
      .slice(-MOST_REPORTED)
      .map(({ sidik: _print, ...row }) => row)
      .toSorted((one, other) => (one.unit < other.unit ? -1 : 1)),
    ringkasan: {
      ditahan: wholeCounts(ditahan),
      dilepas: wholeCounts(dilepas),
      tanpa_email: Math.max(0, Math.trunc(tanpaEmail)),
    },
  };
}

/** The same as long as the same rows are held for the same reasons. */
function fingerprintOf({ ditolak, ringkasan }: ReturnType<typeof pullRejectionReportBody>): string {
  // A change in dilepas alone isn't news: it travels with the next report.
  return contentFingerprint(
    JSON.stringify({
      ditolak: ditolak.map(({ unit, tabel, baris, pesan, pertama }) => [unit, tabel, baris, pesan, pertama]),
      ditahan: ringkasan.ditahan,
      tanpa_email: ringkasan.tanpa_email,
    }),
  );
}

/**
 * Counts are cut to whole numbers before the filter, so 0.5 drops out. Sorted names keep the
 * fingerprint steady.
 */
function wholeCounts(counts: Readonly<Record<string, number>>): Record<string, number> {
  const whole = Object.entries(counts).map(([table, count]) => [table, Math.trunc(Number(count))] as const);
  return Object.fromEntries(
    whole.filter(([, count]) => count > 0).toSorted(([one], [other]) => (one < other ? -1 : 1)),
  );
}

function storeState(state: ReportState): Promise<void> {
  return runBatch([settingUpsertStatement(KEY, JSON.stringify(state))]);
}
