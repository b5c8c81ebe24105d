import type { DrawingName } from './Drawing';

export type DishGround = 'kopi' | 'segar' | 'makan' | 'camilan';

/** Drawings by words of an item's name, the more particular first. */
const BY_NAME: [RegExp, DrawingName, DishGround][] = [
  [/cappu|latte|flat white|macchiato/, 'cappuccino', 'kopi'],
  [/pandan|matcha|green tea/, 'kopi-pandan', 'segar'],
  [/kopi susu|es kopi|gula aren|coklat|mocha/, 'kopi-susu', 'kopi'],
  [/kopi|tubruk|espresso|americano/, 'tubruk', 'kopi'],
  [/cendol|dawet|es campur|es krim|pudding|puding/, 'cendol', 'segar'],
  [/wedang|jahe|teh panas|teh hangat|susu/, 'wedang', 'segar'],
  [/teh|jeruk|lemon|jus|soda|es /, 'es-teh', 'segar'],
  [/mie|mi |bakmi|kwetiau|spag/, 'mie', 'makan'],
  [/soto|sop|bakso|rawon|kuah/, 'soto', 'makan'],
  [/ayam|geprek|bebek|ikan|lele|sate/, 'geprek', 'makan'],
  [/nasi|paket/, 'nasi-goreng', 'makan'],
  [/pisang|kentang/, 'pisang', 'camilan'],
  [/roti|toast|burger|pancake/, 'roti', 'camilan'],
  [/klepon|onde|kue/, 'klepon', 'camilan'],
  [/tahu|tempe|gorengan/, 'tahu', 'camilan'],
];

const BY_CATEGORY: [RegExp, DrawingName, DishGround][] = [
  [/kopi|coffee/, 'tubruk', 'kopi'],
  [/minum|drink|teh|jus|segar/, 'es-teh', 'segar'],
  [/snack|camil|dessert|kue|roti/, 'roti', 'camilan'],
];

/** What stands for a dish that has no photo. */
export function dishPicture(name: string, category = ''): { drawing: DrawingName; ground: DishGround } {
  const match =
    BY_NAME.find(([words]) => words.test(name.toLowerCase())) ??
    BY_CATEGORY.find(([words]) => words.test(category.toLowerCase()));
  return match ? { drawing: match[1], ground: match[2] } : { drawing: 'kosong', ground: 'makan' };
}
