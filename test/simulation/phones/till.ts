import type { Counter } from '#test/sale';
import type { App } from '#test/simulation/program';
import type { Tablet } from '#test/simulation/tablet';
import type { Room } from './room';

/** A tablet, and somebody who does what its screens say. */
export class Till {
  isOffline = false;
  /** By order: all money for it, what guests gave at the till and what they got back, and what was counted of phones. */
  readonly booked = new Map<
    string,
    { due: number; taken: number; back: number; guestPayments: readonly string[] }
  >();

  constructor(
    readonly name: string,
    readonly tablet: Tablet,
    readonly counter: Counter,
    readonly room: Room,
  ) {}

  get app(): App {
    return this.tablet.app;
  }

  async act(work: (till: Till) => Promise<string>): Promise<void> {
    const told = await work(this).catch((error: unknown) => `is refused: ${String(error)}`);
    this.app.useCartStore.getState().clearCart();
    if (told) this.room.tell(`${this.name}${this.isOffline ? ' alone' : ''} ${told}`);
  }

  async openBills(): Promise<string[]> {
    const sql = "SELECT id FROM orders WHERE status IN ('open', 'ready') ORDER BY id";
    return (await this.app.query<{ id: string }>(sql)).map(({ id }) => id);
  }

  /** All orders of the bill are one then, which no other tablet changes. */
  async hold(orderId: string): Promise<string> {
    const billId = await this.app.satukanTagihan(orderId, this.counter.owner);
    await this.app.holdOrder(billId);
    return billId;
  }
}
