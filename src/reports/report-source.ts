import { queryOptions } from '@tanstack/react-query';
import { getFirst } from '@/db/background';
import { isOwnerOrManager } from '@/lib/people/hak-akses';
import { wibDaysOf } from '@/lib/report-period';
import { headerVersiAplikasi } from '@/lib/web/app-version';
import { askServer, type ServerAnswer } from '@/services/central/ask-server';
import { sambunganPusat } from '@/services/central/server-connection';
import {
  dengarTokenLaporan,
  hapusTokenLaporan,
  tokenLaporanSah,
} from '@/services/device/token-laporan.service';

export type ReportPath =
  | 'sales-detail'
  | 'profit-detail'
  | 'tax-detail'
  | 'service'
  | 'promo'
  | 'neraca'
  | 'price-levels'
  | 'shifts'
  | 'expenses'
  | 'tips'
  | 'purchases'
  | 'kitchen'
  | 'top-items'
  | 'discounts'
  | 'periodic'
  | 'channels'
  | 'losses'
  | 'order-rows';

/** What the central server is asked for. */
export interface CentralQuestion {
  jalur: ReportPath;
  outletId: string;
  userId: string;
  dari: string;
  sampai: string;
  saringan?: Readonly<Record<string, string>>;
}

export interface ReportRequest<Report> extends CentralQuestion {
  /** The role of whoever asks, empty when nobody is signed in. */
  peran: string;
  /** Reckons the report from this tablet's rows. */
  lokal: () => Promise<Report>;
  /** Turns the server's answer into the same report, or refuses it with `ReportParseError`. */
  peta: (data: unknown) => Report;
}

export type LocalReason = 'kasir' | 'tidak_tersambung' | 'butuh_pin' | 'ditolak_pusat' | 'pusat_gagal';

/** A report, and where its figures come from. */
export type ReportAnswer<Report> = {
  data: Report;
  /** When the figures were reckoned, in milliseconds since 1970. */
  diperbarui: number;
} & (
  | {
      /** Of all devices of the outlet. */
      sumber: 'pusat';
      /** An earlier answer, as the server didn't give one now. */
      belumTerbaru: boolean;
      rentang: { dari: string; sampai: string };
    }
  | { sumber: 'lokal'; belumTerbaru: false; alasanLokal: LocalReason }
);

/** The server's answer has another shape than this version knows. */
export class ReportParseError extends Error {
  override readonly name = 'ReportParseError';
}

export const REPORT_TIMEOUT_MS = 15_000;
export const PESAN_LAPORAN_BELUM_TERBARU =
  'Laporan yang tampil belum terbaru karena pusat sempat tidak terjangkau. Muat ulang laporannya lalu export lagi.';
const DETAIL_TIMEOUT_MS = 60_000;
const BODY_MS = 600_000;

/** The last good answers as they came, since several screens read the same one each in their own way. */
const reportCache = new Map<string, { jawaban: unknown; waktu: number }>();

let tokenVersion = 0;
/** How often a report token has come or gone: with each, every report may come from the other source. */
export const reportTokenVersion = () => tokenVersion;
dengarTokenLaporan(() => {
  reportCache.clear();
  tokenVersion += 1;
});

/** So long after it gave no answer, nobody waits for the server any more. */
const SILENCE_MS = 300_000;
let silentSince = Number.NEGATIVE_INFINITY;

/**
 * A report of the whole outlet from the central server, for superiors who have proved themselves there; for everybody
 * else, and whenever the server fails, the same report from this tablet's own rows. Fails only when that does.
 *
 * A server that was silent just now would keep the screen empty until the time limit: whoever takes a later answer
 * gets what is here at once, and the server's as soon as it comes.
 */
export async function fetchReport<Report>(
  request: ReportRequest<Report>,
  onLaterAnswer?: (answer: ReportAnswer<Report>) => void,
): Promise<ReportAnswer<Report>> {
  const answerLocally = async (alasanLokal: LocalReason): Promise<ReportAnswer<Report>> => {
    const data = await request.lokal();
    return { data, sumber: 'lokal', diperbarui: Date.now(), belumTerbaru: false, alasanLokal };
  };
  const answerFromHere = async () => earlierAnswer(request) ?? (await answerLocally('pusat_gagal'));
  if (!isOwnerOrManager(request.peran)) return answerLocally('kasir');
  const asker = await askerFor(request.userId);
  if (typeof asker === 'string') return answerLocally(asker);

  const isSilent = Date.now() - silentSince < SILENCE_MS;
  const asked = askForReport(request, asker);
  if (!onLaterAnswer || !isSilent) {
    const found = await asked;
    if (found === 'gagal') return answerFromHere();
    return typeof found === 'string' ? answerLocally(found) : found;
  }
  const here = await answerFromHere();
  const found = await Promise.race([asked, Promise.resolve()]);
  if (typeof found === 'object') return found;
  const takeLater = async () => {
    const later = await asked;
    if (typeof later === 'object') onLaterAnswer(later);
    else if (later !== 'gagal') onLaterAnswer(await answerLocally(later));
  };
  takeLater().catch((error: unknown) => console.warn('[laporan] jawaban susulan tidak terbaca', error));
  return here;
}

/** Why there is no answer, where there is none: "gagal" leaves the last good one valid. */
async function askForReport<Report>(
  request: ReportRequest<Report>,
  asker: CentralAsker,
): Promise<ReportAnswer<Report> | LocalReason | 'gagal'> {
  const { peta, dari, sampai } = request;
  const key = reportCacheKey(request);
  const answer = await askCentral(request, asker, REPORT_TIMEOUT_MS);
  silentSince = answer.kind === 'unreachable' ? Date.now() : Number.NEGATIVE_INFINITY;
  if (answer.kind === 'refused' && answer.status === 401) {
    hapusTokenLaporan(asker.token);
    return 'butuh_pin';
  }
  if (answer.kind === 'refused' && answer.status === 403) {
    reportCache.delete(key);
    return 'ditolak_pusat';
  }
  try {
    const jawaban = dataOf(answer);
    const data = peta(jawaban);
    const waktu = Date.now();
    reportCache.set(key, { jawaban, waktu });
    return { data, sumber: 'pusat', rentang: { dari, sampai }, diperbarui: waktu, belumTerbaru: false };
  } catch (error) {
    return error instanceof ReportParseError ? 'pusat_gagal' : 'gagal';
  }
}

/** What the server last said to the same question. */
function earlierAnswer<Report>(request: ReportRequest<Report>): ReportAnswer<Report> | undefined {
  const { peta, dari, sampai } = request;
  const earlier = reportCache.get(reportCacheKey(request));
  if (!earlier) return undefined;
  try {
    const data = peta(earlier.jawaban);
    return {
      data,
      sumber: 'pusat',
      rentang: { dari, sampai },
      diperbarui: earlier.waktu,
      belumTerbaru: true,
    };
  } catch {
    return undefined;
  }
}

/** The rows behind a report, for a file. */
export async function fetchReportDetail(question: CentralQuestion): Promise<unknown> {
  const asker = await askerFor(question.userId);
  if (typeof asker === 'string') {
    throw new Error('Rincian dari pusat butuh koneksi dan PIN. Muat ulang laporannya lalu coba export lagi.');
  }
  const answer = await askCentral(question, asker, DETAIL_TIMEOUT_MS);
  if (answer.kind === 'refused' && answer.status === 401) hapusTokenLaporan(asker.token);
  try {
    return dataOf(answer);
  } catch (cause) {
    throw new Error('Rincian dari pusat belum bisa diambil. Coba lagi saat koneksi stabil.', { cause });
  }
}

/** What a file is made of that shows the same as the screen. An answer that isn't new must not leave it. */
export function exportSourceOf<Report>(
  answer: ReportAnswer<Report> | undefined,
): Pick<ReportAnswer<Report>, 'data' | 'sumber'> | undefined {
  if (answer?.belumTerbaru) throw new Error(PESAN_LAPORAN_BELUM_TERBARU);
  return answer && { data: answer.data, sumber: answer.sumber };
}

export const unsentInRangeQuery = (outletId: string, rentang: { dari: string; sampai: string }) =>
  queryOptions({
    queryKey: ['laporan-belum-terkirim', outletId, rentang],
    queryFn: () => countUnsentInRange(outletId, rentang),
  });

/** What this tablet hasn't sent yet of the period, and the server's report therefore lacks. */
export async function countUnsentInRange(
  outletId: string,
  { dari, sampai }: { dari: string; sampai: string },
): Promise<number> {
  const row = await getFirst<{ jumlah: number }>(
    `SELECT (SELECT COUNT(*) FROM orders WHERE is_dirty = 1 AND outlet_id = ?1
         AND +status IN ('paid', 'voided', 'cancelled') AND +created_at BETWEEN ?2 AND ?3)
       + (SELECT COUNT(*) FROM refunds WHERE is_dirty = 1 AND outlet_id = ?1
         AND COALESCE(NULLIF(refund_at, ''), created_at) BETWEEN ?2 AND ?3)
       + (SELECT COUNT(*) FROM expenses WHERE is_dirty = 1 AND outlet_id = ?1
         AND +expense_date BETWEEN ?4 AND ?5) AS jumlah`,
    [outletId, dari, sampai, ...wibDaysOf({ from: dari, to: sampai })],
  );
  return row!.jumlah;
}

interface CentralAsker {
  base: string;
  token: string;
}

async function askerFor(userId: string): Promise<CentralAsker | 'tidak_tersambung' | 'butuh_pin'> {
  const connection = await sambunganPusat();
  if (!connection) return 'tidak_tersambung';
  const token = tokenLaporanSah(userId);
  return token ? { base: connection.base, token } : 'butuh_pin';
}

function askCentral(
  { jalur, outletId, dari, sampai, saringan }: CentralQuestion,
  as: CentralAsker,
  limitMs: number,
): Promise<ServerAnswer> {
  const [from, to] = wibDaysOf({ from: dari, to: sampai });
  const query = new URLSearchParams({ ...saringan, outlet_id: outletId, date_from: from, date_to: to });
  return askServer({
    path: `/api/v1/reports/${jalur}?${query}`,
    headers: headerVersiAplikasi(),
    as,
    limitMs,
    bodyMs: { total: BODY_MS, piece: Math.min(limitMs, DETAIL_TIMEOUT_MS / 2) },
  });
}

function dataOf(answer: ServerAnswer): unknown {
  if (answer.kind === 'unreachable') throw answer.error;
  if (answer.kind === 'refused') throw new Error(answer.message || `Pusat menolak (${answer.status}).`);
  if (answer.reply === undefined) throw new Error('Jawaban pusat tidak terbaca.');
  return answer.data;
}

/** By business days: a period that ends with the current moment is the same all day. */
function reportCacheKey({ userId, outletId, jalur, dari, sampai, saringan = {} }: CentralQuestion): string {
  const filters = Object.entries(saringan).map(([name, value]) => `${name}=${value}`);
  const days = wibDaysOf({ from: dari, to: sampai });
  return [userId, outletId, jalur, ...days, filters.toSorted().join('&')].join('|');
}
