import { openInCart, save, surely } from './acts';
import type { Hand } from './hand';

/** All of them cost whole rupiah, and add up exactly. What there is most of is what people refuse, divide and join. */
const LIGHTER = [0.25, 0.5, 0.75];
const HEAVIER = [1, 1.5, 2.5];

/** Somebody takes a bit off Budi's piece. Once all have heard of that, he wants more of it. */
export async function weighAnew(
  hands: readonly Hand[],
  hear: () => Promise<unknown>,
  told: (what: string) => unknown,
): Promise<void> {
  const { random } = hands[0]!;
  for (const weights of [LIGHTER, HEAVIER]) {
    const index = random(hands.length);
    const weight = weights[random(weights.length)]!;
    await surely(() => weigh(hands[index]!, weight), hear);
    told(`K${index + 1} weighs the piece anew: ${weight}`);
    await hear();
  }
}

async function weigh(hand: Hand, weight: number): Promise<void> {
  await openInCart(hand);
  const { items, updateQty } = hand.tablet.app.useCartStore.getState();
  const { line_id: id, menu_item_id: dish, quantity } = items.find(({ satuan }) => satuan)!;
  updateQty(id, weight);
  await save(hand);
  hand.book.weigh({ id, dish, quantity }, weight);
}
