import type { CartLine } from '@/lib/order/cart-line';
import type { SaveOrderInput } from '@/services/order/save-paid';
import { textOf } from '@/lib/parse-object';
import type { Counter } from '#test/sale';
import { handleMoney, openDrawer } from './drawer';
import type { Tablet, World } from './tablet';

/** Money that a cashier has taken, and been told is stored. */
export interface Payment {
  orderId: string;
  total: number;
  /** The code on its receipt: another payment of the same bill has another one. */
  receipt: string;
  /** How often the outlet had been emptied, as far as the tablet knew. */
  emptied: number;
}

/** Somebody at one tablet, who does what comes up. */
export class Cashier {
  readonly payments: Payment[] = [];
  counter!: Counter;

  constructor(
    readonly tablet: Tablet,
    readonly world: World,
    readonly device: { id: string; code: string },
  ) {}

  async begin(role: 'owner' | 'manager' | 'cashier'): Promise<void> {
    const { app } = this.tablet;
    this.counter = await app.openCounter(9_000_000, role);
  }

  /** One thing that happens at the counter. */
  async act(): Promise<string> {
    const { random } = this.world;
    if (!(await this.#hasDrawer())) return openDrawer(this);
    await this.#signIn();
    const kind = random(20);
    if (kind < 5) return this.#sell();
    if (kind < 9) return this.#keep();
    const bill = await this.#anyBill();
    if (kind < 15 && bill) return this.#change(bill, kind > 11);
    if (kind === 15 && bill) return this.#callOff(bill);
    if (kind === 16 && bill) return this.#divide(bill);
    const sale = kind < 18 ? await this.#anySale() : undefined;
    if (sale) return this.#giveBack(sale);
    if (kind === 18) return this.#changePrice();
    return handleMoney(this);
  }

  /** From then on, what guests pay by phone settles their bills here. */
  async #signIn(): Promise<void> {
    const { app } = this.tablet;
    const { owner, shiftId } = this.counter;
    app.useAuthStore.setState({
      currentUser: await app.getFirst('SELECT * FROM users WHERE id = ?', [owner]),
    });
    app.useActiveShiftStore.setState({
      activeShift: await app.getFirst('SELECT * FROM shifts WHERE id = ?', [shiftId]),
    });
  }

  async #changePrice(): Promise<string> {
    const { app } = this.tablet;
    const [dish] = await app.cartOf(1);
    const base_price = 1000 * (5 + this.world.random(50));
    await app.runBatch([app.updateRow('menu_items', dish!.menu_item_id, { base_price })]);
    return `price of ${dish!.menu_item_id} is ${base_price}`;
  }

  async #sell(): Promise<string> {
    const { app } = this.tablet;
    const items = await this.#cart();
    const { orderDiscount, ...buyer } = this.#buyer();
    const sale = app.cashSale(this.counter, items, { orderDiscount: orderDiscount ?? null });
    const { total } = sale.totals;
    const terms = {
      ...sale,
      ...buyer,
      ...(buyer.loyaltyMemberId ? { loyalty: { pointsBase: total, isBirthdayClaim: false } } : {}),
    };
    const { orderId } = await app.saveOrder(terms);
    this.#paid(orderId, total);
    return `sold ${orderId}`;
  }

  /** A guest, a member, one with a voucher, or one who pays later. */
  #buyer(): Partial<SaveOrderInput> {
    switch (this.world.random(6)) {
      case 0:
        return { loyaltyMemberId: `anggota-${this.world.random(3)}` };
      case 1: {
        const voucher = {
          source: 'voucher',
          voucher_id: 'voucher',
          promotion_id: null,
          approved_by: null,
        } as const;
        const value = { value_type: 'nominal', value: 1000, amount: 1000, label: 'Voucher' } as const;
        return { orderDiscount: { ...voucher, ...value } };
      }
      case 2:
        return {
          payment: { method: 'credit', cashTendered: null, changeAmount: null, proofImage: null },
          receivable: {
            customerId: null,
            customerName: 'Pak Joko',
            customerPhone: '',
            dueDate: null,
            notes: '',
          },
        };
      default:
        return {};
    }
  }

  async #divide(orderId: string): Promise<string> {
    const { app } = this.tablet;
    const lines = await app.query<{ id: string; quantity: number }>(
      'SELECT id, quantity FROM order_items WHERE order_id = ? AND cancelled = 0 ORDER BY id',
      [orderId],
    );
    const [first] = lines;
    if (!first) return 'nothing to divide';
    const choices = [{ id: first.id, jumlah: 1 }];
    const { baruId } = await app.pisahNotaTerbuka(orderId, choices, this.counter.owner);
    return `divided ${baruId} from ${orderId}`;
  }

  async #keep(): Promise<string> {
    const { app } = this.tablet;
    const { payment: _, ...bill } = app.cashSale(this.counter, await this.#cart());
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
    const items = random(2) && kept.length > 0 ? kept : [...kept, ...(await this.#cart())];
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

  async #cart(): Promise<CartLine[]> {
    const { random } = this.world;
    const dishes = await this.tablet.app.cartOf(1, 1, 1, 1, 1);
    return Array.from({ length: 1 + random(3) }, () => {
      const dish = dishes[random(dishes.length)]!;
      return { ...dish, line_id: this.tablet.app.newId(), quantity: 1 + random(4) };
    });
  }

  /** None is left when the outlet was emptied. */
  async #hasDrawer(): Promise<boolean> {
    const open = "SELECT 1 FROM shifts WHERE id = ? AND status = 'open'";
    return (await this.tablet.app.query(open, [this.counter.shiftId])).length > 0;
  }

  #paid(orderId: string, total: number): void {
    const receipt = this.tablet.database.selectValue('SELECT struk_kode FROM orders WHERE id = ?', [orderId]);
    this.payments.push({ orderId, total, receipt: textOf(receipt), emptied: this.tablet.timesEmptied() });
  }

  #undoing(orderId: string) {
    const { owner, shiftId } = this.counter;
    const approvedBy = this.tablet.app.approvalBy(owner);
    return { orderId, userId: owner, approvedBy, reason: 'Salah pesan', activeShiftId: shiftId };
  }
}
