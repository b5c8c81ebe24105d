import type { CartContent } from '@/services/order/bill/cart-content';
import { discountOf } from '#test/simulation/dishes';
import type { VirtualTime } from '#test/simulation/virtual-time';
import { openInCart, save, surely } from './acts';
import type { Hand } from './hand';

type Entries = Partial<
  Pick<CartContent, 'deliveryFee' | 'orderDiscount' | 'notes' | 'customerName' | 'orderType' | 'tableId'>
>;

/** What somebody puts on Budi's bill, and somebody else takes off again; and by what it is known there. */
const GIFTS: Readonly<Record<string, { entries: Entries; sign: string }>> = {
  'a delivery fee': { entries: { deliveryFee: 10_000 }, sign: 'delivery_fee = 10000' },
  'a discount': {
    entries: { orderDiscount: discountOf(1500) },
    sign: 'EXISTS (SELECT 1 FROM order_discounts WHERE order_id = orders.id AND amount = 1500)',
  },
  'a note': { entries: { notes: 'Tanpa sambal' }, sign: "notes LIKE '%Tanpa sambal%'" },
  'another name': { entries: { customerName: 'Pak Budi' }, sign: "customer_name = 'Pak Budi'" },
  'another kind of order': {
    entries: { orderType: 'delivery', tableId: null },
    sign: "order_type = 'delivery'",
  },
};
const NAMES = Object.keys(GIFTS);

/** Longer than until the next run of every tablet, whatever its network loses. */
const HEARD_WITHIN_MS = 10 * 60_000;
const TRIED_AFTER_MS = 5000;
const LATEST_MS = 2 * 60_000;

/**
 * One tablet gives something, and another one takes it back, a few seconds to two minutes after it has heard of it.
 * Once all have heard of that, people go on. Gives how to find out where it stands again.
 */
export async function giveAndTakeBack(
  hands: readonly Hand[],
  time: VirtualTime,
  told: (what: string) => unknown,
): Promise<() => string[]> {
  const { random } = hands[0]!;
  const giver = random(hands.length);
  const taker = (giver + 1 + random(hands.length - 1)) % hands.length;
  const what = NAMES[random(NAMES.length)]!;
  const { entries, sign } = GIFTS[what]!;
  const isGiven = ({ tablet }: Hand) =>
    tablet.database.selectValue(`SELECT 1 FROM orders WHERE status <> 'cancelled' AND ${sign}`) === 1;
  const until = async (isHeard: () => boolean) => {
    for (const deadline = time.now + HEARD_WITHIN_MS; !isHeard() && time.now < deadline;) {
      await time.wait(1000);
    }
  };
  const before = await enter(hands[giver]!, entries, time);
  told(`K${giver + 1} gives ${what}`);
  // What players order is brought to where they play, whatever somebody enters.
  if (!isGiven(hands[giver]!)) return () => [];
  await until(() => hands.every(isGiven));
  await time.wait(3000 + random(LATEST_MS));
  await enter(hands[taker]!, before, time);
  told(`K${taker + 1} takes it back`);
  await until(() => !hands.some(isGiven));
  return () =>
    hands.flatMap((hand, index) => (isGiven(hand) ? [`K${index + 1}: ${what} is still there`] : []));
}

/** Changes the bill as its screen does, once the network lets it. Gives what stood there before. */
function enter(hand: Hand, entries: Entries, time: VirtualTime): Promise<Entries> {
  const work = async () => {
    await openInCart(hand);
    const { useCartStore } = hand.tablet.app;
    const before = pick(useCartStore.getState(), Object.keys(entries) as (keyof Entries)[]);
    useCartStore.setState(entries);
    await save(hand);
    // Whoever has it brought sits nowhere.
    if ('tableId' in entries) hand.book.moves += 1;
    return before;
  };
  return surely(work, () => time.wait(TRIED_AFTER_MS));
}

function pick(cart: CartContent, keys: readonly (keyof Entries)[]): Entries {
  return Object.fromEntries(keys.map((key) => [key, cart[key]]));
}
