import { createChimeRepeater } from '@/lib/chime-repeater';
import { notifyIncomingChange } from '@/lib/incoming-change';
import { messageOf } from '@/lib/message-of';
import { createSequences } from '@/lib/one-at-a-time';
import { formatRupiah } from '@/lib/money/money';
import { perluKasir, type PembayaranTamu } from '@/lib/order/guest-payment';
import { NobodyAgreed, type WithApproval } from '@/lib/people/approval';
import { holdsPermission } from '@/lib/people/hak-akses';
import { serverNowIso } from '@/lib/server-clock';
import { denganBatasWaktu, GalatBatasWaktu } from '@/lib/web/ambil-berbatas';
import { isOnline } from '@/platform/lifecycle';
import { isServerSilent, LIMIT_MS, noteSilence } from '@/services/central/hear-news';
import { syncTersambung } from '@/services/central/server-connection';
import { playOrderChime } from '@/services/settings/push-notification.service';
import { useActiveShiftStore } from './active-shift.store';
import { useAppStore } from './app.store';
import { currentUserId, useAuthStore } from './auth.store';
import { whileStoringCart } from './cart-storing';
import { useCartStore } from './cart.store';
import { useBayarTamuStore } from './guest-payments.store';

const POLL_GAP_MS = 4000;
const RETRY_GAP_MS = 30_000;

const loadDecisions = () => import('@/services/payment/guest-payment-decisions');
const loadJudging = () => import('@/services/payment/assess-guest-payment');
const loadMoney = () => import('@/services/payment/guest-money');
const loadReturned = () => import('@/services/payment/returned-guest-money');

const inSequence = createSequences();
let isPolling = false;
let lastPollAt = 0;
/** By payment, when the list was last without it. Until the first list has come, nothing is news. */
let seen: Map<string, string | undefined> | null = null;
/** By the server's clock. */
let lastListAt: string | undefined;
/** Decided here since the server was last asked for its list, which may still name them. */
const decided = new Set<string>();
const lastAttempts = new Map<string, number>();

const guestPaymentChime = createChimeRepeater(
  () => needCashier(useBayarTamuStore.getState().daftar),
  () => void playOrderChime().catch(() => undefined),
);

/** Looks for payments that guests have made from their phones, and settles what needs nobody. Never fails. */
export async function periksaBayarTamu(): Promise<void> {
  if (isPolling || isWithin(POLL_GAP_MS, lastPollAt) || !isTill()) return;
  isPolling = true;
  // Where the server wasn't reached, what was known stays.
  await readList()
    .then(judgeAll)
    .catch(() => undefined);
  isPolling = false;
}

/**
 * Hears what guests have paid until this moment, before they are asked for money. Nobody waits longer for it than for the
 * other tablets' news, or at all without a server. Never fails.
 */
export async function hearGuestPayments(): Promise<void> {
  if (!isTill() || !isOnline() || isServerSilent() || !(await syncTersambung())) return;
  const news = readList();
  // What settles by itself, and the sound, wait for nobody.
  void news.then(judgeAll).catch(() => undefined);
  await denganBatasWaktu(news, LIMIT_MS, 'pembayaran tamu').catch((failure: unknown) => {
    if (failure instanceof GalatBatasWaktu) noteSilence();
  });
}

/** Settles the guest's bill with the payment. Tells whether it is paid now; if not, the payment says why. */
export function terimaBayarTamu(payment: PembayaranTamu, withApproval?: WithApproval): Promise<boolean> {
  return settle(payment, { takesOver: true, withApproval });
}

/** The same at the bill's own checkout, which ends with it. */
export async function settleBillInCart(payment: PembayaranTamu, withApproval: WithApproval): Promise<void> {
  const settling = { takesOver: true, withApproval, orderInCart: () => null };
  await whileStoringCart(
    () => settle(payment, settling),
    (isPaid) => isPaid && useCartStore.getState().clearCart(),
  );
}

/** What settles by itself asks nobody. */
const unasked: WithApproval = (operation) => operation(null);

function settle(
  payment: PembayaranTamu,
  {
    withApproval = unasked,
    ...settler
  }: { takesOver: boolean; withApproval?: WithApproval; orderInCart?: () => string | null },
): Promise<boolean> {
  const { id, jenis, tagihan_kode: code, nominal } = payment;
  return whileBusy(payment, async (userId) => {
    const { settleBillFromGuestPayment } = await import('@/services/payment/settle-guest-payment');
    const shiftId = useActiveShiftStore.getState().activeShift?.id ?? null;
    const settled = await withApproval((approvedBy) =>
      settleBillFromGuestPayment(payment, { userId, shiftId, orderInCart, approvedBy, ...settler }),
    );
    if (!settled.ok) {
      const { alasan, tagihan } = settled;
      useBayarTamuStore.getState().ubah(id, { tagihan });
      if (tagihan === undefined || tagihan === nominal) throw new Error(alasan);
      const [bill, money] = [tagihan, nominal].map(formatRupiah);
      throw new Error(`Tagihan di tablet ${bill}, uang tamu ${money}. Bill belum dilunasi.`);
    }
    const { reportGuestPaymentAccepted } = await loadDecisions();
    // The bill is paid, whether the server hears of it now or with the next look at its list.
    await reportGuestPaymentAccepted(id, settled.orderId, userId).catch(() => undefined);
    notifyIncomingChange();
    return `Bill ${code} lunas QRIS ${formatRupiah(nominal)}${jenis === 'otomatis' ? ' (QRIS otomatis)' : ''}.`;
  });
}

export function tolakBayarTamu(payment: PembayaranTamu, alasan: string): Promise<boolean> {
  return close(payment, { hasil: 'ditolak', alasan }, 'ditolak');
}

/** Its card says what of it goes back to the guest. */
export function selesaiManualBayarTamu(payment: PembayaranTamu, alasan: string): Promise<boolean> {
  const closing = { hasil: 'manual', alasan } as const;
  return close(payment, closing, 'dicatat selesai', () => noteSurplus(payment.id, [payment]));
}

/** The order was paid with this money already, at the checkout. */
export function tandaiDiterima(payment: PembayaranTamu, orderId: string): Promise<boolean> {
  return whileBusy(payment, async (userId) => {
    const { reportGuestPaymentAccepted } = await loadDecisions();
    await reportGuestPaymentAccepted(payment.id, orderId, userId);
    return `Pembayaran ${payment.tagihan_kode} dicatat diterima.`;
  });
}

/**
 * A payment needs no further look once the checkout has taken exactly its money by QRIS. One through a provider only
 * where the cashier has counted it: its guest may have paid twice.
 */
export async function laporLunasDariLayarBayar(
  orderId: string,
  counted: readonly string[] = [],
): Promise<void> {
  const { daftar } = useBayarTamuStore.getState();
  if (daftar.length === 0) return;
  try {
    const { findReceivedPayments } = await loadMoney();
    const countable = daftar.filter(({ id, jenis }) => jenis === 'statis' || counted.includes(id));
    const received = await findReceivedPayments(orderId, countable);
    for (const payment of received) await tandaiDiterima(payment, orderId);
    // Whoever has counted the others was told what of them goes back.
    const others = daftar.filter((payment) => counted.includes(payment.id) && !received.includes(payment));
    if (others.length > 0) await noteSurplus(orderId, others);
  } catch {
    // The cards stay.
  }
}

async function noteSurplus(id: string, payments: readonly PembayaranTamu[]): Promise<void> {
  const [{ readGuestSurplus }, { noteReturned }] = await Promise.all([loadMoney(), loadReturned()]);
  const surplus = await readGuestSurplus(id, useBayarTamuStore.getState().daftar);
  if (surplus > 0) await noteReturned(payments, surplus);
}

function isTill(): boolean {
  const { device_kind: kind } = useAppStore.getState().settings;
  return !kind || kind === 'kasir';
}

/** The server's list takes the place of the one that was known. Gives both, and what is new. */
const readList = () =>
  inSequence(['daftar'], async () => {
    lastPollAt = Date.now();
    const { listGuestPayments, resendPendingGuestReports } = await loadDecisions();
    const userId = currentUserId();
    const unheard = userId ? await resendPendingGuestReports(userId).catch(() => []) : [];
    decided.clear();
    const askedAt = serverNowIso();
    const listed = await listGuestPayments();
    const known = seen;
    const unheardUntil = new Map(listed.map(({ id }) => [id, known?.has(id) ? known.get(id) : lastListAt]));
    seen = new Map([...(known ?? []), ...unheardUntil]);
    lastListAt = askedAt;
    const list = listed
      .filter(({ id }) => !decided.has(id) && !unheard.includes(id))
      .map((payment) => ({ ...payment, unheardUntil: unheardUntil.get(payment.id) }));
    useBayarTamuStore.getState().setDaftar(list);
    const news = list.filter(({ id }) => !known?.has(id));
    if (known && news.length > 0) notifyIncomingChange();
    return { list, news };
  });

async function judgeAll({ list, news }: Awaited<ReturnType<typeof readList>>): Promise<void> {
  for (const payment of list) await judge(payment).catch(() => undefined);
  if (needCashier(news)) guestPaymentChime.mulai();
}

/** Says what stands in the payment's way; where nothing does, an automatic one settles its bill. */
async function judge(payment: PembayaranTamu): Promise<void> {
  const { id, jenis } = payment;
  const { assessGuestPayment } = await loadJudging();
  const judged = await assessGuestPayment(payment, orderInCart());
  const { keadaan, ubah } = useBayarTamuStore.getState();
  const { sibuk, tagihan } = keadaan[id] ?? {};
  if (sibuk) return;
  const { currentUser, permissions } = useAuthStore.getState();
  const maySettle = holdsPermission(currentUser, permissions, 'can_settle_payment');
  if (judged.jenis === 'selesai' && judged.sudahDipakai && maySettle) {
    // The server never heard of it: a restored backup has forgotten to say so.
    await tandaiDiterima(payment, judged.lunasQris!);
    return;
  }
  if (judged.jenis !== 'siap') {
    const selesai = judged.jenis === 'selesai' ? { lunasQris: judged.lunasQris, bon: judged.bon } : undefined;
    return ubah(id, { alasan: judged.alasan, selesai });
  }
  // Somebody has to see first why the guest has paid another sum.
  if (tagihan !== undefined) return;
  if (jenis === 'statis') return ubah(id, { alasan: undefined, selesai: undefined });
  // Until then, what has failed stays on the screen.
  if (isWithin(RETRY_GAP_MS, lastAttempts.get(id) ?? 0)) return;
  if (!maySettle) {
    return ubah(id, {
      alasan: 'Menunggu kasir yang berhak menerima pembayaran masuk di tablet ini.',
      selesai: undefined,
    });
  }
  lastAttempts.set(id, Date.now());
  ubah(id, { selesai: undefined });
  await settle(payment, { takesOver: false });
}

function close(
  payment: PembayaranTamu,
  decision: { hasil: 'ditolak' | 'manual'; alasan: string },
  told: string,
  follow?: () => Promise<void>,
): Promise<boolean> {
  return whileBusy(payment, async (userId) => {
    const { closeGuestPayment } = await loadDecisions();
    await closeGuestPayment(payment.id, decision, userId);
    // The server has closed it by now, whatever else goes wrong.
    await follow?.().catch(() => undefined);
    return `Pembayaran ${payment.tagihan_kode} ${told}.`;
  });
}

/** One thing at a time with a payment. It gives the news with which the payment leaves the list. */
async function whileBusy({ id }: PembayaranTamu, act: (userId: string) => Promise<string>): Promise<boolean> {
  const { keadaan, ubah } = useBayarTamuStore.getState();
  if (keadaan[id]?.sibuk) return false;
  ubah(id, { sibuk: true });
  try {
    const news = await act(currentUserId());
    decided.add(id);
    const { daftar, setDaftar, setKabar } = useBayarTamuStore.getState();
    setDaftar(daftar.filter((payment) => payment.id !== id));
    setKabar(news);
    return true;
  } catch (error) {
    // Who closes the PIN pad knows why it isn't settled.
    const why = error instanceof NobodyAgreed ? {} : { alasan: messageOf(error) };
    useBayarTamuStore.getState().ubah(id, { sibuk: false, ...why });
    return false;
  }
}

function needCashier(payments: readonly PembayaranTamu[]): boolean {
  const { keadaan } = useBayarTamuStore.getState();
  return payments.some((payment) => perluKasir(payment, keadaan[payment.id]));
}

/** Also after the tablet's clock was put back. */
const isWithin = (ms: number, since: number) => Math.abs(Date.now() - since) < ms;
const orderInCart = () => useCartStore.getState().currentOrderId;
