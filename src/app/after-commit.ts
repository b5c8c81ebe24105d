import { onUnsentChange } from '@/db/written-tables';
import { onCommitted, type CommittedChange, type OrderPaid } from '@/lib/committed';
import { picuSinkronSegera } from '@/lib/sync-request';
import type { CashDrawerEvent } from '@/services/cash/cash-drawer.service';
import { openDrawerOnCashEvent } from '@/stores/drawer-notice.store';
import { tellKitchenOf, useKitchenPrintStore } from '@/stores/kitchen-print.store';
import { useReceiptPrintStore } from '@/stores/receipt-print.store';

const UNDOINGS: readonly CommittedChange['kind'][] = ['voided', 'refunded', 'returned'];

/** The one place that knows what follows a stored change, in this order. */
export function followCommits(): () => void {
  const stops = [onCommitted(follow), onUnsentChange(picuSinkronSegera)];
  return () => {
    for (const stop of stops) stop();
  };
}

function follow(change: CommittedChange): void {
  const drawer = drawerEventOf(change);
  if (drawer) void openDrawerOnCashEvent(drawer);
  const kitchen = tellKitchen(change);
  if (change.kind === 'paid') {
    useReceiptPrintStore.getState().notePaid(change.orderId);
    void issueCoupons(change.orderId, change.byGuest ? kitchen : printReceipt(change, kitchen));
    void tellFloor(change);
    if (!change.byGuest) void tellGuest(change);
  }
  if (UNDOINGS.includes(change.kind)) void forgetWhatCameBack();
}

/** Cash that comes or goes needs the drawer. */
function drawerEventOf(change: CommittedChange): CashDrawerEvent | null {
  if (!('money' in change)) return null;
  const { userId, outletId, shiftId, money } = change;
  const pembayaran = money.map(({ method, amount }) => ({ metode: method, jumlah: amount }));
  const jumlah = money.reduce((sum, { amount }) => sum + amount, 0);
  const event = { userId, outletId, shiftId, pembayaran, jumlah };
  if (change.kind === 'cash') return { ...event, sebab: change.reason, keterangan: change.note };
  const { kind, orderId } = change;
  if (kind === 'paid') return { ...event, sebab: 'bayar_tunai', orderId };
  const keterangan = { voided: 'Void', refunded: 'Refund', returned: 'Retur sebagian' }[kind];
  return { ...event, sebab: 'refund_tunai', orderId, keterangan };
}

/** What was paid may already be eaten: when it is undone, the kitchen hears nothing. */
async function tellKitchen(change: CommittedChange): Promise<void> {
  const { kirim, info, tutup } = useKitchenPrintStore.getState();
  switch (change.kind) {
    case 'saved':
    case 'moved':
    case 'paid':
      await tellKitchenOf(change.orderId);
      return;
    case 'cancelled':
      await kirim(change.orderId);
      return;
    case 'divided':
    case 'merged': {
      const { kind, orderId, otherOrderId, dishesFrom } = change;
      const orders = [orderId, otherOrderId].filter((id) => id !== undefined);
      const notices = await import('@/services/kitchen/table-notices');
      // While a slow printer still has other paper, a sync would tell the same.
      if (kind === 'merged' && !dishesFrom) await notices.countAsTold(orderId);
      await Promise.all(orders.map(kirim));
      if (!otherOrderId) return;
      await info(otherOrderId, () => {
        if (kind === 'divided') return notices.printDividedNotice(orderId, otherOrderId);
        return dishesFrom
          ? notices.printMovedDishesNotice(orderId, dishesFrom, otherOrderId)
          : notices.printMergedOrderNotice(orderId, otherOrderId);
      });
      return;
    }
    case 'voided':
    case 'refunded':
      tutup(change.orderId);
      return;
    case 'returned':
    case 'cash':
    case 'reservation':
  }
}

/** Money that staff were asked to give back; the next sync would find it, too. */
async function forgetWhatCameBack(): Promise<void> {
  const { correctNotices } = await import('@/sync/bills/correct-notices');
  await correctNotices().catch(() => undefined);
}

async function tellFloor({ orderId, userId }: OrderPaid): Promise<void> {
  const { completeReservationsOf } = await import('@/services/floor/reservations');
  await completeReservationsOf(orderId, userId).catch(() => undefined);
}

/** Whoever waits for food comes before whoever waits for paper. */
async function printReceipt({ orderId, userId }: OrderPaid, kitchen: Promise<void>): Promise<void> {
  const { loadReceiptSettings } = await import('@/services/printing/receipt-data');
  const settings = await loadReceiptSettings().catch(() => null);
  if (settings?.cetakOtomatis === false) return;
  const { cetak } = useReceiptPrintStore.getState();
  await cetak(orderId, { ulang: false, actorId: userId, sesudah: kitchen });
}

async function issueCoupons(orderId: string, receipt: Promise<void>): Promise<void> {
  const { enqueueArenaCoupons } = await import('@/arena/coupons');
  await enqueueArenaCoupons(orderId, receipt);
}

/** Whoever pays at the counter needn't be looked after on the phone any more. The sync would tell it, too. */
async function tellGuest({ orderId, guestPayments }: OrderPaid): Promise<void> {
  const { laporLunasDariLayarBayar } = await import('@/stores/guest-payments');
  await laporLunasDariLayarBayar(orderId, guestPayments);
}
