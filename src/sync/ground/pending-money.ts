import { queryOptions } from '@tanstack/react-query';
import { getFirst, query } from '@/db/background';
import type { BatchStatement } from '@/db/database';
import { SETTLED_STATUS_SQL } from '@/db/order-status';
import { TOOK_QRIS_SQL } from '@/db/pembayaran-nota';
import { BATAS_TOLAK, IS_GIVEN_UP_ORDER, isGivenUp, isOfGivenUpOrder } from '@/db/refused-rows';
import { readSetting, settingUpsertStatement } from '@/db/settings';
import type { Tables } from '@/db/rows';
import { formatRupiah } from '@/lib/money/money';
import { amountDueWithTip } from '@/lib/money/order-totals';
import { recordOf } from '@/lib/parse-object';
import { toOwnTime, serverNowIso } from '@/lib/server-clock';
import { asSentence } from '@/lib/text';
import { parseStoredTime } from '@/lib/time';
import { askServer } from '@/services/central/ask-server';
import { seldomCounted } from './seldom-counted';
import { formatSyncAge } from './sync-age';

/** Money that was taken here and hasn't reached the central server. */
export interface PendingMoney {
  jumlah: number;
  /** Of the oldest. */
  sejak: string | null;
}

/** Another device of the outlet that may hold such money. */
export interface PendingDevice {
  id: string;
  nama: string;
  kode: string;
  terakhir_sinkron: string | null;
  shift_terbuka: boolean;
  uang_tertunda: number | null;
  uang_tertunda_sejak: string | null;
}

const OVERDUE_MS = 5 * 60_000;
const MOST_DEVICES = 50;
/** Of refused payments. More are counted. */
const MOST_NAMED = 2;
const DEVICES_KEY = 'perangkat_tertunda';

let lastReported: number | undefined;

/**
 * With a cut-off, only what is at least as old counts. Each sale asks anew: the few unsent instalments lead to their
 * debts, not the other way round.
 */
export async function countPendingPayments(outletId: string, until?: string): Promise<PendingMoney> {
  try {
    const found = await getFirst<PendingMoney>(
      `SELECT COUNT(*) AS jumlah, MIN(pada) AS sejak FROM (
         SELECT COALESCE(updated_at, created_at) AS pada FROM orders
         WHERE is_dirty = 1 AND outlet_id = ?1 AND ${SETTLED_STATUS_SQL}
           AND push_gagal < ${BATAS_TOLAK}
         UNION ALL
         SELECT retur.refund_at FROM refunds AS retur
         WHERE retur.is_dirty = 1 AND retur.outlet_id = ?1 AND NOT ${isGivenUp('refunds', 'retur')}
           AND NOT EXISTS (SELECT 1 FROM orders
             WHERE id = retur.order_id AND is_dirty = 1 AND ${SETTLED_STATUS_SQL})
         UNION ALL
         SELECT bayar.paid_at FROM receivable_payments AS bayar
         CROSS JOIN receivables AS bon ON bon.id = bayar.receivable_id
         WHERE bayar.is_dirty = 1 AND bon.outlet_id = ?1 AND NOT ${isGivenUp('receivable_payments', 'bayar')}
           AND NOT ${isOfGivenUpOrder('bon')}
       ) WHERE ?2 IS NULL OR pada <= ?2`,
      [outletId, until ?? null],
    );
    return found ?? { jumlah: 0, sejak: null };
  } catch {
    return { jumlah: 0, sejak: null };
  }
}

type RefusedBill = Pick<Tables['orders'], 'total' | 'deposit_amount' | 'tip_amount' | 'payment_method'> & {
  buyer: string;
  reason: string | null;
  isByQris: number;
};

/** Two cashiers may have settled a bill with one transfer: then nothing has to go back. */
export const MAYBE_SAME_MONEY =
  'Bisa jadi uang QRIS-nya hanya masuk sekali: periksa mutasi bank sebelum mengembalikan uang.';

/** Money that the server won't take as it stands: somebody has to look into it. */
async function readRefusedPayments(outletId: string): Promise<{ count: number; text: string[] }> {
  const bills = await query<RefusedBill>(
    `SELECT COALESCE(NULLIF(customer_name, ''), local_order_number) AS buyer, total, deposit_amount, tip_amount,
       payment_method, push_alasan AS reason, status = 'paid' AND ${TOOK_QRIS_SQL} AS isByQris
     FROM orders WHERE is_dirty = 1 AND outlet_id = ? AND ${SETTLED_STATUS_SQL} AND ${IS_GIVEN_UP_ORDER}`,
    [outletId],
  );
  const others = await getFirst<{ jumlah: number }>(
    `SELECT (SELECT COUNT(*) FROM refunds WHERE is_dirty = 1 AND outlet_id = ?1 AND ${isGivenUp('refunds')})
       + (SELECT COUNT(*) FROM receivable_payments AS bayar CROSS JOIN receivables AS bon ON bon.id = bayar.receivable_id
          WHERE bayar.is_dirty = 1 AND bon.outlet_id = ?1
            AND ${isGivenUp('receivable_payments', 'bayar')}) AS jumlah`,
    [outletId],
  );
  const count = bills.length + (others?.jumlah ?? 0);
  return { count, text: refusedPaymentsText(count, bills) };
}

/** Guests who have paid twice may still stand there: who it is, and how much, helps at once. Why comes last. */
export function refusedPaymentsText(count: number, bills: readonly RefusedBill[]): string[] {
  const areNamed = bills.length === count && count <= MOST_NAMED;
  const isDebt = areNamed && bills.every(({ payment_method: method }) => method === 'credit');
  // What was taken here: whoever gives it back leaves the deposit to the payment that counts.
  const named = bills.map((bill) => {
    const isOneOfThem = !isDebt && bill.payment_method === 'credit';
    return `${isOneOfThem ? 'bon ' : ''}${bill.buyer} ${formatRupiah(amountDueWithTip(bill))}`;
  });
  const whose = areNamed ? `${isDebt ? 'Bon' : 'Pembayaran'} ${named.join(', ')}` : `${count} pembayaran`;
  const reasons = areNamed ? bills.flatMap(({ reason }) => (reason ? asSentence(reason) : [])) : [];
  const advice = areNamed && bills.some(({ isByQris }) => isByQris) ? [MAYBE_SAME_MONEY] : [];
  return [
    `${whose} ditolak pusat.`,
    ...new Set(reasons),
    ...advice,
    `${isDebt ? 'Piutangnya' : 'Uangnya'} tetap tercatat di tablet ini.`,
  ];
}

/** Whatever else the server won't take: a change to the menu, an expense, an unpaid bill. */
async function countOtherRefusals(outletId: string): Promise<number> {
  const found = await getFirst<{ jumlah: number }>(
    `SELECT (SELECT COUNT(*) FROM orders WHERE is_dirty = 1 AND outlet_id = ? AND NOT ${SETTLED_STATUS_SQL}
         AND ${IS_GIVEN_UP_ORDER})
       + (SELECT COUNT(*) FROM tolakan_baris WHERE gagal >= ${BATAS_TOLAK}
          AND tabel NOT IN ('refunds', 'receivable_payments', 'outlets')) AS jumlah`,
    [outletId],
  );
  return found?.jumlah ?? 0;
}

/** Why the dashboard's settings hold here instead of the tablet's own: from then on guests pay by them. */
async function readRefusedSettings(): Promise<string | null> {
  const found = await getFirst<{ alasan: string | null }>(
    `SELECT alasan FROM tolakan_baris WHERE tabel = 'outlets' AND gagal >= ${BATAS_TOLAK}`,
  );
  return found && (found.alasan ?? '');
}

export const unsentMoneyQuery = (outletId: string) =>
  queryOptions({
    queryKey: ['uang-tertunda', outletId],
    queryFn: async () => ({
      overdue: await overdueNow(outletId),
      refused: await readRefusedPayments(outletId),
      refusedOthers: await countOtherRefusals(outletId),
      refusedSettings: await readRefusedSettings(),
      devices: (await readPendingDevices()).filter(isOverdue),
    }),
  });

/** Whoever has synced just now reported what was on its way at that moment, unless it has been for long. */
function isOverdue({ terakhir_sinkron: seen, uang_tertunda_sejak: since }: PendingDevice): boolean {
  const isLongAgo = (time: string) =>
    Date.parse(serverNowIso()) - parseStoredTime(time).getTime() >= OVERDUE_MS;
  return !seen || isLongAgo(seen) || (since !== null && isLongAgo(since));
}

/** Orders name the time of their last change by the server's clock. */
export function countOverduePendingPayments(
  outletId: string,
  now = new Date(serverNowIso()),
): Promise<PendingMoney> {
  return countPendingPayments(outletId, new Date(now.getTime() - OVERDUE_MS).toISOString());
}

const pendingNow = seldomCounted(countPendingPayments, ({ jumlah }) => jumlah);
const overdueNow = seldomCounted(countOverduePendingPayments, ({ jumlah }) => jumlah);

/** Every request of the sync tells the server how much money is still to come. */
export async function pendingMoneyHeaders(outletId: string): Promise<Record<string, string>> {
  const pending = await pendingNow(outletId);
  lastReported = pending.jumlah;
  return headersOf(pending);
}

/** Tells it once more when the push has changed the count since. Never fails. */
export async function reportPendingPayments(outletId: string): Promise<boolean> {
  const pending = await countPendingPayments(outletId);
  if (pending.jumlah === lastReported) return false;
  const answer = await askServer({
    method: 'POST',
    path: '/api/v1/mobile/sync/uang-tertunda',
    headers: headersOf(pending),
    limitMs: 15_000,
  });
  if (answer.kind !== 'done') return false;
  lastReported = pending.jumlah;
  return true;
}

/** The list that came with a pull; without one, the stored list stays. */
export function storePendingDevicesStatements(list: unknown): BatchStatement[] {
  if (!Array.isArray(list)) return [];
  const devices = list.map(recordOf).flatMap((device): PendingDevice[] => {
    if (typeof device.id !== 'string') return [];
    const text = (value: unknown) => (typeof value === 'string' ? value : null);
    return [
      {
        id: device.id,
        nama: text(device.nama) ?? '',
        kode: text(device.kode) ?? '',
        terakhir_sinkron: text(device.terakhir_sinkron),
        shift_terbuka: device.shift_terbuka === true,
        uang_tertunda: typeof device.uang_tertunda === 'number' ? device.uang_tertunda : null,
        uang_tertunda_sejak: text(device.uang_tertunda_sejak),
      },
    ];
  });
  return [settingUpsertStatement(DEVICES_KEY, JSON.stringify(devices.slice(0, MOST_DEVICES)))];
}

export async function readPendingDevices(): Promise<PendingDevice[]> {
  try {
    const stored: unknown = JSON.parse((await readSetting(DEVICES_KEY, query)) ?? '[]');
    return Array.isArray(stored) ? (stored as PendingDevice[]) : [];
  } catch {
    return [];
  }
}

export function pendingPaymentsText(pending: PendingMoney, now?: Date): string {
  return `${pendingPaymentsBrief(pending, now)} Periksa internet lalu tekan Refresh.`;
}

/** Where there is room for nothing more beside the button. */
export function pendingPaymentsBrief({ jumlah, sejak }: PendingMoney, now = new Date()): string {
  const age = formatSyncAge(sejak && toOwnTime(sejak), now);
  return `Ada ${jumlah.toLocaleString('id-ID')} pembayaran belum terkirim ke pusat${age && ` sejak ${age}`}.`;
}

export function pendingDeviceText(device: PendingDevice, now = new Date()): string {
  const name = device.nama || 'Tablet kasir';
  const { terakhir_sinkron: seenAt } = device;
  const age = formatSyncAge(seenAt && toOwnTime(seenAt), now);
  const seen = age ? `${name} belum sinkron sejak ${age}.` : `${name} belum pernah sinkron.`;
  const count = device.uang_tertunda ?? 0;
  return count > 0
    ? `${seen} Terakhir melaporkan ${count} pembayaran belum terkirim ke pusat.`
    : `${seen} Mungkin ada pembayaran yang belum terkirim.`;
}

function headersOf({ jumlah, sejak }: PendingMoney): Record<string, string> {
  const since = sejak ? parseStoredTime(sejak) : null;
  const isTime = since !== null && !Number.isNaN(since.getTime());
  return {
    'X-Uang-Tertunda': String(jumlah),
    'X-Uang-Tertunda-Sejak': isTime ? since.toISOString() : '',
  };
}
