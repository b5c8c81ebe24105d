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
  return { drawing: isDrink ? 'gelas' : 'piring', letters: threeLetters(name), ground };
}

/**
 * Of the first word and the last two: dishes of a kind begin alike, and what tells them apart comes late in their
 * names. Shorter names are filled up as people shorten words, by consonants: "Cuci Mobil" is CMb, "Cuci Motor" CMt.
 */
function threeLetters(name: string): string {
  const words = name.match(/[\p{L}\p{N}]+/gu) ?? [];
  const firsts = (words.length > 3 ? [words[0]!, ...words.slice(-2)] : words).map((word) => word[0]).join('');
  const missing = 3 - firsts.length;
  const rest = (words.at(-1) ?? '').slice(1).toLowerCase();
  const consonants = rest.replace(/[aeiou]/g, '');
  return firsts.toUpperCase() + (consonants.length < missing ? rest : consonants).slice(0, missing);
}
