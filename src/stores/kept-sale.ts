import { create } from 'zustand';
import { formatQtyTimesSign } from '@/lib/money/quantity';
import { parseObject } from '@/lib/parse-object';
import { formatDateTime, nowIso, todayWib } from '@/lib/time';
import { onShownOrHidden } from '@/platform/lifecycle';
import { getOpenShiftOfUser } from '@/services/cash/shift.service';
import { isStillToStore } from '@/services/order/ground/order-row';
import { useActiveShiftStore } from './active-shift.store';
import { useAppStore } from './app.store';
import { useAuthStore } from './auth.store';
import { useCartStore, type Cart } from './cart.store';
import { forgetPhotos, photosApart, withPhotos } from './kept-photos';
import { forgetSteps, goOnWith, stepsOf, unstoredMoney } from './payment-steps';

const STORAGE_KEY = 'sorvena-keranjang';

interface KeptSale {
  userId: string;
  outletId: string;
  /** The shift in which it was begun; the day where nobody opens one. */
  period: string;
  /** The screen: an installed app begins at its first one. */
  path: string;
  cart: Omit<Cart, 'declinedFreePromos'> & { declinedFreePromos: string[] };
  steps: Record<string, unknown>;
  /** What others have to know of it; null where no guest has paid. */
  inHand: LostMoney | null;
}

/** What a version of the app before this one doesn't keep yet, and what it means by that. */
const SINCE = { strangersTo: [], pricesOf: null } satisfies Partial<Cart>;

/** What guests have paid for a sale with which nobody can go on, and what they may have paid. */
export interface LostMoney {
  taken: number;
  maybePaid: number;
  /** Whoever took it, and when. */
  by: string;
  /** The guest and the dishes. */
  sale: string;
  /** What has refused it, and what to do now. */
  why?: string;
}

/** Until somebody has read of it. */
export const useLostMoney = create<{ unread: readonly LostMoney[] }>()(() => ({ unread: [] }));

/** By sale, while it is being stored though its cashier has gone on. */
const underWay = new Map<string, LostMoney>();

/**
 * On a cheap tablet the system throws the page away while another app is in front, such as the bank's. So the sale in
 * hand is written down as the page is left, and forgotten when it is back. Returns the way to stop.
 */
export function keepSale(): () => void {
  keep();
  const stops = [
    onShownOrHidden(keep),
    useLostMoney.subscribe(keep),
    useCartStore.subscribe(({ saleId }, before) => {
      if (saleId !== before.saleId) forgetPhotos();
      // What is stored behind another app is no longer in hand.
      if (document.hidden) keep();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/**
 * After a start, whoever had a sale in hand goes on with it behind their PIN. Tells on which screen they were, null where
 * there is nothing to go on with.
 */
export async function takeBackSale(): Promise<string | null> {
  const { sale, lost } = await readKept();
  useLostMoney.setState({ unread: lost });
  if (!sale) return null;
  const { steps, inHand, path } = sale;
  const cart = { ...SINCE, ...sale.cart };
  const isToStore = await isStillToStore(cart.saleId, cart.currentOrderId);
  if (isToStore && (await mayGoOn({ ...sale, cart }))) {
    goOnWith(steps);
    useCartStore.setState({ ...cart, declinedFreePromos: new Set(cart.declinedFreePromos) });
    useCartStore.getState().reprice();
    return path;
  }
  // A new sale that needn't be stored any more has been.
  const isLost = isToStore || cart.currentOrderId !== null;
  if (isLost && inHand) useLostMoney.setState({ unread: [...lost, inHand] });
  return null;
}

async function readKept(): Promise<{ sale: KeptSale | null; lost: readonly LostMoney[] }> {
  const text = localStorage.getItem(STORAGE_KEY);
  const kept = await withPhotos(parseObject(text) ? text! : '{}');
  return { sale: null, lost: [], ...(kept as object) };
}

/** Only the same person in the same shift, who hasn't begun another sale meanwhile. */
async function mayGoOn({ userId, outletId, period, cart }: KeptSale): Promise<boolean> {
  if (userId !== useAuthStore.getState().currentUser?.id) return false;
  if (outletId !== useAppStore.getState().outlet?.id) return false;
  if (period !== periodOf(await getOpenShiftOfUser(userId, outletId))) return false;
  const now = useCartStore.getState();
  // Another version of the app may have kept it in another form.
  const isKnown = Object.entries(now).every(([name, value]) => typeof value === 'function' || name in cart);
  return isKnown && now.items.length === 0;
}

function keep(): void {
  const sale = document.hidden ? saleInHand() : null;
  const lost = [...useLostMoney.getState().unread, ...underWay.values()];
  try {
    if (!sale && lost.length === 0) localStorage.removeItem(STORAGE_KEY);
    else localStorage.setItem(STORAGE_KEY, JSON.stringify({ sale, lost }, photosApart));
  } catch (error) {
    console.warn('[keranjang] tidak tersimpan', error);
  }
}

function saleInHand(): KeptSale | null {
  const user = useAuthStore.getState().currentUser;
  const { outlet } = useAppStore.getState();
  const cart = useCartStore.getState();
  if (!user || !outlet || (cart.items.length === 0 && !cart.isResumed)) return null;
  return {
    userId: user.id,
    outletId: outlet.id,
    period: periodOf(useActiveShiftStore.getState().activeShift),
    path: location.hash.replace(/^#|\?.*/g, ''),
    cart: { ...cart, declinedFreePromos: [...cart.declinedFreePromos] },
    steps: stepsOf(cart.saleId),
    inHand: moneyOfSale(cart, user.name),
  };
}

function moneyOfSale({ saleId, items, customerName }: Cart, cashier: string): LostMoney | null {
  const money = unstoredMoney(saleId);
  if (money.taken + money.maybePaid === 0) return null;
  const dishes = items.map(({ quantity, satuan, name }) => `${formatQtyTimesSign(quantity, satuan)} ${name}`);
  const by = `${cashier}, ${formatDateTime(nowIso())}`;
  return { ...money, by, sale: [customerName, dishes.join(', ')].filter(Boolean).join(': ') };
}

/** Nobody can go on with the payment, of which others have to know; one that `isBeingStored` may still end well. */
export function leaveWordOfMoney(cart: Cart, cashier: string, isBeingStored: boolean): void {
  const lost = moneyOfSale(cart, cashier);
  forgetSteps(cart.saleId);
  if (!lost) return;
  underWay.set(cart.saleId, lost);
  if (isBeingStored) keep();
  else tellOfMoney(cart.saleId);
}

/** The sale isn't stored. Tells whether there is money of which people now read. */
export function tellOfMoney(saleId: string, why?: string): boolean {
  const lost = underWay.get(saleId);
  if (!lost) return false;
  underWay.delete(saleId);
  useLostMoney.setState(({ unread }) => ({ unread: [...unread, { ...lost, why }] }));
  return true;
}

/** The sale is stored after all. */
export function forgetMoney(saleId: string): void {
  forgetSteps(saleId);
  if (underWay.delete(saleId)) keep();
}

const periodOf = (shift: { id: string } | null) => shift?.id ?? todayWib();
