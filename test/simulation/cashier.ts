import type { CartLine } from '@/lib/order/cart-line';
import type { Counter } from '#test/sale';
import type { Tablet, World } from './tablet';

/** Money that a cashier has taken, and been told is stored. */
export interface Payment {
  orderId: string;
  total: number;
  tablet: string;
}

const DONE_AT_MOST = 12;

/** Somebody at one tablet, who does what comes up. */
export class Cashier {
  readonly payments: Payment[] = [];
  counter!: Counter;
  #dishes: CartLine[] = [];

  constructor(
    readonly tablet: Tablet,
    readonly world: World,
    readonly device: { id: string; code: string },
  ) {}

  async begin(role: 'owner' | 'manager' | 'cashier'): Promise<void> {
    const { app } = this.tablet;
    this.counter = await app.openCounter(9_000_000, role);
    this.#dishes = await app.cartOf(1, 1, 1, 1, 1);
  }

  /** One thing that happens at the counter. */
  async act(): Promise<string> {
    const { random } = this.world;
    const kind = random(DONE_AT_MOST);
    if (kind < 3) return this.#sell();
    if (kind < 6) return this.#keep();
    const bill = await this.#anyBill();
    if (kind < 10 && bill) return this.#change(bill, kind > 7);
    if (kind === 10 && bill) return this.#callOff(bill);
    const sale = await this.#anySale();
    return sale ? this.#giveBack(sale) : this.#sell();
  }

  async #sell(): Promise<string> {
    const { app } = this.tablet;
    const sale = app.cashSale(this.counter, this.#cart());
    const { orderId } = await app.saveOrder(sale);
    this.#paid(orderId, sale.totals.total);
    return `sold ${orderId}`;
  }

  async #keep(): Promise<string> {
    const { app } = this.tablet;
    const { payment: _, ...bill } = app.cashSale(this.counter, this.#cart());
    return `kept ${(await app.saveOrderOpen({ ...bill, deliveryPartnerId: null })).orderId}`;
  }

  async #change(orderId: string, isPaying: boolean): Promise<string> {
    const { random } = this.world;
    const { app } = this.tablet;
    const {
      items: saved,
      orderDiscount,
      potonganDimuat,
      tarifTersimpan,
    } = await app.resumeOrderToCart(orderId);
    const kept = saved.filter(() => random(6) > 0);
    const items = random(2) && kept.length > 0 ? kept : [...kept, ...this.#cart()];
    const { owner: userId, shiftId, outlet } = this.counter;
    const pembatalan = { alasan: 'Tamu berubah pikiran' };
    const totals = app.calculateOrderTotals(
      items,
      tarifTersimpan ?? outlet,
      orderDiscount ? [orderDiscount] : [],
    );
    const changes = { userId, pembatalan, potonganDimuat };
    if (!isPaying) {
      await app.updateOpenOrder(orderId, items, totals, orderDiscount, changes);
      return `changed ${orderId}`;
    }
    const payment = {
      method: 'cash' as const,
      cashTendered: totals.total,
      changeAmount: 0,
      proofImage: null,
    };
    await app.promoteOpenOrderToPaid({
      ...changes,
      orderId,
      shiftId,
      payment,
      totals,
      items,
      orderDiscount,
    });
    this.#paid(orderId, totals.total);
    return `paid ${orderId}`;
  }

  async #callOff(orderId: string): Promise<string> {
    await this.tablet.app.cancelOrder(this.#undoing(orderId));
    return `cancelled ${orderId}`;
  }

  async #giveBack(orderId: string): Promise<string> {
    const { app } = this.tablet;
    const isVoid = this.world.random(2) === 0;
    await (isVoid ? app.voidOrder : app.refundOrder)(this.#undoing(orderId));
    return `${isVoid ? 'voided' : 'refunded'} ${orderId}`;
  }

  /** A bill that this tablet may change; now and then it takes one over for that. */
  async #anyBill(): Promise<string | undefined> {
    const { app } = this.tablet;
    const bills = await app.query<{ id: string; owner_device_id: string | null }>(
      "SELECT id, owner_device_id FROM orders WHERE status IN ('open', 'ready') ORDER BY id",
    );
    const bill = bills[this.world.random(bills.length || 1)];
    if (!bill || !bill.owner_device_id || bill.owner_device_id === this.device.id) return bill?.id;
    const taken = await app.askServer({
      method: 'POST',
      path: `/api/v1/mobile/sync/orders/${bill.id}/ambil-alih`,
      withEmptiedCount: true,
      limitMs: 30_000,
    });
    if (taken.kind !== 'done' || !(await app.sinkronSegeraDanTunggu(15_000))) return undefined;
    const held = await app.getFirst<{ id: string }>(
      "SELECT id FROM orders WHERE id = ? AND owner_device_id = ? AND status IN ('open', 'ready')",
      [bill.id, this.device.id],
    );
    return held?.id;
  }

  async #anySale(): Promise<string | undefined> {
    const sales = await this.tablet.app.query<{ id: string }>(
      "SELECT id FROM orders WHERE status = 'paid' AND refunded_at IS NULL AND shift_id = ? ORDER BY id",
      [this.counter.shiftId],
    );
    return sales[this.world.random(sales.length || 1)]?.id;
  }

  #cart(): CartLine[] {
    const { random } = this.world;
    return Array.from({ length: 1 + random(3) }, () => {
      const dish = this.#dishes[random(this.#dishes.length)]!;
      return { ...dish, line_id: this.tablet.app.newId(), quantity: 1 + random(4) };
    });
  }

  #paid(orderId: string, total: number): void {
    this.payments.push({ orderId, total, tablet: this.device.code });
  }

  #undoing(orderId: string) {
    const { owner, shiftId } = this.counter;
    const approvedBy = this.tablet.app.approvalBy(owner);
    return { orderId, userId: owner, approvedBy, reason: 'Salah pesan', activeShiftId: shiftId };
  }
}
