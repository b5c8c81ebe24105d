import { createChimeRepeater } from '@/lib/chime-repeater';
import { notifyIncomingChange } from '@/lib/incoming-change';
import { formatRupiah } from '@/lib/money/money';
import type { IncomingOrder } from '@/services/kitchen/incoming-orders';
import { playOrderChime } from '@/services/settings/push-notification.service';
import { useAuthStore } from './auth.store';
import { useKitchenPrintStore } from './kitchen-print.store';

const OUTSIDE_KEY = 'luar:';
/** Push messages that name no order. */
const NEWS_KEY = `${OUTSIDE_KEY}kabar:`;
const NEW_ORDER = 'Pesanan baru masuk';
const NEW_SALE = 'Transaksi lunas';

/** What was announced, with the kind of it: a bill that was told of as new may still be told of as paid. */
const announced = new Set<string>();
/** The first look only learns what is there: a restart is no news, nor are sales for an owner who comes to the till. */
let lastLook: { outletId: string; isOwner: boolean } | null = null;
/** Orders that have been here. One that vanishes later needs nobody any more. */
const known = new Set<string>();

const orderChime = createChimeRepeater(
  () =>
    useKitchenPrintStore
      .getState()
      .gagal.some(({ orderId, info }) => info && orderId.startsWith(OUTSIDE_KEY)),
  () => void playOrderChime().catch(() => undefined),
);

/** Tells staff of orders that have come from outside since the last look. */
export async function announceIncomingOrders(outletId: string): Promise<void> {
  await closeStaleOrderNotices().catch(() => undefined);
  const { listIncomingOrders, readAnnouncementRules } = await import('@/services/kitchen/incoming-orders');
  const isOwner = useAuthStore.getState().currentUser?.role === 'owner';
  const rules = await readAnnouncementRules(outletId, isOwner);
  const orders = rules.orders || rules.sales ? await listIncomingOrders(outletId, rules) : [];
  const before = lastLook?.outletId === outletId ? lastLook : null;
  lastLook = { outletId, isOwner };
  const fresh = orders.filter(
    (order) =>
      before !== null &&
      (order.status !== 'paid' || before.isOwner) &&
      !order.isBilledByServer &&
      !announced.has(newsOf(order)),
  );
  // Also the bills that are no news: the drink that staff add to one is none either.
  for (const order of orders) {
    known.add(order.id);
    announced.add(newsOf(order));
  }
  if (fresh.length === 0) return;
  const { kabarUmum } = useKitchenPrintStore.getState();
  for (const order of fresh) {
    const summary = incomingOrderSummary(order);
    const key = OUTSIDE_KEY + order.id;
    if (order.status === 'paid') kabarUmum(key, NEW_SALE, `${summary} · ${formatRupiah(order.total)}`, true);
    else kabarUmum(key, NEW_ORDER, summary, true);
  }
  startOrderChime();
  notifyIncomingChange();
}

/** Rings until somebody has closed the notices, or for three minutes. */
export function startOrderChime(): void {
  orderChime.mulai();
}

/** What arrived while the app was open stays until somebody has seen it. */
export function announcePushMessage({
  title,
  body,
  orderId,
}: {
  title?: string;
  body?: string;
  orderId?: string;
}): void {
  const key = orderId ? OUTSIDE_KEY + orderId : NEWS_KEY + Date.now();
  useKitchenPrintStore.getState().kabarUmum(key, title || NEW_ORDER, body ?? '', true);
  startOrderChime();
}

/** Closes the notices of orders that somebody has dealt with, here or elsewhere. */
export async function closeStaleOrderNotices(): Promise<void> {
  const { gagal, tutup } = useKitchenPrintStore.getState();
  const notices = gagal.flatMap(({ orderId: key, judul }) =>
    key.startsWith(OUTSIDE_KEY) && !key.startsWith(NEWS_KEY)
      ? [{ key, id: key.slice(OUTSIDE_KEY.length), judul }]
      : [],
  );
  if (notices.length === 0) return;
  const { readOrderStatuses } = await import('@/services/kitchen/incoming-orders');
  const statuses = await readOrderStatuses(notices.map(({ id }) => id));
  for (const id of statuses.keys()) known.add(id);
  for (const { key, id, judul } of notices) {
    const status = statuses.get(id);
    const isAnnounced = judul?.startsWith(NEW_SALE)
      ? status === 'paid'
      : status === 'open' || status === 'ready';
    // A message may be quicker than the order that it tells of.
    const isStale = statuses.has(id) ? !isAnnounced : known.has(id);
    if (isStale) tutup(key, true);
  }
}

function newsOf({ id, status }: IncomingOrder): string {
  return `${status === 'paid' ? 'lunas' : 'baru'}:${id}`;
}

function incomingOrderSummary(order: IncomingOrder): string {
  const { tagihan_kode: code, local_order_number: number, meja, customer_name: buyer } = order;
  const parts = [code && `T-${code}`, number && `#${number}`, meja && `Meja ${meja}`, buyer];
  return parts.filter(Boolean).join(' · ') || 'Pesanan baru';
}
