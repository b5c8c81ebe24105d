import { RENT_ITEM_ID } from '#test/central-server/arena/rent-bills';
import type { Book } from './book';
import type { Kitchen, PrintedSheet } from './kitchen';
import type { Told } from './told';

/** What a cook has read of one dish. */
interface Read {
  printed: number;
  calledOff: number;
  changed: number;
  stickers: number;
}

const PORTIONS = /^(BATAL |UBAH )?([\d.,]+)(?:x| \w+) (.+)$/;
const MAY_BE_PRINTED = 'MUNGKIN SUDAH TERCETAK';

/**
 * Where the cooks would make something else than people ordered: each portion is told once, and once that it is off.
 * Of what guests have ordered, two tablets may say that.
 */
export function findPaperFaults(kitchen: Kitchen, book: Book, told: Told): string[] {
  return [...book.dishes].flatMap(([id, { name, ordered, calledOff, byGuests }]) => {
    if (id === RENT_ITEM_ID) return [];
    const toEnter = told.missing.get(id) ?? 0;
    const isHeard = byGuests === 0 || kitchen.hearsGuests;
    const [most, wanted] = isHeard ? [ordered, ordered - calledOff - toEnter] : [0, 0];
    const read = readAll(kitchen.sheets, name);
    const needless = read.calledOff - (read.printed - wanted);
    const isToldRight =
      read.printed <= most &&
      needless >= 0 &&
      needless <= Math.min(calledOff, byGuests) &&
      read.changed === 0;
    // What is weighed gets one for all of it.
    const isLabelledRight = read.stickers >= Math.floor(wanted) && read.stickers <= Math.ceil(most);
    if (isToldRight && isLabelledRight) return [];
    const who = byGuests > 0 ? ' by guests' : '';
    const others = toEnter > 0 ? `, ${toEnter} to be entered again` : '';
    const said = kitchen.tablets.flatMap((_, index) => {
      const own = readAll(
        kitchen.sheets.filter(({ tablet }) => tablet === index),
        name,
      );
      return textOf(own).length > 0 ? [`K${index + 1} printed ${textOf(own).join(', ')}`] : [];
    });
    return [
      `paper: ${name}: ${ordered} ordered${who}, ${calledOff} called off${others}; ${said.join('; ') || 'nobody printed it'}`,
    ];
  });
}

function textOf({ printed, calledOff, changed, stickers }: Read): string[] {
  return [
    ...(printed > 0 ? [`${printed}x`] : []),
    ...(calledOff > 0 ? [`BATAL ${calledOff}x`] : []),
    ...(changed > 0 ? [`UBAH ${changed}x`] : []),
    ...(stickers > 0 ? [`${stickers} stickers`] : []),
  ];
}

function readAll(sheets: readonly PrintedSheet[], dish: string): Read {
  const name = dish.toUpperCase();
  const read = { printed: 0, calledOff: 0, changed: 0, stickers: 0 };
  for (const { isSticker, text } of sheets) {
    if (!text.includes(name)) continue;
    if (isSticker) read.stickers += 1;
    else readTicket(text, name, read);
  }
  return read;
}

function readTicket(text: string, name: string, read: Read): void {
  let isKnown = false;
  for (const line of text.split('\n')) {
    // Whoever has the first paper does nothing more.
    if (line.includes(MAY_BE_PRINTED)) isKnown = true;
    else if (line.startsWith('---')) isKnown = false;
    const [, what, quantity, dish] = PORTIONS.exec(line) ?? [];
    if (dish !== name || isKnown) continue;
    const portions = Number(quantity!.replace(',', '.'));
    if (what === 'BATAL ') read.calledOff += portions;
    else if (what) read.changed += portions;
    else read.printed += portions;
  }
}
