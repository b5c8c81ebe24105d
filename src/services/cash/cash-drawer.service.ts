/*
 * Sends the opening pulse to the cash drawer through the receipt printer and writes the outcome to
 * the audit log. The three ways in, for cash events, for opening by hand and for a test, differ in
 * what they check first and then meet in openAndLog, which kicks, logs and turns the outcome into
 * a DrawerKickResult. The tablet's own switch lives in the settings and the outlet's two rules in
 * its row; both are read anew whenever they are needed. A printer failure comes back as a result,
 * while a refusal to open by hand is thrown.
 */
import { logAction, type AuditEntry } from '@/db/audit';
import { getFirst, query, runBatch } from '@/db/database';
import { readOrderNumber } from '@/db/order-number';
import type { Tables } from '@/db/rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import { marks } from '@/db/statements';
import {
  decideDrawerKick,
  DRAWER_AUDIT_ACTIONS,
  DRAWER_OPEN_REASONS,
  drawerKickBytes,
  hasCashPayment,
  type CashEventReason,
  type DrawerPolicy,
  type DrawerSkipReason,
} from '@/lib/cash/laci-uang';
import { messageOf } from '@/lib/message-of';
import { PerluPersetujuan, type Approval } from '@/lib/people/approval';
import { holderOf, isActiveUser, isOwnerOrManager } from '@/lib/people/hak-akses';
import { denganBatasWaktu, GalatBatasWaktu } from '@/lib/web/ambil-berbatas';
import { getPrinterConfig } from '@/printing/printer-configs';
import { enqueuePrint } from '@/printing/print-queue';
import { connectPrinter, writeToPrinter } from '@/printing/transport';
import { requireRight } from '@/services/accounts/rights/person';

export const PESAN_LACI_GAGAL = 'Laci tidak terbuka, cek printer';
export const PESAN_PRINTER_STRUK_BELUM_DIATUR = 'Printer struk belum diatur di perangkat ini.';
export const PESAN_LACI_PERLU_PIN = 'Membuka laci perlu PIN owner atau manajer.';
const PRINTER_SILENT = 'Printer tidak menjawab.';
const NO_RIGHT = 'Hanya owner atau yang berhak mengatur outlet yang bisa mengubah setelan laci.';

const CONNECTED_KEY = 'laci_tersambung';
/** Whoever stands at the drawer has given up by then. */
const DRAWER_KICK_TIMEOUT_MS = 15_000;

/** Money that came or goes, for which somebody needs the drawer. */
export interface CashDrawerEvent {
  sebab: CashEventReason;
  userId: string;
  /** Whose rules hold; without one those of this tablet's outlet. */
  outletId?: string | null;
  shiftId?: string | null;
  /** Without a list it is cash. */
  pembayaran?: readonly { metode: string; jumlah?: number }[];
  orderId?: string | null;
  keterangan?: string | null;
  jumlah?: number | null;
}

/**
 * 'dilewati' means that no pulse was tried and nothing was logged. 'gagal' carries a sentence for
 * the screen, while the cause goes to the audit log or the console.
 */
export type DrawerKickResult =
  | { status: 'terbuka' }
  | { status: 'dilewati'; alasan: DrawerSkipReason }
  | { status: 'gagal'; pesan: string };

/** Opens the drawer where this tablet has one and the outlet wants it so. Never fails. */
export async function openDrawerForCash(event: CashDrawerEvent): Promise<DrawerKickResult> {
  try {
    // A null outlet becomes undefined here, so that loadDrawerPolicy falls back to the outlet_id
    // in this tablet's settings.
    const [isConnected, policy] = await Promise.all([
      isDrawerConnected(),
      loadDrawerPolicy(event.outletId ?? undefined),
    ]);
    const alasan = decideDrawerKick(isConnected, hasCashPayment(event.pembayaran), policy);
    if (alasan) return { status: 'dilewati', alasan };
    const { userId, orderId, shiftId } = event;
    const about = { userId, shiftId, ...(orderId && { targetId: orderId, targetType: 'order' }) };
    // The order number only serves the log: a failed lookup ends up as null instead of keeping the
    // drawer closed. A blank note becomes null too.
    const detail = {
      sebab: DRAWER_OPEN_REASONS[event.sebab],
      nota: (orderId && (await readOrderNumber(orderId).catch(() => ''))) || null,
      keterangan: event.keterangan?.trim() || null,
      jumlah: event.jumlah ?? null,
    };
    // The await matters: with a bare return, a rejection from writing the log would bypass the
    // catch below and reach the caller.
    return await openAndLog('automatic', about, detail);
  } catch (error) {
    console.warn('[laci] gagal membuka laci otomatis:', error);
    return { status: 'gagal', pesan: PESAN_LACI_GAGAL };
  }
}

/** Opens it without a sale. Refuses with the sentence to show. */
export async function openDrawerManually({
  userId,
  approvedBy = null,
  outletId = null,
  shiftId = null,
}: {
  userId: string;
  approvedBy?: Approval | null;
  outletId?: string | null;
  shiftId?: string | null;
}): Promise<DrawerKickResult> {
  // The switch is asked before anything else, so without a connected drawer nobody is looked up
  // and no PIN is asked for.
  if (!(await isDrawerConnected())) return { status: 'dilewati', alasan: 'perangkat_mati' };
  // One query fetches both people. A null approvedBy finds no row, since in SQL nothing equals
  // NULL.
  const people = await query<Tables['users']>(
    `SELECT * FROM users WHERE id IN (${marks([userId, approvedBy])})`,
    [userId, approvedBy],
  );
  const user = people.find(({ id }) => id === userId);
  if (!isActiveUser(user)) throw new Error('Akun ini tidak aktif.');
  const detail = (persetujuan: string) => ({
    sebab: DRAWER_OPEN_REASONS.manual,
    manual: 'ya',
    persetujuan,
  });
  if (await needsPinForManualOpen(user.role, outletId)) {
    // Nobody approves their own request: with the same id as user and approver none is found here,
    // and the PIN is asked for again.
    const approver = people.find(({ id }) => id === approvedBy && id !== userId);
    if (!isActiveUser(approver) || !isOwnerOrManager(approver.role)) {
      throw new PerluPersetujuan(PESAN_LACI_PERLU_PIN, {
        title: 'Buka Laci',
        question: 'Membuka laci uang tanpa transaksi perlu PIN owner atau manajer.',
      });
    }
    return openAndLog('manual', { userId, shiftId, approvedBy }, detail(`PIN ${approver.name || 'atasan'}`));
  }
  // Owners and managers need no PIN, so their role is noted as the approval. Any other role gets
  // this far only when the outlet's rule waives the PIN.
  const own = { owner: 'Dibuka sendiri oleh owner', manager: 'Dibuka sendiri oleh manajer' };
  const approval = own[user.role as keyof typeof own] ?? 'Tanpa PIN, sesuai aturan outlet';
  return openAndLog('manual', { userId, shiftId }, detail(approval));
}

/** For whoever sets up the printer: neither switch nor rules are asked. */
export async function testOpenDrawer(
  userId: string,
): Promise<Exclude<DrawerKickResult, { status: 'dilewati' }>> {
  return openAndLog('test', { userId }, { sebab: DRAWER_OPEN_REASONS.uji });
}

/**
 * Anything but '1' counts as not connected, also a setting that was never written.
 */
export async function isDrawerConnected(): Promise<boolean> {
  return (await readSetting(CONNECTED_KEY)) === '1';
}

export async function setDrawerConnected(on: boolean, userId: string): Promise<void> {
  await requireRight(userId, holderOf('can_access_outlet_settings'), NO_RIGHT);
  const wasOn = await isDrawerConnected();
  await runBatch([settingUpsertStatement(CONNECTED_KEY, on ? '1' : '0')]);
  // Saving the same value again still writes the setting, but only a real change goes into the
  // audit log.
  if (wasOn === on) return;
  const detail = {
    setelan: 'Printer struk tersambung ke laci uang',
    sesudah: on ? 'aktif' : 'tidak aktif',
  };
  await log(DRAWER_AUDIT_ACTIONS.switched, { userId }, detail);
}

/** Whoever can't be asked keeps the stricter rules. */
export async function loadDrawerPolicy(outletId?: string): Promise<DrawerPolicy> {
  const id = outletId ?? (await readSetting('outlet_id'));
  const outlet = await getFirst<Tables['outlets']>('SELECT * FROM outlets WHERE id = ?', [id]).catch(
    () => null,
  );
  // Only a stored 0 turns a rule off. Without a row, or after a failed read, the drawer opens by
  // itself for cash and needs a PIN by hand.
  return {
    otomatis: outlet?.laci_buka_otomatis !== 0,
    manualWajibPin: outlet?.laci_manual_wajib_pin !== 0,
  };
}

export async function needsPinForManualOpen(role: string, outletId: string | null): Promise<boolean> {
  // The role is asked first, so for an owner or manager the outlet isn't read at all.
  return !isOwnerOrManager(role) && (await loadDrawerPolicy(outletId ?? undefined)).manualWajibPin;
}

type About = Pick<AuditEntry, 'userId' | 'approvedBy' | 'shiftId' | 'targetId' | 'targetType'>;

/**
 * Tries the kick, then logs it under the action that belongs to `how`, or under the failed one
 * with the cause in `galat`. Only errors of the kick turn into 'gagal'; one from writing the log
 * goes up to the caller.
 */
async function openAndLog(
  how: 'automatic' | 'manual' | 'test',
  about: About,
  detail: Record<string, unknown>,
): Promise<Exclude<DrawerKickResult, { status: 'dilewati' }>> {
  try {
    await kickCashDrawer();
  } catch (error) {
    const galat = messageOf(error) || PRINTER_SILENT;
    await log(DRAWER_AUDIT_ACTIONS.failed, about, { ...detail, galat });
    // Only a test tells that no receipt printer is set up. Everybody else gets the general
    // sentence, and the log has the real cause either way.
    const isUnset = how === 'test' && galat === PESAN_PRINTER_STRUK_BELUM_DIATUR;
    return { status: 'gagal', pesan: isUnset ? galat : PESAN_LACI_GAGAL };
  }
  await log(DRAWER_AUDIT_ACTIONS[how], about, detail);
  return { status: 'terbuka' };
}

/** A pulse that nobody waits for any more isn't sent: the drawer would spring open with no one there. */
async function kickCashDrawer(): Promise<void> {
  const printer = await getPrinterConfig('kasir');
  if (!printer) throw new Error(PESAN_PRINTER_STRUK_BELUM_DIATUR);
  // Shared with the queued job, which may get its turn after this function has given up; the flag,
  // cleared in the finally block, then makes both steps do nothing. It is asked again after
  // connecting, because the time can run out during that as well.
  let isAwaited = true;
  const sent = enqueuePrint(async () => {
    if (isAwaited) await connectPrinter(printer.device_id);
    if (isAwaited) await writeToPrinter(printer.device_id, drawerKickBytes(), printer);
  }, printer.device_id);
  try {
    // The limit includes the wait in the queue, so a long job ahead of this one can use it up
    // before the printer is even connected.
    await denganBatasWaktu(sent, DRAWER_KICK_TIMEOUT_MS, 'laci');
  } catch (error) {
    // Only a timeout gets a new text, with the original error as its cause. Other errors pass
    // unchanged, and openAndLog puts their message into the log.
    throw error instanceof GalatBatasWaktu ? new Error(PRINTER_SILENT, { cause: error }) : error;
  } finally {
    isAwaited = false;
  }
}

async function log(action: string, about: About, detail: Record<string, unknown>): Promise<void> {
  // A device code that can't be read becomes null, so the entry is written all the same.
  const deviceCode = await readSetting('device_code').catch(() => null);
  await logAction({ category: 'laci', action, ...about, deviceCode, detail });
}
