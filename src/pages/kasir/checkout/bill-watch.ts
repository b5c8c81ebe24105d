import { familyOf } from '@/lib/derived-id';
import { messageOf } from '@/lib/message-of';
import { billCheckSignature, type BillCheckResult, type BillNews } from '@/lib/order/server-bill';
import { askBeforePayment } from '@/services/bills/ask-before-payment';
import { changedSinceOpened } from '@/services/bills/bill-news';
import { checkBillWithServer, logBillPaidRegardless } from '@/services/bills/central-check';
import { isServerSilent, noteSilence } from '@/services/central/hear-news';
import { currentUserId } from '@/stores/auth.store';
import { useCartStore, type Cart } from '@/stores/cart.store';

/** What speaks against taking money for the bill. */
export type BillDoubt =
  | { is: 'news'; news: BillNews; isOver: boolean }
  /** Why this tablet can't change the bill now. */
  | { is: 'refusal'; why: string };

export type BillWatch = ReturnType<typeof createBillWatch>;

/** What others do to the bill on the screen, and what the cashier has answered to it, for as long as the checkout is open. */
export function createBillWatch() {
  /** Still on its way: it holds for a payment too. Whatever has arrived may be outdated by another tablet's payment. */
  let awaited: { bill: object; answer: Promise<BillCheckResult> } | null = null;
  /** By their signatures; what has none needs no answer. */
  const answered = new Set<string | null>([null]);
  /** Lines from elsewhere that aren't paid here. */
  const leftOut = new Set<string>();

  /** Whether the cashier must hear it. What isn't paid here concerns nobody at this checkout. */
  const isNews = (result: BillCheckResult): result is BillNews => {
    if (answered.has(billCheckSignature(result))) return false;
    if (result.jenis !== 'berubah' || result.batal.length > 0) return true;
    const loaded = new Set(useCartStore.getState().savedBill?.items.map(({ line_id }) => line_id));
    return result.baru.some(({ id }) => !leftOut.has(id) || loaded.has(id));
  };

  const check = async (): Promise<BillCheckResult> => {
    const cart = useCartStore.getState();
    const { savedBill: bill } = cart;
    if (!bill) return { jenis: 'lewati', sebab: 'tidak_berlaku' };
    if (awaited?.bill === bill) return awaited.answer;
    const asked = { bill, answer: checkInTime(bill.orderId, cart) };
    awaited = asked;
    const answer = await asked.answer;
    if (awaited === asked) awaited = null;
    return answer;
  };
  /** The cart once a sync has changed what its bill costs, or why that can't be told; null when it hasn't. */
  const readChanges = async (hasPaid = false): Promise<Cart | string | null> => {
    const cart = useCartStore.getState();
    // Loaded with the bill since, they are paid like all others.
    for (const { line_id } of cart.savedBill?.items ?? []) leftOut.delete(line_id);
    return changedSinceOpened(cart, leftOut, hasPaid).catch(messageOf);
  };
  return {
    /** Asks the others and the server, and takes the bill over where another tablet has it. Null when nothing speaks against it. */
    hear: async (orderId: string): Promise<BillDoubt | null> => {
      const { refusal, result, closed } = await askBeforePayment(orderId, check);
      if (closed) return { is: 'news', news: closed, isOver: true };
      if (refusal) return { is: 'refusal', why: refusal };
      return isNews(result) ? { is: 'news', news: result, isOver: false } : null;
    },
    /** Money is taken all the same, and nobody asks again. */
    accept: (news: BillNews, reason: string | null): void => {
      answered.add(billCheckSignature(news));
      if (news.jenis === 'berubah') {
        // More of a dish that the cashier knows can't be left out.
        const known = new Set(useCartStore.getState().savedBill?.items.map(({ line_id }) => line_id));
        for (const { id } of news.baru) if (!known.has(id)) leftOut.add(id);
      }
      const userId = currentUserId();
      if (userId) logBillPaidRegardless(news, userId, reason);
    },
    readChanges: () => readChanges(),
    /** The same for guests who have paid: what was ordered since then stays due. */
    readChangesOfPaid: async (): Promise<Cart | string | null> => {
      const changed = await readChanges(true);
      if (!changed || typeof changed === 'string') return changed;
      const { items, savedBill } = useCartStore.getState();
      const seen = new Set([...items, ...(savedBill?.items ?? [])].map(({ line_id }) => familyOf(line_id)));
      // What is left of a dish that was divided stands in a row of its own.
      const later = changed.items.filter(({ line_id }) => !seen.has(familyOf(line_id)));
      for (const { line_id } of later) leftOut.add(line_id);
      return later.length > 0 ? readChanges(true) : changed;
    },
  };
}

/** Where the server is silent, one guest waits for it, and not each of them. */
async function checkInTime(
  ...[orderId, cart]: Parameters<typeof checkBillWithServer>
): Promise<BillCheckResult> {
  if (isServerSilent()) return { jenis: 'lewati', sebab: 'lambat' };
  const result = await checkBillWithServer(orderId, cart);
  if (result.jenis === 'lewati' && result.sebab === 'lambat') noteSilence();
  return result;
}
