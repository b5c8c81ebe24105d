import { textOf } from '@/lib/parse-object';
import type { SalesReport } from '@/reports/sales';
import type { Counter } from '#test/sale';
import { workInBackRoom } from './back-room';
import { localBill } from './bill-text';
import type { BirthdaySale } from './birthdays';
import type { Count } from './counted-stock';
import type { DishBook } from './dish-book';
import {
  callOff,
  changeBill,
  cook,
  divideBill,
  keepBill,
  mergeBills,
  moveBill,
  payBill,
  payPart,
  rejectDish,
  serveReservation,
} from './bills';
import { lookAtConnection } from './connection';
import { Entries } from './entries';
import { handleMoney, openDrawer } from './drawer';
import { serveHall, washVehicles } from './hall';
import { misreadTables } from './floor';
import { handleReservations } from './reservations';
import { changeAgain } from './second-thoughts';
import { giveBack, sell, type PaidWith } from './sales';
import type { Tablet, World } from './tablet';
import { UnsentWork } from './unsent-work';

/** Money that a cashier has taken, and been told is stored. */
export interface Payment {
  orderId: string;
  total: number;
  tip: number;
  /** The drawer that has it. */
  shiftId: string;
  /** The code on its receipt: another payment of the same bill has another one. */
  receipt: string;
  /** How often the outlet had been emptied, as far as the tablet knew. */
  emptied: number;
}

/** Tells what has happened, for whoever looks into a fault. */
export type Happening = (cashier: Cashier) => Promise<string>;

/** All simulated days lie in it. */
export const SOLD_IN = { from: '2026-03-01', to: '2026-03-05' };

/** What comes up at a counter, and how often, out of a hundred times. */
const HAPPENINGS: readonly (readonly [Happening, number])[] = [
  [sell, 12],
  [keepBill, 10],
  [serveHall, 3],
  [washVehicles, 1],
  [serveReservation, 2],
  [changeBill, 11],
  [payBill, 13],
  [callOff, 3],
  [divideBill, 3],
  [payPart, 2],
  [mergeBills, 3],
  [moveBill, 2],
  [cook, 5],
  [rejectDish, 1],
  [giveBack, 7],
  [handleMoney, 6],
  [handleReservations, 7],
  [workInBackRoom, 5],
  [(cashier) => cashier.entries.fillIn(cashier), 2],
  [lookAtConnection, 2],
];

/** Somebody at one tablet, who does what comes up. */
export class Cashier {
  readonly payments: Payment[] = [];
  /** The bills that were worked on here, as they were when that was done. */
  readonly left = new Map<string, string[]>();
  /** Drawers that were closed here, and expenses that were taken back: nobody undoes that. */
  readonly ended: { table: 'shifts' | 'expenses'; id: string }[] = [];
  /** What should lie in the drawer: after the last thing done here, and now. */
  readonly drawer = { left: 0, now: 0 };
  /** Where it wasn't what had been in it and what was put into it. */
  readonly miscounted: string[] = [];
  readonly unsent = new UnsentWork();
  readonly entries = new Entries();
  readonly counts: Count[] = [];
  readonly birthdays: BirthdaySale[] = [];
  #cashTaken = 0;
  /** What delivery partners have sold, as the tablet reckons it. */
  partners: { order_count: number; gross_sales: number; estimated_commission: number }[] = [];
  /** What the floor plan has shown wrongly, when it was last looked at. */
  misread: readonly string[] = [];
  /** What was sold in all, as its report says. */
  sales: SalesReport | undefined;
  /** From then on, the tablet learns again what it had known. */
  hasRestored = false;
  counter!: Counter;
  lastBill: string | undefined;

  constructor(
    readonly tablet: Tablet,
    readonly world: World,
    readonly device: { id: string; code: string },
    readonly dishes: DishBook,
  ) {}

  async begin(role: 'owner' | 'manager' | 'cashier'): Promise<void> {
    const { app } = this.tablet;
    this.counter = await app.openCounter(9_000_000, role);
    await this.countDrawer('left');
  }

  /** One thing that happens at the counter. */
  async act(): Promise<string> {
    this.unsent.look(this.tablet);
    if (!(await this.#hasDrawer())) return openDrawer(this);
    await this.#signIn();
    if (this.tablet.app.sinkronSedangBerjalan() && this.world.random(2)) return changeAgain(this);
    let at = this.world.random(100);
    for (const [happening, share] of HAPPENINGS) {
      if (at < share) return happening(this);
      at -= share;
    }
    throw new Error('The shares make less than a hundred.');
  }

  leave(bills: Iterable<string>): void {
    const { database } = this.tablet;
    this.unsent.leave(this.tablet);
    for (const id of bills) {
      const isBill = database.selectValue('SELECT 1 FROM orders WHERE id = ?', [id]) === 1;
      if (!isBill) continue;
      this.left.set(id, localBill(database, id));
      this.dishes.see(
        database.selectObjects('SELECT * FROM order_items WHERE order_id = ? AND synced_at IS NULL', [id]),
      );
    }
  }

  /** Whatever was changed here a moment ago is among them. */
  unsentBills(): unknown[] {
    return this.tablet.database.selectValues('SELECT id FROM orders WHERE is_dirty = 1');
  }

  async countDrawer(when: 'left' | 'now'): Promise<void> {
    const due = this.drawer.left + this.#cashTaken;
    this.drawer[when] = await this.tablet.app.readExpectedCash(this.counter.shiftId);
    if (this.#cashTaken > 0 && this.drawer.left !== due) {
      this.miscounted.push(`the drawer should have held ${due}, and held ${this.drawer.left}`);
    }
    this.#cashTaken = 0;
  }

  async countSales(): Promise<void> {
    const { outlet } = this.counter;
    this.sales = await this.tablet.app.localSalesReport({ outletId: outlet.id, ...SOLD_IN });
    this.partners = (await this.tablet.app.deliveryPartnerReport(outlet.id, SOLD_IN.from, SOLD_IN.to)).filter(
      ({ partner_id }) => partner_id,
    );
  }

  async lookAtFloor(): Promise<void> {
    this.misread = await misreadTables(this);
  }

  one<Item>(items: readonly Item[]): Item | undefined {
    return items[this.world.random(items.length || 1)];
  }

  /** Often the last of them. */
  newest<Item>(items: readonly Item[]): Item | undefined {
    return this.world.random(2) ? items.at(-1) : this.one(items);
  }

  tookMoney(orderId: string, total: number, { payment, tipAmount: tip }: PaidWith): void {
    const { shiftId } = this.counter;
    this.payments.push({ orderId, total, tip, shiftId, ...this.#receiptOf(orderId) });
    const { method, cashTendered, changeAmount } = payment;
    const deposit = this.tablet.database.selectValue('SELECT deposit_amount FROM orders WHERE id = ?', [
      orderId,
    ]);
    if (cashTendered !== null) {
      this.#cashTaken = cashTendered - (changeAmount ?? 0) - (method === 'cash' ? Number(deposit ?? 0) : 0);
    }
  }

  /** What was in quarantine counts from now on. */
  wantsBack(orderId: string): void {
    for (const payment of this.payments) {
      if (payment.orderId === orderId) Object.assign(payment, this.#receiptOf(orderId));
    }
  }

  #receiptOf(orderId: string): Pick<Payment, 'receipt' | 'emptied'> {
    const { database } = this.tablet;
    const receipt = database.selectValue('SELECT struk_kode FROM orders WHERE id = ?', [orderId]);
    return { receipt: textOf(receipt), emptied: this.tablet.timesEmptied() };
  }

  /** With the approval of the owner, who is never far. */
  undoing(orderId: string) {
    const { owner, seller: userId, shiftId } = this.counter;
    const approvedBy = this.tablet.app.approvalBy(owner);
    return { orderId, userId, approvedBy, reason: 'Salah pesan', activeShiftId: shiftId };
  }

  /** From then on, what guests pay by phone settles their bills here. */
  async #signIn(): Promise<void> {
    const { app } = this.tablet;
    this.counter.outlet = await app.outletHere();
    const { owner, shiftId } = this.counter;
    app.useAuthStore.setState({
      currentUser: await app.getFirst('SELECT * FROM users WHERE id = ?', [owner]),
    });
    app.useActiveShiftStore.setState({
      activeShift: await app.getFirst('SELECT * FROM shifts WHERE id = ?', [shiftId]),
    });
  }

  /** None is left when the outlet was emptied. */
  async #hasDrawer(): Promise<boolean> {
    const open = "SELECT 1 FROM shifts WHERE id = ? AND status = 'open'";
    return (await this.tablet.app.query(open, [this.counter.shiftId])).length > 0;
  }
}
