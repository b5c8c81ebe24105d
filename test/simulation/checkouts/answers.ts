import type { CartLine } from '@/lib/order/cart-line';
import type { Approval } from '@/lib/people/approval';
import type { Till } from '@/pages/kasir/checkout/way-to-money';
import { openCheckout } from '#test/simulation/checkout';
import type { Hand } from '#test/simulation/pairs/hand';
import type { VirtualTime } from '#test/simulation/virtual-time';
import type { Visit } from './visits';
import { Wallet } from './wallet';

type Doubt = Parameters<Till['answerDoubt']>[0];

const SECOND = 1000;

/** What the checkout asks, answered as a cashier would who thinks about it for a while. */
export class Answers implements Till {
  readonly wallet = new Wallet();
  readonly faults: string[] = [];
  /** Nothing is left to do for the bill. */
  isOver = false;
  hasHeardOfPhone = false;
  /** By this cashier, before the payment. */
  takenOff: { id: string; dish: string; quantity: number } | null = null;
  /** The guest is a member, and pays for their own dishes. */
  isMemberHere = false;
  #isOutdated = false;
  /** Since some of the guests have paid: nobody has allowed a discount of that much. */
  #hasGrown = false;

  constructor(
    readonly hand: Hand,
    readonly time: VirtualTime,
    readonly story: (what: string) => void,
    readonly visit: Visit,
  ) {}

  think(least: number, most: number): Promise<void> {
    return this.time.wait(SECOND * (least + this.hand.random(most - least)));
  }

  /** Some refusals ask for that. */
  async openAnewIfTold(): Promise<void> {
    const { app } = this.hand.tablet;
    const { currentOrderId: orderId } = app.useCartStore.getState();
    if (!this.#isOutdated || !orderId) return;
    this.#isOutdated = false;
    this.takenOff = null;
    await this.open(orderId).catch((error: unknown) => {
      const isDue = "SELECT 1 FROM orders WHERE id = ? AND status IN ('open', 'ready')";
      if (this.hand.tablet.database.selectValue(isDue, [orderId])) throw error;
      this.story(`can’t open it: ${String(error)}`);
      this.isOver = true;
    });
  }

  async open(orderId: string): Promise<void> {
    await openCheckout(this.hand.tablet.app, orderId);
    await this.visit.arrive?.(this.hand);
    this.isMemberHere = this.visit.gifts !== undefined;
  }

  isThere = () => true;

  tell = (sentence: string) => {
    this.story(`reads: ${sentence}`);
    this.wallet.hear(sentence);
    this.#isOutdated ||= /lalu buka lagi notanya|lalu cek lagi supaya/.test(sentence);
  };

  showChanges = () => this.story('sees what has changed');

  async answerDoubt({ news, isOver }: Doubt): ReturnType<Till['answerDoubt']> {
    this.story(`hears that the bill is ${news.jenis}`);
    await this.think(1, 10);
    if (news.jenis === 'menunggu_hp') {
      this.hasHeardOfPhone = true;
      await this.think(5, 60);
      return 'again';
    }
    if (isOver || news.jenis !== 'berubah') {
      // Before the bill is closed, the sheet says which parts go back.
      this.wallet.given = 0;
      this.isOver = true;
      this.hand.tablet.app.useCartStore.getState().clearCart();
      return null;
    }
    if (news.batal.length === 0 && this.hand.random(2) === 0) return { reason: null };
    await this.#reload();
    return null;
  }

  async answerGuestMoney({ text, wayOn }: Parameters<Till['answerGuestMoney']>[0]) {
    this.story(`is asked: ${text}`);
    this.hasHeardOfPhone = true;
    await this.think(1, 10);
    return wayOn ? 'wayOn' : 'charge';
  }

  async sayWhyTakenOff(lines: Parameters<Till['sayWhyTakenOff']>[0]) {
    await this.think(1, 10);
    const others = lines.filter(({ id, quantity }) => id !== this.takenOff?.id || quantity !== 1);
    if (others.length === 0) return { alasan: 'Tamu berubah pikiran', approvedBy: this.#superior };
    this.faults.push(`asked why ${others.map(({ name }) => name).join()} was taken off, and nobody did`);
    return null;
  }

  /** What the scales say is stored. */
  noteWeights(lines: readonly CartLine[]): void {
    for (const { line_id: id, menu_item_id: dish, satuan, quantity, jumlah_tersimpan: before } of lines) {
      if (satuan && before) this.hand.book.weigh({ id, dish, quantity: before }, quantity);
    }
  }

  allowDebt = async () => ({ bonApprovedBy: this.#superior });

  withApproval: Till['withApproval'] = async (operation) => {
    const { PerluPersetujuan } = this.hand.tablet.app;
    for (let approvedBy: Approval | null = null; ;) {
      try {
        return await operation(approvedBy);
      } catch (failure) {
        if (approvedBy || !(failure instanceof PerluPersetujuan)) throw failure;
        this.story(`asks a superior: ${failure.message}`);
        if (this.wallet.given > 0 && !this.#hasGrown)
          this.faults.push(`the guest has paid before it is asked: ${failure.message}`);
        await this.think(1, 20);
        approvedBy = this.#superior;
      }
    }
  };

  get #superior(): Approval {
    return this.hand.tablet.app.approvalBy(this.hand.counter.owner);
  }

  /** "Muat ulang bill" */
  async #reload(): Promise<void> {
    this.#hasGrown ||= this.wallet.given > 0;
    const { tablet, counter } = this.hand;
    const { useCartStore, useAppStore, reloadBillFromCentral, differsFromSavedBill } = tablet.app;
    const cart = useCartStore.getState();
    const { hydrateFromOrder } = cart;
    const user = { id: counter.owner, role: 'owner' } as const;
    const saving = { cart, outlet: useAppStore.getState().outlet!, user, shiftId: counter.shiftId };
    const showSaved: typeof hydrateFromOrder = (bill) => {
      this.noteWeights(
        cart.items.filter(({ line_id }) => bill.items.some((line) => line.line_id === line_id)),
      );
      hydrateFromOrder(bill);
    };
    try {
      hydrateFromOrder(await reloadBillFromCentral(saving, differsFromSavedBill(cart), showSaved));
    } catch (error) {
      this.story(`can’t load the bill: ${String(error)}`);
      // Whoever goes back to the bill does so without what only the cart had.
      this.#isOutdated = true;
    }
  }
}
