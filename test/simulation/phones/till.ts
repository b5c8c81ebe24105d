import { perluKasir, type KeadaanBayarTamu, type PembayaranTamu } from '@/lib/order/guest-payment';
import type { Counter } from '#test/sale';
import { openCheckout } from '#test/simulation/checkout';
import { discountOf } from '#test/simulation/dishes';
import type { App } from '#test/simulation/program';
import type { Tablet } from '#test/simulation/tablet';
import { readCheckoutNotice } from './checkout-notice';
import type { Guests } from './guests';
import { guestsNamed, type Room } from './room';

const NOBODY = { customerId: null, name: '', phone: '', due: '' };
const TRIES = 5;

/** A tablet with a cashier who does what its screens say. */
export class Till {
  isOffline = false;

  constructor(
    readonly name: string,
    readonly tablet: Tablet,
    readonly counter: Counter,
    readonly room: Room,
  ) {}

  get app(): App {
    return this.tablet.app;
  }

  /** Tells whether there was anything to do. */
  async act(work: () => Promise<string>): Promise<boolean> {
    const told = await work().catch((error: unknown) => `is refused: ${String(error)}`);
    this.app.useCartStore.getState().clearCart();
    if (told) this.room.tell(`${this.name}${this.isOffline ? ' alone' : ''} ${told}`);
    return told !== '';
  }

  async openBills(): Promise<string[]> {
    const sql = "SELECT id FROM orders WHERE status IN ('open', 'ready') ORDER BY id";
    return (await this.app.query<{ id: string }>(sql)).map(({ id }) => id);
  }

  async serve(guests: Guests, dp: number): Promise<string> {
    const { app, counter, room } = this;
    const customerName = guests.names[0]!;
    const booking = dp > 0 && (await this.#book(customerName, dp));
    if (dp > 0) guests.given += dp;
    const items = (await app.cartOf(1, 1, 1)).slice(room.random(2)).map((line) => ({
      ...line,
      quantity: 1 + room.random(2),
    }));
    const { payment: _, ...sale } = app.cashSale(counter, items, {
      customerName,
      reservationId: booking || null,
    });
    const { orderId } = await app.saveOrderOpen({ ...sale, deliveryPartnerId: null });
    this.#see(orderId);
    return `serves ${customerName}${dp ? `, who have left ${dp}` : ''}: ${orderId}`;
  }

  async #book(customerName: string, depositAmount: number): Promise<string> {
    return this.app.reserveTable(this.counter, { customerName, depositAmount });
  }

  async addDish(orderId: string): Promise<string> {
    const { app } = this;
    await openCheckout(app, await this.#hold(orderId));
    const [, , , dish] = await app.cartOf(1, 1, 1, 1);
    app.useCartStore.setState((cart) => ({ items: [...cart.items, dish!] }));
    await this.#save();
    this.#see(orderId);
    return `adds a dish to ${orderId}`;
  }

  async giveDiscount(orderId: string): Promise<string> {
    const { app, room } = this;
    await openCheckout(app, await this.#hold(orderId));
    const { amount } = discountOf(500 * (1 + room.random(10)));
    app.useCartStore.setState({ orderDiscount: discountOf(amount) });
    await this.#save();
    return `takes ${amount} off ${orderId}`;
  }

  /** The kitchen has run out of it. */
  async refuseDish(orderId: string): Promise<string> {
    const { app, counter, room } = this;
    const { items } = await app.resumeOrderToCart(orderId);
    const line = items[room.random(items.length)];
    if (!line) return '';
    const { line_id: id, quantity } = line;
    const approvedBy = app.approvalBy(counter.owner);
    await room.dishes.callOff([{ id, quantity }], () =>
      app.tolakBarang(id, 'Menu habis', { userId: counter.owner, approvedBy }),
    );
    return `refuses ${quantity} ${line.name} of ${orderId}`;
  }

  /** As the checkout leads on: the notice says what has come already, and nobody pays for what has changed unseen. */
  async takeMoney(orderId: string): Promise<string> {
    const { app, room } = this;
    const billId = await this.#hold(orderId);
    let totals = await openCheckout(app, billId);
    for (let attempt = 0; attempt < TRIES; attempt += 1) {
      const opened = app.useCartStore.getState();
      const advice = await readCheckoutNotice(app, billId);
      // Notes have to be found first, or the bank's messages.
      await room.time.wait(1000 + room.random(15_000));
      if (advice?.way === 'card') return `leaves ${billId} to the card: ${advice.text}`;
      const check = () => app.checkBillWithServer(billId, opened);
      const { refusal, result, closed } = await app.askBeforePayment(billId, check);
      if (refusal) return `can't take the money for ${billId}: ${refusal}`;
      if (closed || result.jenis === 'final') return `hears that ${billId} is over`;
      if (result.jenis === 'menunggu_hp' && room.random(4) > 0) {
        await room.time.wait(room.random(60_000));
        continue;
      }
      if (result.jenis === 'berubah') await app.recheckBillAfterSync(billId);
      const changed = await app.changedSinceOpened(opened, new Set());
      const isNews = (await readCheckoutNotice(app, billId))?.text !== advice?.text;
      if (changed || isNews || result.jenis === 'berubah') {
        totals = await openCheckout(app, billId);
        continue;
      }
      return await this.#pay(billId, totals, advice !== null);
    }
    return `gives up on ${billId}`;
  }

  async #pay(
    orderId: string,
    totals: Parameters<App['processPayment']>[0]['totals'],
    isHere: boolean,
  ): Promise<string> {
    const { app, counter, room } = this;
    const { outlet, owner: userId, shiftId } = counter;
    const cart = app.useCartStore.getState();
    const { dp: deposit } = await app.readOrderDeposit(orderId);
    const due = Math.max(0, totals.total - deposit);
    const bill = { deposit, tip: 0, tippedId: null, debtor: NOBODY, outletId: outlet.id, userId, shiftId };
    const lines = cart.items.map(({ line_id: id, quantity }) => ({ id, quantity }));
    await room.dishes.pay(lines, () =>
      app.processPayment(
        { ...bill, cart, totals, toPay: due },
        isHere ? { method: 'qris' } : { method: 'cash', received: due },
      ),
    );
    if (isHere) return `books ${due} by QRIS for ${orderId}`;
    guestsNamed(room, cart.customerName).given += due;
    return `takes ${due} for ${orderId}`;
  }

  /** Payments from phones that somebody has to look at. */
  get waiting(): PembayaranTamu[] {
    const { daftar, keadaan } = this.app.useBayarTamuStore.getState();
    return daftar.filter((payment) => perluKasir(payment, keadaan[payment.id]));
  }

  async decide(): Promise<string> {
    const { app, room, waiting } = this;
    const payment = waiting[room.random(waiting.length || 1)];
    if (!payment) return '';
    const state = app.useBayarTamuStore.getState().keadaan[payment.id] ?? {};
    const told = await this.#decideOn(payment, state);
    const after = app.useBayarTamuStore.getState().keadaan[payment.id]?.alasan;
    return `looks at ${payment.jenis} ${payment.id} (${state.alasan ?? 'nothing in its way'}): ${told}${after ? `, ${after}` : ''}`;
  }

  async #decideOn(payment: PembayaranTamu, { selesai }: KeadaanBayarTamu): Promise<string> {
    const { app, room } = this;
    if (!room.arrived.has(payment.id)) {
      await app.tolakBayarTamu(payment, 'Uang belum masuk');
      return 'no money has come';
    }
    if (selesai) return this.#giveBack(payment, selesai.lunasQris);
    if (await app.terimaBayarTamu(payment, payment.jenis === 'otomatis')) return 'settles the bill';
    const [open] = await app.query<{ id: string }>(
      `SELECT id FROM orders WHERE status IN ('open', 'ready') AND id IN (${payment.nota.map(() => '?').join()})
       ORDER BY created_at`,
      payment.nota,
    );
    return open ? `opens the bill and ${await this.takeMoney(open.id)}` : 'leaves it';
  }

  /** Guests know whether they have paid twice. */
  async #giveBack(payment: PembayaranTamu, paidByQris: string | null): Promise<string> {
    const { app } = this;
    const guests = guestsNamed(this.room, payment.nama);
    const back = Math.min(payment.nominal, this.surplusOf(guests));
    if (back <= 0 && paidByQris) {
      await app.tandaiDiterima(payment, paidByQris);
      return 'it has paid the bill';
    }
    const isNoted = await app.selesaiManualBayarTamu(payment, `Kembali ${back}`);
    if (isNoted) guests.returned += Math.max(0, back);
    return `gives ${back} back`;
  }

  /** Another tablet's payment counts, and this one has to go back, unless both were taken for the same transfer. */
  async settleRefused(): Promise<string> {
    const refused = await this.app.listFailedPushOrders(this.counter.outlet.id);
    return refused
      .map(({ pembeli, total, isByQris }) => {
        const guests = guestsNamed(this.room, pembeli);
        const back = isByQris ? Math.min(total, Math.max(0, this.surplusOf(guests))) : total;
        guests.returned += back;
        return `gives ${pembeli} ${back} back, which was refused`;
      })
      .join();
  }

  surplusOf(guests: Guests): number {
    const paid = guests.orders.filter(({ status }) => status === 'paid');
    const cost = paid.reduce((sum, { total }) => sum + Number(total), 0);
    return guests.given - guests.returned - cost;
  }

  async #hold(orderId: string): Promise<string> {
    const { app, counter } = this;
    const billId = await app.satukanTagihan(orderId, counter.owner);
    await app.holdOrder(billId);
    return billId;
  }

  async #save(): Promise<void> {
    const { app, counter } = this;
    await app.saveBillFromCart({
      cart: app.useCartStore.getState(),
      outlet: app.useAppStore.getState().outlet!,
      user: { id: counter.owner, role: 'owner' },
      shiftId: counter.shiftId,
    });
  }

  #see(orderId: string): void {
    const sql = 'SELECT * FROM order_items WHERE order_id = ?';
    this.room.dishes.see(this.tablet.database.selectObjects(sql, [orderId]));
  }
}
