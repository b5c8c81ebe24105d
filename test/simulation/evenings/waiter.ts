import type { Question } from '@/components/use-question';
import type { Counter } from '#test/sale';
import { openCheckout, saveCart } from '#test/simulation/checkout';
import type { Evening } from '#test/simulation/deposit-evening';
import type { App } from '#test/simulation/program';
import type { Tablet } from '#test/simulation/tablet';
import type { Party } from './party';

const STILL_THERE = /^Apakah (.+) masih di meja ini\?$/;
const WHOSE_BILL = /^Apakah nota ini milik (.+?)(?: \(DP.*\))?\?$/;
const WHOSE_ORDER = /^(?:Masih pesanan|Pesanan) (.+)\?$/;
/** Here, the cart goes to another table only with its guests. */
const HAVE_MOVED = /^Tamu Meja .+ pindah\?$/;

/** Somebody with a tablet who knows all guests, and does what the app's screens do, with their questions. */
export class Waiter {
  /** What the drawer should hold, by what people have put into it and taken out. */
  drawer = 0;
  readonly faults: string[] = [];
  /** Whose order is in the cart, or on the bill. */
  #served: ReadonlySet<Party> = new Set();
  #billId = '';
  #tableId = '';
  readonly #refused = new Set<string>();

  constructor(
    readonly tablet: Tablet,
    readonly counter: Counter,
    readonly evening: Evening,
    readonly isOffline: () => boolean,
  ) {}

  get app(): App {
    return this.tablet.app;
  }

  async signIn(): Promise<void> {
    const { app, counter } = this;
    const currentUser = await app.getFirst('SELECT * FROM users WHERE id = ?', [counter.owner]);
    app.useAuthStore.setState({ currentUser: currentUser as never });
    this.drawer = await app.readExpectedCash(counter.shiftId);
  }

  /** The bookings beside which this tablet shows "Seat". */
  async expected(): Promise<ReadonlySet<string>> {
    const listed = await this.#listed();
    return new Set(listed.flatMap(({ id, status }) => (status === 'confirmed' ? [id] : [])));
  }

  /** Beside them, it shows that they may be seated anew. */
  async maySeatElsewhere({ booking }: Party): Promise<boolean> {
    const listed = (await this.#listed()).find(({ id }) => id === booking);
    return listed?.bill === 'none' || listed?.bill === 'undone';
  }

  #listed() {
    return this.app.listTodayTableReservations(this.counter.outlet.id);
  }

  /** Whether this tablet knows that they sit there, if they have booked. */
  async hasHeardOf({ booking, tableId }: Party): Promise<boolean> {
    if (booking === null) return true;
    const guests = await this.app.reservationOf(booking);
    return guests?.status === 'seated' && guests.table_id === tableId;
  }

  /** Shows booked guests to a table. Gives where they sit then, null where others do. */
  async seat(party: Party, tableId: string): Promise<{ tableId: string; hasBill: boolean } | null> {
    const { app, counter } = this;
    this.#tableId = tableId;
    const guests = await app.reservationOf(party.booking!);
    const seat = await app.findSeat(guests, tableId, this.ask);
    if (seat) await app.setReservationStatus(guests.id, 'seated', counter.owner, seat);
    return seat;
  }

  /** Begins an order where they sit. */
  async begin(party: Party): Promise<void> {
    const cart = this.app.useCartStore;
    cart.getState().clearCart();
    cart.setState({ priceLevelId: this.counter.levelId, orderType: 'dine_in' });
    this.#served = new Set([party]);
    this.#billId = cart.getState().saleId;
    await this.follow(party);
  }

  /** By the plan, also amid an order: they may have changed tables. */
  async follow({ tableId, booking }: Party): Promise<void> {
    const { app, counter } = this;
    const rooms = await app.listRoomsWithTables(counter.outlet.id);
    const table = rooms.flatMap(({ meja }) => meja).find(({ id }) => id === tableId)!;
    const seated = table.reservasi_duduk;
    if (table.open_order) await app.chooseTable(tableId, this.ask);
    else if (seated && seated.id === booking) await app.beginForBooked(tableId, seated, this.ask);
    else {
      await app.beginAtTable(tableId, this.ask);
      if (seated) app.useCartStore.getState().noteStrangers([seated.id]);
    }
  }

  async order(quantity: number): Promise<void> {
    this.app.useCartStore.setState({ items: await this.app.cartOf(1, quantity) });
  }

  write(customerName: string): void {
    this.app.useCartStore.getState().setCustomer({ customerName });
  }

  /** More for a saved bill. */
  async addTo(orderId: string, quantity: number): Promise<void> {
    const { app } = this;
    await app.holdOrder(orderId);
    await openCheckout(app, orderId);
    const more = await app.cartOf(quantity);
    app.useCartStore.setState(({ items }) => ({ items: [...items, ...more] }));
    await this.keep();
  }

  /** "Bayar Nanti". */
  async keep(): Promise<string> {
    const orderId = await saveCart(this.app, this.counter);
    this.app.useCartStore.getState().clearCart();
    return orderId;
  }

  /** Before a saved bill moves, joins another or is paid. */
  async askWhose(orderId: string): Promise<void> {
    this.#served = this.evening.bills.get(orderId)!.eaters;
    this.#billId = orderId;
    await this.app.findWhoseBill(orderId, this.ask);
  }

  /** Before what is in the cart is paid at once. */
  async askWhoseCart(): Promise<void> {
    const { app, counter } = this;
    const cart = app.useCartStore.getState();
    const bill = { ...cart, orderId: null, outletId: counter.outlet.id };
    const { theirs, strangersTo } = await app.askWhoseOf(await app.findPossibleGuests(bill), this.ask);
    cart.noteStrangers(strangersTo);
    if (theirs) cart.setReservationId(theirs);
  }

  readonly ask = async ({ title, message }: Question): Promise<boolean> => {
    const known = [STILL_THERE, WHOSE_BILL, WHOSE_ORDER, HAVE_MOVED].find((pattern) => pattern.test(title));
    if (!known) throw new Error(`nobody knows: ${title}`);
    if (known === HAVE_MOVED) return true;
    const name = known.exec(title)![1]!;
    if (known === STILL_THERE) {
      const haveLeft = !this.#doSitHere(name);
      if (haveLeft) this.evening.noteGone(name);
      return haveLeft;
    }
    const number = typeof message === 'string' ? /nota (\S+?)[, ]/.exec(message)?.[1] : undefined;
    // Whoever is shown to a table is asked about each time.
    if (number) return isOf(await this.#eatersOf(number.replaceAll('\u2011', '-')), name);
    const isTheirs = isOf(this.#served, name);
    if (!isTheirs) this.#noteRefusal(title);
    return isTheirs;
  };

  #noteRefusal(title: string): void {
    const refusal = `${this.#billId}: ${title}`;
    if (this.#refused.has(refusal)) this.faults.push(`asked twice of ${refusal}`);
    this.#refused.add(refusal);
  }

  #doSitHere(name: string): boolean {
    return this.evening.parties.some(
      (party) => party.name === name && party.state === 'here' && party.tableId === this.#tableId,
    );
  }

  async #eatersOf(number: string): Promise<ReadonlySet<Party>> {
    const [bill] = await this.app.query<{ id: string }>(
      'SELECT id FROM orders WHERE local_order_number = ?',
      [number],
    );
    return this.evening.bills.get(bill!.id)?.eaters ?? new Set();
  }
}

const isOf = (parties: ReadonlySet<Party>, name: string) => [...parties].some((party) => party.name === name);
