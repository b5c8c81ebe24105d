import type { Business } from '#test/central-server/business';
import type { Row } from '#test/central-server/sync/records';
import type { DishBook } from '#test/simulation/dish-book';
import type { VirtualTime } from '#test/simulation/virtual-time';
import type { Guests } from './guests';
import type { Till } from './till';

/** What everybody in the house shares. */
export interface Room {
  time: VirtualTime;
  random: (below: number) => number;
  business: Business;
  outletId: string;
  dishes: DishBook;
  guests: Guests[];
  tills: readonly Till[];
  /** Payments from phones whose money is in the bank. */
  arrived: Set<string>;
  /** What of them was entered for debts. */
  entered: Map<string, number>;
  anyDishes: () => Row[];
  /** What was wrong at the moment. */
  faults: string[];
  tell: (what: string) => void;
}

/** Each of them is named with a number of their own. */
export function guestsNamed({ guests }: Room, name: unknown): Guests {
  return guests.find(({ isTheirs }) => isTheirs(name))!;
}
