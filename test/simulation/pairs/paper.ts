import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Book, Portions } from './book';
import type { Kitchen, PrintedSheet } from './kitchen';
import type { Told } from './told';

type Paper = Pick<Kitchen, 'sheets' | 'tablets' | 'printing' | 'hearsGuests' | 'isLate'>;

/** What a cook has read of one dish. */
interface Read {
  printed: number;
  calledOff: number;
  changed: number;
  stickers: number;
  /** Told again, as it may be out already. */
  repeated: number;
}

const PORTIONS = /^(BATAL |UBAH )?([\d.,]+)(?:x| \w+) (.+)$/;
const MAY_BE_PRINTED = 'MUNGKIN SUDAH TERCETAK';

/** What notices ask people to do with a dish: to order it again, or to give its money back. */
interface Notices {
  toEnter: number;
  toReturn: number;
  /** What stands on a bill of its own by now. */
  billedAnew: number;
}

/**
 * Where the cooks would make something else than people ordered: each portion is told once, and once that it is off.
 * Two tablets may say that of what guests have ordered, and where both have called it off.
 */
export function findPaperFaults(
  kitchen: Paper,
  book: Book,
  told: Pick<Told, 'missing' | 'overpaid' | 'billedAnew' | 'refused'>,
): string[] {
  const dishes = [...book.dishes].filter(([id]) => id !== RENT_ITEM_ID);
  return dishes.flatMap(([id, portions]) => {
    const { name, ordered, calledOff, byGuests } = portions;
    const notices = {
      toEnter: told.missing.get(id) ?? 0,
      toReturn: told.overpaid.get(id) ?? 0,
      billedAnew: told.billedAnew.get(id) ?? 0,
    };
    // A tablet whose app has ended can't know what is out. Whoever has that paper does nothing more.
    const readings = [readAll(kitchen.sheets, name), readAll(kitchen.sheets, name, kitchen.isLate)];
    // What was ordered or called off only with a payment that the server has refused stays with whoever has taken that.
    const refused = told.refused.get(id) ?? 0;
    const unsent = [
      notices,
      { ...notices, toEnter: notices.toEnter + refused },
      { ...notices, toReturn: notices.toReturn + refused },
    ];
    const isRight = (read: Read) => unsent.some((some) => isToldRight(read, portions, some, kitchen));
    if (readings.some(isRight)) return [];
    const said = kitchen.tablets.flatMap((_, index) => {
      const sheets = kitchen.sheets.filter(({ tablet }) => tablet === index);
      const own = textOf(readAll(sheets, name));
      return own ? [`K${index + 1} printed ${own}`] : [];
    });
    const wish = [
      `${ordered} ordered${byGuests > 0 ? ' by guests' : ''}`,
      `${calledOff} called off`,
      ...(notices.toEnter > 0 ? [`${notices.toEnter} to be entered again`] : []),
      ...(notices.toReturn > 0 ? [`${notices.toReturn} to be paid back`] : []),
    ];
    return [`paper: ${name}: ${wish.join(', ')}; ${said.join('; ') || 'nobody printed it'}`];
  });
}

function isToldRight(read: Read, portions: Portions, notices: Notices, kitchen: Paper): boolean {
  if (read.changed > 0 || (read.repeated > 0 && !kitchen.isLate)) return false;
  // Nobody prints guests' orders of their own where no tablet is named for them. What the server has billed anew may have
  // come to the old bill's tablet before.
  const { byGuests, beside } = portions;
  const [least, most] = [beside, beside + notices.billedAnew].map((count) =>
    kitchen.hearsGuests ? 0 : Math.min(byGuests, count),
  ) as [number, number];
  const counts = Array.from({ length: most - least + 1 }, (_, more) => least + more);
  return counts.some((unheard) => isRightWithout(unheard, read, portions, notices, kitchen));
}

function isRightWithout(
  unheard: number,
  { printed, calledOff: told, stickers }: Read,
  { ordered, calledOff, calledOffAgain, byGuests, isWeighed }: Portions,
  { toEnter, toReturn }: Notices,
  { printing }: Paper,
): boolean {
  const most = ordered - unheard;
  // Whoever calls off what another tablet has yet to print can't know that.
  const unknown = Math.min(calledOff, byGuests) + calledOffAgain + most - printed;
  const mostNeedless = printing.length > 1 ? unknown : 0;
  // What was called off and paid all the same is for people to settle.
  const mostMissing = Math.min(calledOff, toReturn);
  // Whether the unheard ones were called off nobody could tell.
  const wishes = Array.from({ length: Math.min(unheard, calledOff) + 1 }, (_, unheardOff) =>
    Math.max(0, most - (calledOff - unheardOff) - toEnter),
  );
  // What is weighed gets one sticker for all of it.
  const stickersFor = (portions: number) => (isWeighed ? Number(portions > 0) : portions);
  const isRight = wishes.some((wanted) => {
    const needless = told - (printed - wanted);
    return needless >= -mostMissing && needless <= mostNeedless && stickers >= stickersFor(wanted);
  });
  return isRight && printed <= most && stickers <= stickersFor(most);
}

function textOf({ printed, calledOff, changed, stickers, repeated }: Read): string {
  const said = [
    ...(printed > 0 ? [`${printed}x`] : []),
    ...(calledOff > 0 ? [`BATAL ${calledOff}x`] : []),
    ...(changed > 0 ? [`UBAH ${changed}x`] : []),
    ...(stickers > 0 ? [`${stickers} stickers`] : []),
    ...(repeated > 0 ? [`${repeated}x "${MAY_BE_PRINTED}"`] : []),
  ];
  return said.join(', ');
}

function readAll(sheets: readonly PrintedSheet[], dish: string, believesRepeated = false): Read {
  const name = dish.toUpperCase();
  const read = { printed: 0, calledOff: 0, changed: 0, stickers: 0, repeated: 0 };
  for (const { destination, text } of sheets) {
    if (!text.includes(name)) continue;
    if (destination !== 'label') readTicket(text, name, read, believesRepeated);
    else if (believesRepeated || !text.includes(' ULANG')) read.stickers += 1;
    else read.repeated += 1;
  }
  return read;
}

function readTicket(text: string, name: string, read: Read, believesRepeated: boolean): void {
  const isPartlyNew = text.includes(`*** ${MAY_BE_PRINTED} ***`);
  let isRepeated = false;
  for (const line of text.split('\n')) {
    if (line.includes(MAY_BE_PRINTED)) isRepeated = true;
    else if (line.startsWith('---') && isPartlyNew) isRepeated = false;
    const [, what, quantity, dish] = PORTIONS.exec(line) ?? [];
    if (dish !== name) continue;
    const portions = Number(quantity!.replace(',', '.'));
    if (isRepeated && !believesRepeated) read.repeated += portions;
    else if (what === 'BATAL ') read.calledOff += portions;
    else if (what) read.changed += portions;
    else read.printed += portions;
  }
}
