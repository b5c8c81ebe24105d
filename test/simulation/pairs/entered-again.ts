import { textOf } from '@/lib/parse-object';
import { openCheckout } from '#test/simulation/checkout';
import { order, surely } from './acts';
import type { Hand } from './hand';
import { LEFT_BEHIND } from './judge';
import { dishesIn } from './told';

const TAKEN_IN = /digabung ke nota (\S+)-(\d+)/;
const OPEN_SQL = "SELECT id FROM orders WHERE status = 'open' AND local_order_number LIKE ?";

/**
 * People do as they were told: what was ordered for a bill that was just over is entered again on the one that has taken
 * it in, or else on a new one. Gives whether there was anything.
 */
export async function enterAgain(hands: readonly Hand[], tell: (what: string) => unknown): Promise<boolean> {
  let hasEntered = false;
  for (const hand of hands) {
    const { tablet, book, counter } = hand;
    const { app } = tablet;
    for (const notice of await app.listKeptNotices()) {
      if (notice.judul !== LEFT_BEHIND || !/ bill-nya (digabung|dibatalkan) /.test(notice.pesan)) continue;
      const [, device, place] = TAKEN_IN.exec(notice.pesan) ?? [];
      const receiver = tablet.database.selectValue(OPEN_SQL, [`${device}-%-${place}`]);
      for (const [dish, quantity] of dishesIn(notice.pesan, book)) {
        tell(`K${hands.indexOf(hand) + 1} enters ${quantity} ${book.dishes.get(dish)!.name} again`);
        await surely(async () => {
          if (receiver) await openCheckout(app, textOf(receiver));
          else {
            app.useCartStore.getState().clearCart();
            app.useCartStore.setState({
              customerName: 'Budi',
              priceLevelId: counter.levelId,
              orderType: 'takeaway',
            });
          }
          await order(hand, dish, quantity);
        });
        // The kitchen was to forget the first ones.
        book.add('calledOff', dish, quantity);
        hasEntered = true;
      }
      await app.forgetNotice(notice);
    }
  }
  return hasEntered;
}
