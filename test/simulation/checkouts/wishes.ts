import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import { dish } from '#test/simulation/pairs/acts';
import type { Answers } from './answers';

/** What guests only say once they come to pay. Gives the bill that is left for the others, where one of them pays first. */
export async function hearWishes(cashier: Answers, billId: string): Promise<string | null> {
  const { hand, story } = cashier;
  const { app } = hand.tablet;
  const { items, updateQty, addItem, kunciHarga } = app.useCartStore.getState();
  const line = items.find(
    ({ quantity, menu_item_id, satuan }) => quantity > 1 && !satuan && menu_item_id !== RENT_ITEM_ID,
  );
  if (!line || kunciHarga) return null;
  const { line_id: id, name, quantity } = line;
  switch (hand.random(6)) {
    case 0:
      updateQty(id, quantity - 1);
      cashier.takenOff = { id, dish: line.menu_item_id, quantity };
      story(`takes one ${name} off`);
      return null;
    case 1:
      addItem({ ...(await dish(hand, hand.extraDish)), quantity: 1 });
      story('adds a dish');
      return null;
    case 2:
      try {
        const { bayarId, sisaId } = await app.bayarSebagian(billId, [{ id, jumlah: 1 }], hand.counter.owner);
        if (sisaId) {
          hand.book.divisions += 1;
          // Whoever was found as a member pays for their own dishes.
          app.useCartStore.getState().clearLoyalty();
          cashier.isMemberHere = false;
        }
        app.useCartStore.getState().hydrateFromOrder(await app.resumeOrderToCart(bayarId));
        story(`lets a guest pay one ${name}: ${bayarId}`);
        return sisaId;
      } catch (error) {
        story(`can’t divide the bill: ${String(error)}`);
        return null;
      }
    default:
      return null;
  }
}
