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

/** So many dishes may be in sight together with one. */
const NEARBY = 12;

/** What stands for a dish that has no photo. */
export function dishPicture(name: string, category = ''): DishPicture {
  const plain = name.trim().toLowerCase();
  const kinds = `${category} ${plain}`.toLowerCase();
  const ground = GROUNDS.find(([words]) => words.test(kinds))?.[1] ?? 'makan';
  const drawn = DRAWN.find(([dish]) => dish.test(plain));
  if (drawn) return { drawing: drawn[1], ground };
  const isDrink = ground === 'kopi' || ground === 'segar';
  return { drawing: isDrink ? 'gelas' : 'piring', letters: twoLetters(name), ground };
}

/** Places of dishes that have the same letters as one nearby: two plates that read the same tell nobody anything. */
export function placesWithSameLetters(names: readonly string[]): ReadonlySet<number> {
  const lastPlaces = new Map<string, number>();
  const alike = new Set<number>();
  for (const [place, name] of names.entries()) {
    const { letters } = dishPicture(name);
    if (!letters) continue;
    const last = lastPlaces.get(letters);
    if (last !== undefined && place - last <= NEARBY) alike.add(last).add(place);
    lastPlaces.set(letters, place);
  }
  return alike;
}

/** Of the first and the last word, since "Es Jeruk" and "Es Jahe" begin alike; of the only word its first two. */
function twoLetters(name: string): string {
  const words = name.match(/[\p{L}\p{N}]+/gu) ?? [];
  const [first = '', last] = [words[0], words.length > 1 ? words.at(-1) : undefined];
  return (last ? first.slice(0, 1) + last.slice(0, 1) : first.slice(0, 2)).toUpperCase();
}
