import type { Counter } from '#test/sale';
import type { Business } from '#test/central-server/business';
import type { Tablet } from '#test/simulation/tablet';
import type { Book } from './book';

/** Two bills that both tablets know when the pair begins. */
export interface Bills {
  budi: string;
  ani: string;
}

/** Somebody at one of the two tablets. */
export interface Hand {
  tablet: Tablet;
  counter: Counter;
  business: Business;
  bills: Bills;
  /** Budi plays, and his dishes are brought to his table there. */
  gameId: string | null;
  book: Book;
  /** What this one sells besides: nobody else does, so that its way can be told. */
  extraDish: string;
  /** What guests order by phone. */
  phoneDish: string;
  random: (below: number) => number;
}
