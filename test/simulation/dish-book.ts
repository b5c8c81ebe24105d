import { familyOf, isFirstOfFamily } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import type { Row } from '#test/central-server/sync/records';

/** What people did with the portions of one line that guests have ordered. */
interface Ordered {
  name: string;
  /** Where it was ordered. */
  orderId: string;
  portions: number;
  calledOff: number;
  paid: number;
  /** Something may have ended in the middle, or was done by several at once: nobody could say how many there are. */
  isUnsure: boolean;
}

export interface Portions {
  id: string;
  quantity: number;
}

/** Portions as they stand on an order that nobody has called off. */
export interface StandingPortions extends Portions {
  orderId: string;
  isPaid: boolean;
  /** The guest has got all the money for that order back. */
  isUndone: boolean;
}

/** A dish of which there are more portions than people would say, or fewer. */
export interface WrongDish {
  name: string;
  orders: string[];
  surplus: number;
  /** Rather than once, though it had been called off. */
  isPaidTwice: boolean;
}

const NOWHERE = { all: 0, paid: 0, undone: 0, on: [] as string[] };

/** What was ordered, called off and paid, as anybody would remember who stood beside all tablets. */
export class DishBook {
  readonly #ordered = new Map<string, Ordered>();

  /** After an order was taken: nobody else knows of its lines yet. */
  see(lines: readonly Row[]): void {
    for (const { id, order_id, name, quantity, added_by_promo, cancelled } of lines) {
      const family = familyOf(textOf(id));
      if (this.#ordered.has(family) || added_by_promo || cancelled || !isFirstOfFamily(textOf(id))) continue;
      const none = { calledOff: 0, paid: 0, isUnsure: false };
      this.#ordered.set(family, {
        name: textOf(name),
        orderId: textOf(order_id),
        portions: Number(quantity),
        ...none,
      });
    }
  }

  callOff<Result>(lines: readonly Portions[], act: () => Promise<Result>): Promise<Result> {
    return this.#note('calledOff', lines, act);
  }

  pay<Result>(lines: readonly Portions[], act: () => Promise<Result>): Promise<Result> {
    return this.#note('paid', lines, act);
  }

  /** Dishes of which there is another number than people would say, or that were paid and stand on no paid bill. */
  faults(
    lines: readonly StandingPortions[],
    isExcused: (dish: WrongDish, family: string) => boolean,
  ): string[] {
    const found = new Map<string, typeof NOWHERE>();
    for (const { id, quantity, orderId, isPaid, isUndone } of lines) {
      const { all, paid, undone, on } = found.get(familyOf(id)) ?? NOWHERE;
      found.set(familyOf(id), {
        all: all + quantity,
        paid: paid + (isPaid ? quantity : 0),
        undone: undone + (isUndone ? quantity : 0),
        on: [...on, orderId],
      });
    }
    return [...this.#ordered].flatMap(([family, { name, orderId, portions, calledOff, paid, isUnsure }]) => {
      const there = found.get(family) ?? NOWHERE;
      const due = portions - calledOff;
      const isPaidTwice = there.paid > portions;
      const dish = { name, orders: [orderId, ...there.on], surplus: there.all - due, isPaidTwice };
      if (isUnsure || isExcused(dish, family)) return [];
      const which = `${name} of ${orderId} (${family})`;
      // Of a sale that was undone, it doesn't matter whether a dish had been called off before.
      const isRight = there.all >= due && there.all - there.undone <= due;
      const where = there.on.length > 0 ? `on ${there.on.join(' ')}` : 'nowhere';
      return [
        ...(isRight ? [] : [`${there.all} ${which} stand ${where}, and ${due} were ordered`]),
        ...(there.paid >= paid ? [] : [`${paid} ${which} were paid, and ${there.paid} stand on paid bills`]),
      ];
    });
  }

  async #note<Result>(
    what: 'calledOff' | 'paid',
    lines: readonly Portions[],
    act: () => Promise<Result>,
  ): Promise<Result> {
    const known = lines.flatMap(({ id, quantity }) => {
      const entry = this.#ordered.get(familyOf(id));
      return entry ? [{ entry, quantity, wasUnsure: entry.isUnsure }] : [];
    });
    for (const { entry } of known) entry.isUnsure = true;
    const result = await act();
    for (const { entry, quantity, wasUnsure } of known) {
      // Two at once may mean the same portion.
      entry.isUnsure = wasUnsure || entry[what] > 0;
      entry[what] += quantity;
    }
    return result;
  }
}
