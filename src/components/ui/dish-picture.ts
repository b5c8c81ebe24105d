import { groupBy } from '@/lib/group-by';
import type { DrawingName } from './drawing-pictures';

export type DishGround = 'kopi' | 'segar' | 'makan' | 'camilan';

export interface DishPicture {
  drawing: DrawingName;
  /** On a plain plate or glass, which shows no dish of its own. */
  letters?: string;
  ground: DishGround;
}

/** The colours of those grounds, as classes. */
export const DISH_GROUNDS: Readonly<Record<DishGround, string>> = {
  kopi: 'bg-alas-kopi',
  segar: 'bg-alas-segar',
  makan: 'bg-alas-makan',
  camilan: 'bg-alas-camilan',
};

/** Only for the very dish: cashiers find by picture, and would sell the one that looks the same. */
const DRAWN: [RegExp, DrawingName][] = [
  [/^(es )?kopi susu$/, 'kopi-susu'],
  [/^(es )?kopi pandan$/, 'kopi-pandan'],
  [/^(kopi (hitam|tubruk)|espresso|americano)$/, 'tubruk'],
  [/^cappucc?ino$/, 'cappuccino'],
  [/^(es teh|teh es)( manis)?$/, 'es-teh'],
  [/^wedang jahe$/, 'wedang'],
  [/^es (cendol|dawet)$/, 'cendol'],
  [/^nasi goreng( spesial| biasa)?$/, 'nasi-goreng'],
  [/^mie goreng( ayam| spesial)?$/, 'mie'],
  [/^soto( ayam)?$/, 'soto'],
  [/^(ayam geprek|nasi ayam)$/, 'geprek'],
  [/^pisang goreng$/, 'pisang'],
  [/^roti bakar$/, 'roti'],
  [/^klepon$/, 'klepon'],
  [/^tahu (goreng|isi)$/, 'tahu'],
];

/** What lies under the picture, by words of the dish's name and of its category. */
const GROUNDS: [RegExp, DishGround][] = [
  [/kopi|coffee|espresso|americano|latte|cappu|mocha/, 'kopi'],
  [/snack|camil|dessert|kue|roti|kentang|pisang/, 'camilan'],
  [/minum|drink|\bteh\b|\bjus\b|\bes\b|soda|segar/, 'segar'],
];

/** What stands for a dish that has no photo. */
export function dishPicture(name: string, category = ''): DishPicture {
  const plain = name.trim().toLowerCase();
  const kinds = `${category} ${plain}`.toLowerCase();
  const ground = GROUNDS.find(([words]) => words.test(kinds))?.[1] ?? 'makan';
  const drawn = DRAWN.find(([dish]) => dish.test(plain));
  if (drawn) return { drawing: drawn[1], ground };
  const isDrink = ground === 'kopi' || ground === 'segar';
  return { drawing: isDrink ? 'gelas' : 'piring', letters: initialsOf(name), ground };
}

/**
 * Tells the letters on the plate of each dish of a menu. Those with the same initials have two letters of a word that
 * tells them apart instead: Pu for "Pudding Karamel", Ke for "Paket Keluarga". Three letters would do it more easily,
 * but soon spell what nobody wants to read on a plate.
 */
export function plateLetters(menu: readonly string[]): (name: string) => string {
  const alike = groupBy([...new Set(menu)], initialsOf);
  // Few of a long menu are ever in sight.
  const shared = new Map<string, ReadonlySet<string>>();
  return (name) => {
    const initials = initialsOf(name);
    const group = alike.get(initials) ?? [];
    if (group.length < 2) return initials;
    const pairs = shared.get(initials) ?? sharedPairs(group);
    shared.set(initials, pairs);
    const own = pairsOf(name).filter((pair) => !pairs.has(pair));
    return own.find((pair) => !alike.has(pair.toUpperCase())) ?? own[0] ?? initials;
  };
}

function sharedPairs(names: readonly string[]): ReadonlySet<string> {
  const all = names.flatMap((name) => [...new Set(pairsOf(name))]);
  const seen = new Set<string>();
  return new Set(all.filter((pair) => seen.has(pair) || !seen.add(pair)));
}

/** Of the first and the last word; of the only word its first two letters. */
function initialsOf(name: string): string {
  const words = wordsOf(name);
  const [first = '', last] = [words[0], words.length > 1 ? words.at(-1) : undefined];
  return (last ? first.slice(0, 1) + last.slice(0, 1) : first.slice(0, 2)).toUpperCase();
}

/** Each word's first letter with its second, then with its third. */
function pairsOf(name: string): string[] {
  const words = wordsOf(name);
  return [1, 2].flatMap((place) =>
    words.filter((word) => word[place]).map((word) => word[0]!.toUpperCase() + word[place]!.toLowerCase()),
  );
}

function wordsOf(name: string): readonly string[] {
  return name.match(/[\p{L}\p{N}]+/gu) ?? [];
}
