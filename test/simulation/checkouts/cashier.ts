import { amountDueWithTip, sumLineNet } from '@/lib/money/order-totals';
import { textOf } from '@/lib/parse-object';
import type { Charge } from '@/pages/kasir/checkout/charged-twice';
import { splitBlocks } from '@/pages/kasir/checkout/split-blocks';
import type { BillOnScreen } from '@/pages/kasir/checkout/way-to-money';
import type { Agreed, PartWithProof, PaymentInput, ShownBill } from '@/services/payment/process-payment';
import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Hand } from '#test/simulation/pairs/hand';
import type { App } from '#test/simulation/program';
import type { Answers } from './answers';
import { newPart, photo, sumOf } from './parts';
import { wrongPrice } from './price';
import type { Phone } from './phone';
import { hearWishes } from './wishes';

export const WAYS = ['cash', 'qris', 'edc', 'transfer', 'credit', 'saldo', 'campuran', 'bagi-rata'] as const;
export type Way = (typeof WAYS)[number];

const PRESSES = 8;
/** So many kinds of money may be parts of a payment. */
const PART_KINDS = 4;

/** Takes the money for a bill in the steps of the screen, and waits wherever people take their time. */
export class SlowCashier {
  readonly #hand: Hand;
  readonly #app: App;
  readonly #toMoney: ReturnType<App['createWayToMoney']>;
  /** Bills that are paid here: the guests', or one for what some of them had. */
  readonly taken: string[] = [];
  /** Lies over everything else until it is answered. */
  #question: Promise<unknown> = Promise.resolve();
  /** Guests' payments that are this money. */
  #counted: readonly string[] = [];

  constructor(
    readonly answers: Answers,
    readonly way: Way,
    readonly phone: Phone,
    /** Whatever happens elsewhere is known here a moment later. */
    readonly hearsAtOnce: boolean,
  ) {
    this.#hand = answers.hand;
    this.#app = answers.hand.tablet.app;
    this.#toMoney = this.#app.createWayToMoney();
  }

  async serve(orderId: string): Promise<void> {
    const { answers } = this;
    const billId = await this.#open(orderId).catch((error: unknown) =>
      answers.story(`can’t open it: ${String(error)}`),
    );
    if (!billId) return;
    void this.#hearAside(billId);
    await this.#wait(1, 40);
    const rest = answers.isOver ? null : await hearWishes(answers, billId);
    for (let press = 0; press < PRESSES && !answers.isOver; press += 1) {
      await answers.openAnewIfTold();
      if (answers.isOver) break;
      await this.#charge();
      answers.wallet.giveUp();
      await this.#wait(1, 10);
    }
    answers.wallet.close();
    if (!rest || this.taken.length === 0) return;
    answers.isOver = false;
    await this.serve(rest);
  }

  async #open(orderId: string): Promise<string> {
    const billId = await this.#app.satukanTagihan(orderId, this.#hand.counter.owner);
    await this.#app.holdOrder(billId);
    await this.answers.open(billId);
    this.answers.story(`opens ${billId} at the checkout`);
    return billId;
  }

  async #wait(least: number, most: number): Promise<void> {
    await this.answers.think(least, most);
    await this.#question;
  }

  /** While the next guest looks for money. */
  async #hearAside(billId: string): Promise<void> {
    const { watch } = this.#toMoney;
    const doubt = await watch.hear(billId);
    if (doubt?.is !== 'news' || this.answers.isOver) return;
    const question = this.answers.answerDoubt(doubt);
    this.#question = question;
    const answer = await question;
    if (answer && answer !== 'again') watch.accept(doubt.news, answer.reason);
  }

  async #charge(): Promise<void> {
    const { answers, way, phone } = this;
    const pressedAt = answers.time.now;
    const bill = await this.#readBill();
    const blocks = this.#splitBlocks(bill);
    const isWhole = (way === 'campuran' && blocks.mix) || (way === 'bagi-rata' && blocks.share);
    const by: Charge = isWhole ? 'cash' : way;
    answers.story(`presses "Lunas" (${by}, ${bill.toPay})`);
    const ways = {
      mayMix: !blocks.mix,
      mayTakeQris: true,
      counted: this.#counted,
      namedId: await this.#readNamedId(),
    };
    const charged = await this.#toMoney.charge({ ...ways, by, bill }, answers);
    if (!charged) return;
    const { money: come, agreed, isFromPhone } = charged;
    const isCounted = (isFromPhone && charged.by === 'qris') || answers.hasHeardOfPhone;
    if (this.hearsAtOnce && phone.hasPaidBefore(pressedAt) && !isCounted) {
      answers.faults.push(`${bill.toPay} are charged, though they have come by phone`);
    }
    if (come && charged.by !== 'campuran') this.#counted = come.payments.map(({ id }) => id);
    switch (charged.by) {
      case 'cash':
        await this.#store({ method: 'cash', received: bill.toPay, agreed });
        return;
      case 'kartu':
        await this.#app.settleBillInCart(come!.payments[0]!, answers.withApproval);
        answers.isOver = this.#app.useCartStore.getState().items.length === 0;
        return;
      case 'campuran':
      case 'bagi-rata':
        return this.#takeParts(charged.by === 'bagi-rata', agreed, come?.amount);
      case 'credit':
        await this.#store({ method: 'credit', agreed });
        return;
      case 'saldo':
        return this.#takeFromBalance(agreed);
      default:
        return this.#takeWithPhoto(charged.by, agreed, isFromPhone);
    }
  }

  /** The partner's own way to pay. */
  async #readNamedId(): Promise<string | null> {
    const { deliveryPartnerId } = this.#app.useCartStore.getState();
    const [partner] = await this.#app.query<{ payment_method_id: string | null }>(
      'SELECT payment_method_id FROM delivery_partners WHERE id = ?',
      [deliveryPartnerId],
    );
    return partner?.payment_method_id ?? null;
  }

  async #takeFromBalance(agreed: Agreed): Promise<void> {
    const { id: memberId, nomor: foundBy, pin } = this.#hand.business.members[0]!;
    await this.#wait(5, 30);
    await this.#store({ method: 'saldo', balance: { memberId, foundBy, pin }, agreed });
  }

  /** The code or the card machine is there until it is paid, and the photo is taken. */
  async #takeWithPhoto(
    method: 'qris' | 'edc' | 'transfer',
    agreed: Agreed | null,
    isFromPhone: boolean,
  ): Promise<void> {
    const { wallet, story } = this.answers;
    const { toPay } = await this.#readBill();
    await this.#wait(isFromPhone ? 1 : 10, isFromPhone ? 10 : 90);
    if (!isFromPhone) story(`the guest pays ${wallet.pay(toPay)}`);
    const proof = photo();
    for (let press = 0; press < PRESSES && !this.answers.isOver; press += 1) {
      if (await this.#store({ method, proof, agreed: press === 0 ? agreed : null })) return;
      await this.#wait(1, 10);
      // What is missing, the guest pays as well.
      if (!isFromPhone && !this.answers.isOver) wallet.pay((await this.#readBill()).toPay);
    }
  }

  /** One guest after the other pays a part. */
  async #takeParts(isEqual: boolean, agreed: Agreed, byPhone: number | undefined): Promise<void> {
    const { answers } = this;
    const { random } = this.#hand;
    const billId = this.#app.useCartStore.getState().currentOrderId!;
    const parts: PartWithProof[] = [];
    const leftNow = async () => (await this.#readBill()).toPay - sumOf(parts);
    for (let press = 0; press < PRESSES && !answers.isOver; press += 1) {
      for (let left = await leftNow(); left > 0; left = await leftNow()) {
        const isFirst = parts.length === 0;
        const share = isEqual ? Math.ceil(left / 2) : Math.min(left - 1, 1000 * (1 + random(5)));
        // What has come by phone may be more than is left to pay by now.
        const isFromPhone = isFirst && byPhone !== undefined && byPhone <= left;
        const amount = isFromPhone ? byPhone : isFirst ? share : left;
        const isCash = random(2) === 0 && !isFromPhone;
        await this.#wait(5, 60);
        if (answers.isOver) return;
        answers.story(`a guest pays ${amount} ${isCash ? 'in cash' : 'by QRIS'}`);
        parts.push(newPart(this.#app.newId(), parts, { amount, isCash, isEqual }));
        answers.wallet.given = sumOf(parts);
        if (isFirst) void this.#hearAside(billId);
      }
      if (await this.#store({ method: 'split', parts, agreed: press === 0 ? agreed : null })) return;
      await this.#wait(1, 10);
      if (answers.isOver) return;
      // As the screen says, the last one is given back and entered anew.
      while ((await leftNow()) < 0) parts.pop();
      answers.wallet.given = sumOf(parts);
    }
  }

  async #store(input: PaymentInput & { agreed: Agreed | null }): Promise<boolean> {
    const { story } = this.answers;
    const named = { ...input, namedId: await this.#readNamedId() };
    return this.#toMoney.pay(await this.#readBill(), named, this.answers, async (shown, paidWith) => {
      const paid = await this.#app.processPayment(shown, paidWith).catch((error: unknown) => {
        story(`can’t store it: ${String(error)}`);
        throw error;
      });
      story(`stores ${shown.totals.total} for ${paid.orderId}, and reads: ${paid.warning ?? 'Lunas'}`);
      const { received = shown.toPay } = paidWith;
      if (received !== shown.toPay) {
        this.answers.faults.push(`the cashier has seen ${received}, and ${shown.toPay} are stored`);
      }
      await this.#noteStored(paid.orderId, shown);
      this.#app.useCartStore.getState().clearCart();
      return true;
    });
  }

  async #noteStored(orderId: string, { totals, toPay, tip, cart }: ShownBill): Promise<void> {
    const { faults, wallet, takenOff } = this.answers;
    const { book, tablet } = this.#hand;
    this.taken.push(orderId);
    this.answers.isOver = true;
    const order = tablet.database.selectObject('SELECT * FROM orders WHERE id = ?', [orderId])!;
    const stored = `${textOf(order.status)} with ${textOf(order.total)} and a tip of ${textOf(order.tip_amount)}`;
    const shown = `paid with ${totals.total} and a tip of ${tip}`;
    if (stored !== shown) faults.push(`the checkout said ${shown}, and the bill is ${stored}`);
    if (wallet.given > 0) wallet.settle(toPay);
    const left = cart.items.find(({ line_id }) => line_id === takenOff?.id);
    // Somebody else may have taken off the same portion.
    if (takenOff && left && left.quantity < (left.jumlah_tersimpan ?? 0)) book.callOff(takenOff, 1);
    this.answers.takenOff = null;
    this.answers.noteWeights(cart.items);
    const wrong = wrongPrice(this.answers, orderId, { totals, cart });
    if (wrong) faults.push(wrong);
    const { orderDiscount: given } = cart;
    book.hasTakenShare ||= given?.value_type === 'percent';
    book.take(
      sumLineNet(cart.items) - (given?.value_type === 'nominal' ? given.amount : 0),
      cart.items.map(({ menu_item_id, quantity, unit_price }) => ({
        menu_item_id,
        quantity: menu_item_id === RENT_ITEM_ID ? quantity * unit_price : quantity,
        reduction: 0,
      })),
    );
  }

  /** As the screen shows it now. */
  async #readBill(): Promise<BillOnScreen> {
    const { outlet, seller: userId, shiftId } = this.#hand.counter;
    const { currentOrderId, tip: typedTip, waiterId: tippedId } = this.#app.useCartStore.getState();
    const totals = this.#app.readCartTotals()!;
    // Nobody has paid a tip that is written up.
    const tip = this.way === 'credit' ? 0 : Number(typedTip);
    const { dp: deposit } = await this.#app.readOrderDeposit(currentOrderId!);
    const debtor = { customerId: null, name: 'Budi', phone: '', due: '' };
    const toPay = amountDueWithTip({ total: totals.total, deposit_amount: deposit, tip_amount: tip });
    return { outletId: outlet.id, userId, shiftId, totals, deposit, tip, tippedId, debtor, toPay };
  }

  #splitBlocks({ totals, deposit, tip, toPay }: BillOnScreen) {
    const money = { total: totals.total, deposit_amount: deposit, tip_amount: tip };
    const { kunciHarga, deliveryPartnerId } = this.#app.useCartStore.getState();
    const [isLocked, isPartnered] = [kunciHarga !== null, deliveryPartnerId !== null];
    return splitBlocks({ money, toPay, isLocked, isPartnered, ways: PART_KINDS });
  }
}
