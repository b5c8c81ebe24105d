import { textOf } from '@/lib/parse-object';
import type { ServerGuestPayment } from '#test/central-server/guest-payments';
import { askByPhone, payByPhone } from '#test/central-server/guest-phones';
import { isSettledHere } from '#test/central-server/sync/new-bill';
import type { Hand } from '#test/simulation/pairs/hand';
import type { VirtualTime } from '#test/simulation/virtual-time';

const PAYING_MS = 20_000;

/** The phone of a guest, who may pay with it what somebody is about to charge at the counter. */
export class Phone {
  #paidAt = Infinity;
  #payment: ServerGuestPayment | null = null;
  /** What it was for. */
  #lines: { menu_item_id: string; quantity: number; reduction: number }[] = [];
  #amount = 0;

  constructor(
    readonly hand: Hand,
    readonly time: VirtualTime,
  ) {}

  /** The bill's code, which stands on the table or on paper, opens it there. */
  connect(): void {
    const { business, bills } = this.hand;
    const { records } = business.sync;
    if (records.find('orders', bills.budi)!.data.tagihan_tamu_id) return;
    records.change('orders', bills.budi, { tagihan_tamu_id: 'tamu-budi', tagihan_kode: '1' });
  }

  async pay(): Promise<void> {
    const { business, bills, random } = this.hand;
    const { records } = business.sync;
    const asked = askByPhone(business, records.find('orders', bills.budi)!.data.tagihan_tamu_id);
    if (asked.nominal === 0) throw new Error('Nothing to pay.');
    const lines = asked.nota.flatMap((id) => records.under('order_items', id)).map(({ data }) => data);
    await this.time.wait(random(PAYING_MS));
    if (asked.nota.some((id) => isSettledHere(business, id))) throw new Error('It is paid.');
    this.#payment = payByPhone(business, asked, { jenis: random(2) ? 'otomatis' : 'statis', nama: 'Budi' });
    this.#paidAt = this.time.now;
    this.#amount = asked.nominal;
    this.#lines = lines
      .filter(({ cancelled }) => !cancelled)
      .map(({ menu_item_id, quantity }) => ({
        menu_item_id: textOf(menu_item_id),
        quantity: Number(quantity),
        reduction: 0,
      }));
  }

  hasPaidBefore(moment: number): boolean {
    return this.#paidAt < moment;
  }

  /** Where the payment's card is left to this tablet, somebody taps it here. */
  async tapCard(): Promise<void> {
    const { app } = this.hand.tablet;
    for (const payment of app.useBayarTamuStore.getState().daftar) await app.terimaBayarTamu(payment);
  }

  /** It has paid a bill for which no till has taken money. Else its card says what becomes of it. */
  settle(taken: ReadonlySet<string>): void {
    const { hasil, order_id } = this.#payment ?? {};
    if (hasil === 'diterima' && !taken.has(textOf(order_id))) this.hand.book.take(this.#amount, this.#lines);
  }
}
