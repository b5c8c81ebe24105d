import { query, runBatch, tellTogether } from '@/db/background';
import { readSettings, settingUpsertStatement } from '@/db/settings';
import { messageOf } from '@/lib/message-of';
import { notifySyncFinished, registerSyncEngine, type RunStep } from '@/lib/sync-request';
import { nowIso } from '@/lib/time';
import { alamatServerDiizinkan, asalServer, PESAN_ALAMAT_SERVER } from '@/lib/web/alamat-server';
import { jamMonoton, masihDiJalan } from '@/lib/web/ambil-berbatas';
import { rapikanAkunBawaan } from '@/services/accounts/rapikan-akun-bawaan';
import { useAppStore } from '@/stores/app.store';
import { sesiKini, useAuthStore } from '@/stores/auth.store';
import { settleOpenCharges } from '@/services/payment/balance-payment';
import { followPull } from '@/stores/follow-pull';
import { periksaBayarTamu } from '@/stores/guest-payments';
import { useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { periksaReservasiOnline } from '@/stores/online-deposits';
import { CUT_OFF_KEY, cutOffStep, RUN_KEYS } from './cut-off-run';
import { downloadServerImages } from './pictures/downloads';
import { flushImageActionQueue } from './pictures/photo-actions';
import { uploadExpensePhotos, uploadMenuImages } from './pictures/uploads';
import { reportPullRejections } from './pull/held-rows-report';
import { mustHearServerFirst } from './pull/before-sending';
import { pullFromServer, type PullOutcome } from './pull/pull.service';
import { pushOutletSettings } from './push/outlet-settings';
import { PushPlace, sendingPace } from './push/push-place';
import { reportPendingPayments } from './ground/pending-money';
import { pushChanges, PUSH_LANE, type PushOutcome, type SyncProgress } from './push/push.service';
import { pushRoomsAndTables } from './push/tables';
import { pushTabletSettings } from './ground/tablet-settings';
import { isRegistered } from './ground/registration';
import { countAnew } from './ground/seldom-counted';
import { readJoinedVersions } from './rows/told-rows';

export type SyncSkip = 'sedang-berjalan' | 'baru-saja' | 'belum-terdaftar' | 'kiriman-di-jalan';

export interface SyncRunResult {
  success: boolean;
  /** Why nothing was done. */
  dilewati?: SyncSkip;
  error?: string;
  /** Menu photos that have come. */
  gambarBaru?: number;
  /** Rows from the server that couldn't come in. */
  ditahan?: number;
}

export const PESAN_DILEWATI: Readonly<Record<SyncSkip, string>> = {
  'sedang-berjalan': 'Sinkronisasi lain sedang berjalan di latar. Tunggu sampai selesai lalu periksa lagi.',
  'baru-saja': 'Baru saja sinkron. Coba lagi sebentar lagi.',
  'belum-terdaftar': 'Perangkat ini belum terdaftar di server. Daftarkan perangkat dulu di Koneksi Sync.',
  'kiriman-di-jalan':
    'Kiriman transaksi sebelumnya masih berjalan di jaringan. Transaksi tetap aman di perangkat ini. Sinkron dicoba lagi paling lama 5 menit lagi.',
};
export const PESAN_MODE_OFFLINE = 'Mode offline aktif. Nyalakan mode online untuk sinkron.';
export const PESAN_KIRIM_TETAP_JALAN = 'Transaksi perangkat ini tetap terkirim ke pusat.';
const PESAN_TARIKAN_GAGAL = 'Data dari pusat belum bisa diterapkan';
const PESAN_KONFIGURASI = 'Konfigurasi server tidak lengkap';

const MIN_SYNC_GAP_MS = 30_000;
const AUTO_SYNC_INTERVAL_MS = 60_000;
const DEFAULT_WAIT_MS = 45_000;
const STAGE_WORTH_NOTING_MS = 500;

interface Waiter {
  /** Only a run that begins later counts. */
  setelah: number;
  step: RunStep;
  jawab: (succeeded: boolean) => void;
}

let syncRunning = false;
let lastSyncStartAt = 0;
let syncRunCounter = 0;
/** Aborted as soon as somebody wants another run: what can wait makes room for it. */
let rerunRequest = new AbortController();
let autoSync: ReturnType<typeof setInterval> | undefined;
let followUp: ReturnType<typeof setTimeout> | undefined;
/** 0 unless a long sending has broken off. */
let followUpMs = 0;
let syncWaiters: Waiter[] = [];
let stageToNote: ReturnType<typeof setTimeout> | undefined;
let stage = '';
/** People who were changed here have waited for the server's next answer: they don't wait for another one. */
let havePeopleWaited = false;

/** What one run has come to, for those who wait for its end. */
interface Run {
  number: number;
  hasStarted: boolean;
  hasSucceeded: boolean;
  /** Some of a long sending has got through, and more is left. */
  isHalfSent?: boolean;
}

/** One run: fetches what is new and sends what the server doesn't have. Never rejects. */
export async function syncNow(force = false, onProgress?: SyncProgress): Promise<SyncRunResult> {
  if (syncRunning) {
    console.info('[sync] sedang berjalan, permintaan diabaikan');
    return { success: true, dilewati: 'sedang-berjalan' };
  }
  const now = Date.now();
  if (!force && now - lastSyncStartAt < MIN_SYNC_GAP_MS) {
    console.info('[sync] baru saja sinkron, permintaan diabaikan');
    return { success: true, dilewati: 'baru-saja' };
  }
  // Before the first wait: of two requests in the same moment, one runs.
  syncRunning = true;
  syncRunCounter += 1;
  const run: Run = { number: syncRunCounter, hasStarted: false, hasSucceeded: false };
  try {
    return await guardedRun(run, now, onProgress);
  } catch (error) {
    return { success: false, error: messageOf(error) };
  } finally {
    endRun(run);
  }
}

/** Keeps syncing once a minute. A second start keeps the first. */
export function startAutoSync(): void {
  autoSync ??= setInterval(() => {
    void tick().catch(() => undefined);
  }, AUTO_SYNC_INTERVAL_MS);
}

export function stopAutoSync(): void {
  clearInterval(autoSync);
  clearTimeout(followUp);
  autoSync = undefined;
}

export function picuSinkronSegera(): void {
  if (syncRunning) rerunRequest.abort();
  else void syncNow(true);
}

export function segarkanDariPusat(): void {
  if (!syncRunning) void syncNow();
}

export function sinkronSegeraDanTunggu(limitMs = DEFAULT_WAIT_MS, step: RunStep = 'done'): Promise<boolean> {
  return new Promise((resolve) => {
    const waiter: Waiter = {
      setelah: syncRunCounter,
      step,
      jawab: (succeeded) => {
        clearTimeout(timer);
        resolve(succeeded);
      },
    };
    const timer = setTimeout(() => {
      syncWaiters = syncWaiters.filter((other) => other !== waiter);
      resolve(false);
    }, limitMs);
    syncWaiters.push(waiter);
    picuSinkronSegera();
  });
}

/** Whether the news have come, however long that takes. What is to be sent goes on by itself. */
export function fetchNow(onProgress?: SyncProgress): Promise<boolean> {
  return new Promise((jawab) => {
    syncWaiters.push({ setelah: syncRunCounter, step: 'fetched', jawab });
    // A run that goes may have begun too early for what is wanted.
    if (syncRunning) picuSinkronSegera();
    else void syncNow(true, onProgress);
  });
}

export function sinkronSedangBerjalan(): boolean {
  return syncRunning;
}

/** Lets the layers below ask for a run. */
export function startSyncEngine(): void {
  registerSyncEngine({
    picuSinkronSegera,
    segarkanDariPusat,
    sinkronSegeraDanTunggu,
    sinkronSedangBerjalan,
    stopAutoSync,
  });
}

async function tick(): Promise<void> {
  if (!syncRunning && (await isRegistered())) await syncNow(true);
}

async function guardedRun(run: Run, now: number, onProgress?: SyncProgress): Promise<SyncRunResult> {
  if (!(await isRegistered())) {
    console.info('[sync] sync_server_ready=0 — syncNow skipped');
    return { success: true, dilewati: 'belum-terdaftar' };
  }
  const stored = await readSettings(['mode', 'server_url', 'outlet_id', 'device_token', ...RUN_KEYS], query);
  if (stored.mode !== 'online') return { success: false, error: PESAN_MODE_OFFLINE };
  lastSyncStartAt = now;
  run.hasStarted = true;
  const start = nowIso();
  const cutOff = cutOffStep(stored);
  // The fetch tells of all that was written only at its end: screens have to know before it that a run goes.
  await note({
    ...(cutOff && { [CUT_OFF_KEY]: cutOff }),
    sync_mulai_pada: start,
    sync_tahap_terakhir: `mulai|Memulai|${start}`,
  });
  const { server_url: server, outlet_id: outletId, device_token: token } = stored;
  if (!server || !outletId || !token) return { success: false, error: PESAN_KONFIGURASI };
  if (!alamatServerDiizinkan(asalServer(server) ?? server)) {
    return { success: false, error: PESAN_ALAMAT_SERVER };
  }
  if (masihDiJalan(PUSH_LANE)) return { success: true, dilewati: 'kiriman-di-jalan' };
  return runSteps(run, outletId, (step, label, count, share) => {
    noteStage(step, label);
    onProgress?.(step, label, count, share);
  });
}

async function runSteps(
  run: Run,
  outletId: string,
  onProgress: SyncProgress,
  before?: PushPlace,
): Promise<SyncRunResult> {
  const pullStart = new Date();
  const pull = await tellTogether(() => pullFromServer(outletId, onProgress));
  // Others may have changed them while the answer came.
  const doPeopleWait = pull.isSlow === true && !havePeopleWaited;
  havePeopleWaited = doPeopleWait;
  const joined = pull.success && !doPeopleWait ? await readJoinedVersions(query) : '[]';
  if (pull.success) {
    answerWaiters(true, ({ step, setelah }) => step === 'fetched' && setelah < run.number);
  }
  await ignoringFailure(useAppStore.getState().muatUlangSetelan());
  void followPull(outletId, pullStart);
  void periksaBayarTamu();
  void periksaReservasiOnline();
  if (pull.tahap === 'jaringan' || (await mustHearServerFirst())) {
    return { success: false, error: pull.error ?? PESAN_TARIKAN_GAGAL };
  }

  await ignoringFailure(flushImageActionQueue());
  await ignoringFailure(pushTabletSettings());
  // Before the orders of their guests.
  await ignoringFailure(pushRoomsAndTables(outletId));
  await ignoringFailure(rapikanAkunBawaan(sesiKini));
  // Whoever was switched off on the dashboard is out, whatever becomes of the sending.
  await ignoringFailure(useAuthStore.getState().segarkanSesi());
  const place = new PushPlace(joined, before);
  const push = await pushChanges(outletId, onProgress, place, maySendOn()).catch(
    (error: unknown): PushOutcome => ({
      success: false,
      recordsPushed: 0,
      conflictCount: 0,
      error: messageOf(error),
    }),
  );
  if (push.success && push.rest) {
    beginNextRound(run, pull.success);
    return runSteps(run, outletId, onProgress, push.rest);
  }
  if (push.rest && push.recordsPushed > 0) run.isHalfSent = true;
  if (push.success) await ignoringFailure(reportPendingPayments(outletId));
  // Nobody who waits for this run waits for it: a payment from the balance may be under way.
  if (pull.success && push.success) void ignoringFailure(tellOfOpenCharges());
  const { signal: urgent } = rerunRequest;
  const gambarBaru = await downloadServerImages(urgent).catch(() => 0);
  await ignoringFailure(reportPullRejections());
  const failure = failureOf(pull, push);
  if (failure !== undefined) return { success: false, error: failure };

  await ignoringFailure(pushOutletSettings(outletId));
  await ignoringFailure(uploadMenuImages(urgent));
  // Some photos are known to the server only now.
  await ignoringFailure(flushImageActionQueue());
  await ignoringFailure(uploadExpensePhotos(outletId, urgent));
  void exchangeCoupons();
  await runBatch([settingUpsertStatement('last_sync_at', nowIso())]);
  run.hasSucceeded = true;
  if (doPeopleWait && (await readJoinedVersions(query)) !== '[]') rerunRequest.abort();
  return { success: true, gambarBaru, ditahan: pull.ditahan ?? 0 };
}

/** Whoever waits for a run waits for no more than one portion. */
function maySendOn(): () => boolean {
  const begun = jamMonoton();
  const { signal: urgent } = rerunRequest;
  return () =>
    syncWaiters.length === 0 &&
    jamMonoton() - begun < (urgent.aborted ? sendingPace.urgentMs : sendingPace.newsAfterMs);
}

/** What is still to be sent follows the news, and counts as another run, which somebody may have asked for. */
function beginNextRound(run: Run, hasSucceeded: boolean): void {
  answerWaiters(hasSucceeded, ({ setelah }) => setelah < run.number);
  rerunRequest = new AbortController();
  syncRunCounter += 1;
  run.number = syncRunCounter;
  run.isHalfSent = true;
}

async function tellOfOpenCharges(): Promise<void> {
  if (await settleOpenCharges()) await useKitchenPrintStore.getState().muatKabar();
}

/** Nobody who waits for a run waits for this, least of all for a printer. */
async function exchangeCoupons(): Promise<void> {
  const { syncArena } = await import('@/arena/coupon-exchange');
  await syncArena();
}

function failureOf(pull: PullOutcome, push: PushOutcome): string | undefined {
  if (pull.success) return push.success ? undefined : (push.error ?? '');
  if (!push.success) return pull.error ?? '';
  return `${(pull.error ?? PESAN_TARIKAN_GAGAL).replace(/[.\s]+$/, '')}. ${PESAN_KIRIM_TETAP_JALAN}`;
}

function endRun({ number, hasStarted, hasSucceeded, isHalfSent }: Run): void {
  clearTimeout(stageToNote);
  stageToNote = undefined;
  countAnew();
  if (hasStarted) void note({ sync_selesai_pada: nowIso() });
  syncRunning = false;
  answerWaiters(hasSucceeded, ({ setelah }) => setelah < number);
  if (hasStarted) notifySyncFinished();
  followUpMs = hasSucceeded ? 0 : isHalfSent ? sendingPace.followUpMs : 2 * followUpMs;
  clearTimeout(followUp);
  if (autoSync && followUpMs > 0 && followUpMs < AUTO_SYNC_INTERVAL_MS) {
    followUp = setTimeout(() => void tick().catch(() => undefined), followUpMs);
  }
  if (!rerunRequest.signal.aborted) return;
  rerunRequest = new AbortController();
  void syncNow(true);
}

function answerWaiters(succeeded: boolean, isMeant: (waiter: Waiter) => boolean): void {
  const answered = syncWaiters.filter(isMeant);
  syncWaiters = syncWaiters.filter((waiter) => !isMeant(waiter));
  for (const { jawab } of answered) jawab(succeeded);
}

/** For the connection screen: where a run stood that never ended. What passes in a moment isn't worth a write. */
function noteStage(step: string, label: string): void {
  stage = `${step}|${label}|${nowIso()}`;
  stageToNote ??= setTimeout(() => {
    stageToNote = undefined;
    void note({ sync_tahap_terakhir: stage });
  }, STAGE_WORTH_NOTING_MS);
}

/** For people only: a run goes on without it. */
function note(settings: Record<string, string>): Promise<void> {
  const statements = Object.entries(settings).map(([key, value]) => settingUpsertStatement(key, value));
  return ignoringFailure(runBatch(statements));
}

async function ignoringFailure(step: Promise<unknown>): Promise<void> {
  await step.catch(() => undefined);
}
