import { textOf } from '@/lib/parse-object';
import { askByPhone, orderByPhone, payByPhone, type PhoneBill } from '#test/central-server/guest-phones';
import type { ServerGuestPayment } from '#test/central-server/guest-payments';
import { isSettledHere, addLine } from '#test/central-server/sync/new-bill';
import type { Row } from '#test/central-server/sync/records';
import { derived } from '#test/central-server/sync/sums';
import type { Room } from './room';

const NAMES = ['Ani', 'Budi', 'Citra'];
/** So long somebody looks at the phone before the money is on its way. */
const PAYING_MS = 60_000;

interface Deposit {
  orderId: string;
  amount: number;
}

/** People who settle among themselves what each of them has given and got back. */
interface Party {
  names: string[];
  given: number;
  returned: number;
  /** Paid beforehand, for one of their orders each. */
  deposits: Deposit[];
  /** What staff have taken off their bills. */
  discounts: number;
}

/** People who come together, and all money that they have given and got back, as they remember it. */
export class Guests {
  #party: Party;

  constructor(
    readonly room: Room,
    number: number,
    friends: number,
  ) {
    const names = NAMES.slice(0, friends).map((name) => `${name} ${number}`);
    this.#party = { names, given: 0, returned: 0, deposits: [], discounts: 0 };
  }

  get names(): readonly string[] {
    return this.#party.names;
  }

  get deposits(): Deposit[] {
    return this.#party.deposits;
  }

  get given(): number {
    return this.#party.given;
  }

  set given(amount: number) {
    this.#party.given = amount;
  }

  get returned(): number {
    return this.#party.returned;
  }

  set returned(amount: number) {
    this.#party.returned = amount;
  }

  get discounts(): number {
    return this.#party.discounts;
  }

  set discounts(amount: number) {
    this.#party.discounts = amount;
  }

  /** Each order bears the name of one of them, wherever its dishes go. */
  isTheirs = (name: unknown): boolean => this.names.some((own) => textOf(name).endsWith(own));

  /** They were strangers until now. */
  join(others: Guests): void {
    const [party, joined] = [this.#party, others.#party];
    if (party === joined) return;
    party.names.push(...joined.names);
    party.deposits.push(...joined.deposits);
    party.given += joined.given;
    party.returned += joined.returned;
    party.discounts += joined.discounts;
    for (const guests of this.room.guests) {
      if (guests.#party === joined) guests.#party = party;
    }
  }

  /** As the central server knows them. */
  get orders(): Row[] {
    return this.room.business.sync.records
      .rows('orders')
      .filter((order) => this.isTheirs(order.customer_name));
  }

  /** What they have paid too much, as far as their bills are settled. */
  get surplus(): number {
    const { records } = this.room.business.sync;
    const paid = this.#paidOrders;
    const debts = records
      .rows('receivables')
      .filter(({ order_id }) => paid.some(({ id }) => id === order_id))
      .map((debt) => derived(records, 'receivables', debt));
    const cost = paid.reduce((sum, { total }) => sum + Number(total), 0);
    const owed = debts.reduce((sum, { id, amount, paid_amount: paid }) => {
      // Whoever has just entered an instalment knows of it before the server does.
      const known = this.room.tills.map(({ tablet }) =>
        Number(
          tablet.database.selectValue('SELECT paid_amount FROM receivables WHERE id = ?', [textOf(id)]) ?? 0,
        ),
      );
      return sum + Number(amount) - Math.max(Number(paid), ...known);
    }, 0);
    // Where nothing has become of their order, it is there for the next one.
    const kept = this.deposits.filter(({ orderId }) => !paid.some(({ id }) => id === orderId));
    return this.given - this.returned - cost + owed - kept.reduce((sum, { amount }) => sum + amount, 0);
  }

  /** Also those of which the server hasn't heard. */
  get #paidOrders(): Row[] {
    const heard = this.orders.filter(({ status }) => status === 'paid');
    const paid = new Map(heard.map((order) => [order.id, order]));
    for (const { tablet } of this.room.tills) {
      const here = tablet.database.selectObjects(
        "SELECT * FROM orders WHERE status = 'paid' AND payment_method <> 'credit'",
      );
      for (const order of here) {
        if (this.isTheirs(order.customer_name) && !paid.has(order.id)) paid.set(order.id, order);
      }
    }
    return [...paid.values()];
  }

  /** As far as the server knows. */
  get owes(): boolean {
    return this.orders.some(({ id }) => !isSettledHere(this.room.business, id));
  }

  /** Whatever they have paid by phone still waits for somebody. */
  get isUndecided(): boolean {
    return this.#known.every(({ hasil }) => hasil === null);
  }

  /** All that they have ordered is on this order, and nobody else can know of other payments. */
  isAllOn(orderId: string, payments: readonly string[] = []): boolean {
    const others = this.orders.filter(({ id, status }) => id !== orderId && status !== 'cancelled');
    // A till without a network may have taken the money for a part of it.
    const isPaidInParts = this.#paidOrders.some(({ id }) => id !== orderId);
    return others.length === 0 && !isPaidInParts && this.#known.every(({ id }) => payments.includes(id));
  }

  /** What has come from their phones, as the central server knows it. */
  get #known(): ServerGuestPayment[] {
    const { business, arrived } = this.room;
    return business.guestPayments.filter(({ id, nama }) => this.isTheirs(nama) && arrived.has(id));
  }

  order(): string {
    const { business, random, dishes, outletId } = this.room;
    const { records } = business.sync;
    const name = this.#anybody();
    const beside = this.orders.at(-1)?.id;
    const { id } = orderByPhone(business, { outlet_id: outletId, customer_name: name }, beside);
    for (const dish of this.room.anyDishes()) addLine(business, id, dish, 1 + random(2));
    dishes.see(records.under('order_items', id).map(({ data }) => data));
    return `${name} orders ${textOf(id)} by phone`;
  }

  /** Everything that is still owed, or only what one of them has ordered. */
  pay(): string {
    const { business, random, time } = this.room;
    const bills = this.orders.filter(({ tagihan_tamu_id }) => tagihan_tamu_id);
    const bill = bills.find(({ id }) => !isSettledHere(business, id)) ?? bills[0];
    if (!bill) return '';
    const nama = this.#anybody();
    const isAlone = this.names.length > 1 && random(2) === 0;
    const asked = askByPhone(
      business,
      bill.tagihan_tamu_id,
      (order) => !isAlone || order.customer_name === nama,
    );
    if (asked.nominal === 0) return '';
    time.after(random(PAYING_MS), () => this.#finishPaying(asked, nama));
    return `${nama} is asked for ${asked.nominal} on the phone, for ${asked.nota.join()}`;
  }

  #finishPaying(asked: PhoneBill, nama: string): void {
    const { business, random, arrived, tell } = this.room;
    const isOver = asked.nota.every((id) => isSettledHere(business, id));
    if (random(10) === 0 || (isOver && random(2))) return tell(`${nama} puts the phone away`);
    const jenis = random(2) ? 'otomatis' : 'statis';
    const { id } = payByPhone(business, asked, { jenis, nama });
    // Some say so before they have done it.
    const isPaid = jenis === 'otomatis' || random(8) > 0;
    if (isPaid) {
      this.given += asked.nominal;
      arrived.add(id);
    }
    tell(`${nama} ${isPaid ? 'pays' : 'pretends to pay'} ${asked.nominal} by phone (${jenis} ${id})`);
  }

  #anybody(): string {
    return this.names[this.room.random(this.names.length)]!;
  }
}
