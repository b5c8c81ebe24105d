import { create } from 'zustand';
import { readOrderNumber } from '@/db/order-number';
import { messageOf } from '@/lib/message-of';
import type { KitchenPrintResult } from '@/services/kitchen/kitchen-print.service';
import type { OwedPrint } from '@/services/kitchen/owed-prints';

export interface KitchenPrintAlertEntry {
  /** An order, or the key of a notice that belongs to none. */
  orderId: string;
  nomor: string;
  pesan: string;
  /** Only stickers are missing. */
  hanyaLabel?: boolean;
  /** The paper may be out all the same. */
  mungkinTercetak?: boolean;
  /** A notice: there is nothing to print again. */
  kabar?: boolean;
  judul?: string;
  /** Good news, or at least none that needs help. */
  info?: boolean;
  /** Comes back after a restart, until somebody closes it. */
  tersimpan?: boolean;
}

interface KitchenPrints {
  gagal: KitchenPrintAlertEntry[];
  /** The orders that are being printed. */
  mencetak: Record<string, true>;
  /** Tells the kitchen what it doesn't know of the order yet. Never fails. */
  kirim: (orderId: string) => Promise<KitchenPrintResult>;
  /** Prints a notice about an order that the kitchen has already. */
  info: (orderId: string, print: () => Promise<KitchenPrintResult>) => Promise<void>;
  kabarUmum: (key: string, title: string, message: string, info?: boolean) => void;
  /** Shows the notices that are kept until somebody has read them. */
  muatKabar: () => Promise<void>;
  /** Finds the orders whose paper is still owed, also from before a restart, and lets go of those that owe none. */
  muatTertunda: (outletId: string) => Promise<void>;
  /** Prints what a silent printer still owes, but for what may be out already. */
  cetakTertunda: () => Promise<void>;
  tutup: (key: string, isNotice?: boolean) => void;
}

/** Closed by a person, and not to come back before the order is printed anew. */
const dismissedKitchenAlerts = new Set<string>();

const lastPrints = new Map<string, symbol>();

export const useKitchenPrintStore = create<KitchenPrints>((set, get) => ({
  gagal: [],
  mencetak: {},

  async kirim(orderId) {
    dismissedKitchenAlerts.delete(orderId);
    const own = Symbol(orderId);
    lastPrints.set(orderId, own);
    set(({ mencetak }) => ({ mencetak: { ...mencetak, [orderId]: true } }));
    const result = await attempt(async () => {
      const { queueKitchenPrint } = await import('@/services/kitchen/kitchen-print.service');
      return queueKitchenPrint(orderId);
    });
    const owed = result.status === 'gagal' ? [await failureEntry(orderId, result)] : [];
    // A later one goes on printing all that is still owed, and tells what came of it.
    if (lastPrints.get(orderId) !== own) return result;
    lastPrints.delete(orderId);
    set(({ gagal, mencetak: { [orderId]: _done, ...mencetak } }) => ({
      mencetak,
      gagal: [...without(gagal, orderId, false), ...owed],
    }));
    return result;
  },

  async info(orderId, print) {
    const result = await attempt(print);
    if (result.status !== 'gagal') return;
    const nomor = await readOrderNumber(orderId).catch(() => '');
    const pesan = `Kabar perubahan meja belum tercetak di dapur. ${result.pesan} Sampaikan langsung ke dapur.`;
    set(({ gagal }) => ({
      gagal: [...without(gagal, orderId, true), { orderId, nomor, pesan, kabar: true }],
    }));
  },

  kabarUmum(orderId, judul, pesan, info = false) {
    const entry = { orderId, nomor: '', pesan, kabar: true, judul, info };
    set(({ gagal }) => ({ gagal: [...gagal.filter((other) => other.orderId !== orderId), entry] }));
  },

  async muatKabar() {
    const { listKeptNotices } = await import('@/services/kitchen/kept-notices');
    const kept = (await listKeptNotices()).map((notice) => ({
      ...notice,
      nomor: '',
      kabar: true,
      tersimpan: true,
    }));
    set(({ gagal }) => ({ gagal: [...gagal.filter(({ tersimpan }) => !tersimpan), ...kept] }));
  },

  async muatTertunda(outletId) {
    // What is printing now may be out before the list is read, and must not raise an alarm.
    const before = get().mencetak;
    const { findUndoneOrders, listUnprintedKitchenOrders } = await import('@/services/kitchen/owed-prints');
    const owed = await listUnprintedKitchenOrders(outletId).catch(() => []);
    const cards = get().gagal.filter(({ kabar }) => !kabar);
    const undone = await findUndoneOrders(cards.map(({ orderId }) => orderId)).catch(() => []);
    for (const orderId of undone) set(({ gagal }) => ({ gagal: without(gagal, orderId, false) }));
    const { gagal, mencetak } = get();
    const isNew = (orderId: string) =>
      !before[orderId] &&
      !mencetak[orderId] &&
      !dismissedKitchenAlerts.has(orderId) &&
      !gagal.some((entry) => entry.orderId === orderId && !entry.kabar);
    const added = owed.filter(({ orderId }) => isNew(orderId));
    if (added.length === 0) return;
    set({ gagal: [...gagal, ...added.map((order) => ({ ...order, pesan: owedText(order) }))] });
  },

  async cetakTertunda() {
    for (const { orderId, kabar, mungkinTercetak } of get().gagal) {
      if (!kabar && !mungkinTercetak) await get().kirim(orderId);
    }
  },

  tutup(key, isNotice = false) {
    if (!isNotice) dismissedKitchenAlerts.add(key);
    const kept = get().gagal.find(({ orderId, tersimpan }) => orderId === key && tersimpan);
    if (kept) void forget(kept);
    set(({ gagal }) => ({ gagal: without(gagal, key, isNotice) }));
  },
}));

/** What the kitchen doesn't know yet of the order's dishes, and of where its guests sit. */
export async function tellKitchenOf(orderId: string): Promise<KitchenPrintResult> {
  const { kirim, info } = useKitchenPrintStore.getState();
  const result = await kirim(orderId);
  const { printWhereGuestsSit } = await import('@/services/kitchen/table-notices');
  await info(orderId, () => printWhereGuestsSit(orderId));
  return result;
}

const waiting: string[] = [];

/** Prints orders that came from elsewhere, one after the other. */
export async function printOutsideOrders(orderIds: readonly string[]): Promise<void> {
  waiting.push(...orderIds);
  const { outsideOrderEnded } = await import('@/services/kitchen/outside-orders');
  for (let orderId = waiting.shift(); orderId; orderId = waiting.shift()) {
    const { status } = await tellKitchenOf(orderId);
    outsideOrderEnded(orderId, status === 'gagal');
  }
}

async function forget(notice: KitchenPrintAlertEntry): Promise<void> {
  const { forgetNotice } = await import('@/services/kitchen/kept-notices');
  // At worst it has to be closed once more.
  await forgetNotice(notice).catch(() => undefined);
}

async function attempt(print: () => Promise<KitchenPrintResult>): Promise<KitchenPrintResult> {
  try {
    return await print();
  } catch (error) {
    return { status: 'gagal', gagal: ['dapur'], tercetak: [], pesan: messageOf(error) };
  }
}

async function failureEntry(
  orderId: string,
  result: Extract<KitchenPrintResult, { status: 'gagal' }>,
): Promise<KitchenPrintAlertEntry> {
  const { kitchenPrintFailureText } = await import('@/services/kitchen/kitchen-reprint');
  return {
    orderId,
    nomor: await readOrderNumber(orderId).catch(() => ''),
    pesan: kitchenPrintFailureText(result),
    hanyaLabel: result.gagal.every((destination) => destination === 'label'),
    mungkinTercetak: result.mungkinTercetak,
  };
}

function owedText({ hanyaLabel, mungkinTercetak }: OwedPrint): string {
  const so = mungkinTercetak ? 'mungkin sudah' : 'belum';
  return hanyaLabel
    ? `Label kemasan pesanan ini ${so} keluar di printer label.`
    : `Kertas pesanan ini ${so} keluar di printer dapur atau bar.`;
}

function without(entries: readonly KitchenPrintAlertEntry[], key: string, isNotice: boolean) {
  return entries.filter((entry) => entry.orderId !== key || Boolean(entry.kabar) !== isNotice);
}
