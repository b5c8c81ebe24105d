import { familyOf, isFirstOfFamily, newRelatedId, relatedId, tailOf } from '@/lib/derived-id';
import { textOf } from '@/lib/parse-object';
import { milliOf, type Line } from './moved-lines';
import { weighedPortions } from './weighed-portions';

/** Six digits hold the thousandths of 16,777 portions. */
const MOST = 0xffffff;

/**
 * For a row that takes portions of a saved line along, by all rows of its dish. The id tells how many portions of the
 * dish were ordered: whoever first hears of it while they are being moved could count some twice.
 */
export function portionId(line: Line, lines: readonly Line[], ...place: readonly string[]): string {
  return telling(relatedId(textOf(line.id), ...place), line, lines);
}

/** The same for a row that nobody else makes. */
export function newPortionId(line: Line, lines: readonly Line[]): string {
  return telling(newRelatedId(textOf(line.id)), line, lines);
}

function telling(id: string, line: Line, lines: readonly Line[]): string {
  if (!isFirstOfFamily(textOf(line.id))) return id;
  const family = familyOf(id);
  const ordered = orderedPortions([line, ...lines.filter((one) => familyOf(textOf(one.id)) === family)]) ?? 0;
  const digits = (ordered > MOST ? 0 : ordered).toString(16).padStart(6, '0');
  return `${family}-4${digits.slice(0, 3)}-a${digits.slice(3)}-${tailOf(id)}`;
}

/** How many portions of one dish were ordered, in thousandths, by all rows that it stands in; null if they don't tell. */
export function orderedPortions(rows: readonly Line[]): number | null {
  const told = rows
    .map(({ id }) => textOf(id))
    .filter((id) => !isFirstOfFamily(id))
    .map(toldBy);
  if (rows.length === 0 || told.includes(0)) return null;
  // What is weighed anew is more than was counted before.
  return Math.max(...told, ...rows.map(milliOf), weighedPortions(rows));
}

function toldBy(id: string): number {
  const [, , first = '', second = ''] = id.split('-');
  return parseInt(first.slice(1) + second.slice(1), 16) || 0;
}
