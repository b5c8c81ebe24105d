import { textOf } from '@/lib/parse-object';
import type { Hand } from './hand';
import type { Kitchen } from './kitchen';

interface BudisBill {
  number: string;
  status: string;
  /** Where he sits, if at a table. Who plays is served there. */
  place: string | null;
  hasJoinedAni: number;
  anisNumber: string;
  anisTable: string | null;
}

const BILL_SQL = `SELECT orders.local_order_number AS number, orders.status,
    COALESCE(orders.arena_meja, 'Meja ' || table_number) AS place,
    orders.void_reason = 'Digabung ke nota ' || ani.local_order_number AS hasJoinedAni,
    ani.local_order_number AS anisNumber, ani.table_id AS anisTable
  FROM orders JOIN orders AS ani ON ani.id = ?
  LEFT JOIN dining_tables ON dining_tables.id = orders.table_id WHERE orders.id = ?`;

/** So long a change may be on its way to the server, which may date it by its arrival. */
const UNDER_WAY_MS = 15_000;

/** Where the cooks would bring Budi's food elsewhere than he sits, or were told of one change of tables twice. */
export function findPlaceFaults(kitchen: Kitchen, { tablet, bills, book }: Hand): string[] {
  const bill = tablet.database.selectObject(BILL_SQL, [bills.ani, bills.budi]) as unknown as BudisBill;
  const sheets = kitchen.sheets.filter(
    ({ destination, text }) => destination === 'dapur' && text.includes(`#${bill.number}`),
  );
  const countOf = (title: string, number = '') =>
    sheets.filter(({ text }) => text.includes(title) && text.includes(number)).length;
  const joins = countOf('GABUNG MEJA', bill.anisNumber);
  // His game's bill may turn out to have taken his, which another tablet had joined to Ani's.
  const moves = countOf('PINDAH MEJA') + countOf('GABUNG MEJA') - joins;
  const named = sheets.flatMap(({ text, tablet, at }) => {
    const place = placeIn(text, bill.number);
    return place
      ? { place, tablet, at, isTicket: !text.includes('PINDAH MEJA'), isOff: text.includes('PEMBATALAN') }
      : [];
  });
  // Nothing is brought anywhere because of what is called off.
  const lastPlace = named.findLast(({ isOff }) => !isOff)?.place;
  // Whether its paper came before a move or after it, a tablet can't tell once others have changed the bill again.
  const isBlurred = kitchen.printing.length > 1 && book.isLongStory;
  const isKnown = isBlurred ? named.some(({ place }) => place === bill.place) : lastPlace === bill.place;
  // A tablet that hasn't heard of a move yet still prints the old table, and puts that right once it hears.
  const corrected = named.filter(
    ({ place, isTicket }, index) => index > 0 && isTicket && place !== named[index - 1]!.place,
  ).length;
  // Whether its ticket came out just before or after another tablet's notice, it can't know either: it says that again.
  const repeated = named.filter(({ place, isTicket, tablet }, index) => {
    const before = named[index - 1];
    const isInDoubt = (one: (typeof named)[number]) =>
      one.isTicket && one.tablet === tablet && Math.abs(before!.at - one.at) <= UNDER_WAY_MS;
    return !isTicket && before?.place === place && before.tablet !== tablet && named.some(isInDoubt);
  }).length;
  // Such a notice comes once: where it doesn't print, people are asked to say it.
  const isHeard = sheets.length > 0 && !kitchen.isLate;
  const isOpen = bill.status === 'open' || bill.status === 'ready';
  return [
    // A bill that was joined to Ani's may turn out to go on.
    ...(moves > book.moves + book.joins + corrected + repeated
      ? [`Budi was led to another table ${book.moves} times, and ${moves} told`]
      : []),
    ...(joins > book.joins ? [`Budi joined Ani ${book.joins} times, and ${joins} told`] : []),
    ...(isHeard && isOpen && bill.place !== null && !isKnown
      ? [`Budi sits at ${bill.place}, and his food goes to ${lastPlace}`]
      : []),
    // What both take away is packed all the same.
    ...(isHeard &&
    (lastPlace?.startsWith('Meja') || (lastPlace && bill.anisTable)) &&
    bill.hasJoinedAni &&
    joins === 0
      ? ['nobody told the kitchen that Budi has joined Ani']
      : []),
  ].map((fault) => `paper: ${fault}`);
}

/** Where a dish that went to Ani's bill would still be brought to Budi, or the cooks would carry it twice. */
export function findCarryFaults({ sheets, isLate }: Kitchen, { tablet, bills, book }: Hand): string[] {
  const numbersOf = (condition: string) =>
    tablet.database
      .selectValues(`SELECT '#' || local_order_number FROM orders WHERE ${condition}`)
      .map(textOf);
  const station = sheets.filter(({ destination }) => destination === 'dapur');
  const told = station.filter(({ text }) => text.includes('PINDAH PESANAN')).length;
  const [anis = ''] = numbersOf(`id = '${bills.ani}'`);
  const isKnown = station.some(({ text }) => text.includes(anis));
  // Dishes go there by an order of their own, of which no cook has heard.
  const passages = numbersOf("notes LIKE 'Dipindah dari bill %'");
  const isNeedless = station.some(
    ({ text }) => text.includes('GABUNG MEJA') && passages.some((number) => text.includes(`${number} `)),
  );
  // Another tablet may have called it off by then: nobody brings it anywhere.
  const due = book.carried.filter((dish) => !book.dishes.get(dish)?.calledOff).length;
  const isRight = told <= book.passes && (told >= due || !isKnown || isLate);
  return [
    ...(isRight ? [] : [`${book.passes} dishes went to Ani, and ${told} were told`]),
    ...(isNeedless ? ['a dish that went to Ani counts as a bill that has joined hers'] : []),
  ].map((fault) => `paper: ${fault}`);
}

/** As the head of a ticket says it, or the notice of another table. */
function placeIn(text: string, number: string): string | undefined {
  if (text.includes('PINDAH MEJA')) return / -> (.+)$/m.exec(text)?.[1]?.trim();
  const lines = text.split('\n').map((line) => line.trim());
  return text.includes('PESANAN DAPUR') ? lines[lines.indexOf(`#${number}`) + 1] : undefined;
}
