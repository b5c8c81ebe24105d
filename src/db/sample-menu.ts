/*
 * Turns a few constant tables into the insert statements for a sample menu; it writes nothing
 * itself. The tables refer to items by name, and ids are made anew on each call, so names are
 * resolved to ids while the statements are built. Statements for rows that others point to come
 * earlier in the returned list, and the caller has to keep that order. Calling it twice would
 * yield a second menu with different ids, not a repeat of the first.
 */
import { newId } from '@/lib/uuid';
import type { BatchStatement } from './database';
import { insertQuietly } from './statements';

/** Category, where it prints, and its items with price and cost. */
const MENU: [string, 'dapur' | 'bar', [string, number, number][]][] = [
  [
    'Makanan',
    'dapur',
    [
      ['Nasi Goreng Spesial', 25000, 9000],
      ['Mie Goreng Ayam', 22000, 8000],
      ['Ayam Bakar Madu', 30000, 12000],
    ],
  ],
  [
    'Minuman',
    'bar',
    [
      ['Es Teh Manis', 8000, 2000],
      ['Es Jeruk', 10000, 3500],
      ['Kopi Susu', 18000, 6000],
    ],
  ],
  [
    'Snack',
    'dapur',
    [
      ['Kentang Goreng', 15000, 5000],
      ['Pisang Goreng', 12000, 3500],
      ['Roti Bakar', 14000, 4000],
    ],
  ],
  [
    'Dessert',
    'dapur',
    [
      ['Es Krim Coklat', 16000, 5500],
      ['Pudding Karamel', 14000, 4500],
      ['Pancake Madu', 20000, 7000],
    ],
  ],
  [
    'Paket',
    'dapur',
    [
      ['Paket Hemat A', 35000, 0],
      ['Paket Keluarga', 75000, 0],
      ['Paket Sarapan', 28000, 0],
    ],
  ],
];

/**
 * An entry here is what makes an item a bundle. Keys and contents must match item names in the
 * menu exactly, since a name that is not found makes the building of the statements throw.
 */
const BUNDLES: Record<string, [string, number][]> = {
  'Paket Hemat A': [
    ['Nasi Goreng Spesial', 1],
    ['Es Teh Manis', 1],
  ],
  'Paket Keluarga': [
    ['Nasi Goreng Spesial', 2],
    ['Ayam Bakar Madu', 1],
    ['Es Teh Manis', 3],
  ],
  'Paket Sarapan': [
    ['Roti Bakar', 1],
    ['Kopi Susu', 1],
  ],
};

/**
 * Item, variant and price. The price is written as a full amount, not as a surcharge: Reguler
 * repeats the 25000 of its item, and Jumbo stands at 32000.
 */
const VARIANTS: [string, string, number][] = [
  ['Nasi Goreng Spesial', 'Reguler', 25000],
  ['Nasi Goreng Spesial', 'Jumbo', 32000],
  ['Kopi Susu', 'Hot', 18000],
  ['Kopi Susu', 'Iced', 20000],
];

/**
 * Choices offered with items. The bounds have to fit together: a required group needs a minimum of
 * at least 1, and the maximum should not exceed the number of options, as with 3 of 3 toppings.
 */
const MODIFIERS: {
  name: string;
  required: 0 | 1;
  min: number;
  max: number;
  /**
   * Label and price of each choice, 0 where it costs nothing extra. The order here becomes the
   * sort order within the group.
   */
  options: [string, number][];
  /**
   * Item names as in the menu; each gives one link row, so an item may appear in several groups.
   */
  items: string[];
}[] = [
  {
    name: 'Level Pedas',
    required: 1,
    min: 1,
    max: 1,
    options: [
      ['Tidak Pedas', 0],
      ['Pedas Sedang', 0],
      ['Extra Pedas', 2000],
    ],
    items: ['Nasi Goreng Spesial', 'Mie Goreng Ayam'],
  },
  {
    name: 'Topping Tambahan',
    required: 0,
    min: 0,
    max: 3,
    options: [
      ['Telur Ceplok', 3000],
      ['Keju Parut', 4000],
      ['Sosis', 5000],
    ],
    items: ['Nasi Goreng Spesial', 'Mie Goreng Ayam'],
  },
  {
    name: 'Tingkat Manis',
    required: 0,
    min: 0,
    max: 1,
    options: [
      ['Less Sugar', 0],
      ['Normal', 0],
      ['Extra Sugar', 0],
    ],
    items: ['Kopi Susu', 'Es Teh Manis'],
  },
];

/** What the sample menu calls its rows, by table. */
export const SAMPLE_NAMES: Readonly<Record<string, readonly string[]>> = {
  menu_categories: MENU.map(([name]) => name),
  menu_items: MENU.flatMap(([, , items]) => items.map(([name]) => name)),
  item_variants: VARIANTS.map(([, name]) => name),
  modifiers: MODIFIERS.map(({ name }) => name),
  modifier_options: MODIFIERS.flatMap(({ options }) => options.map(([name]) => name)),
};

/** The sample café's menu with its bundles, options, price level, promotions and vouchers. */
export function sampleMenu(): BatchStatement[] {
  // Ids are made before any statement, because items and the drinks promotion need them as well as
  // the category rows.
  const categoryIds = new Map(MENU.map(([name]) => [name, newId()]));
  // Flattened into one list across the categories, so the sort order of items runs on from 0 to 14
  // instead of starting again in each category. Es Teh Manis, first among the drinks, gets 3.
  const items = MENU.flatMap(([category, , entries]) =>
    entries.map(([name, price, cost]) => ({ id: newId(), category, name, price, cost })),
  );
  // Takes the first match, so item names must be unique across the whole menu, not just within a
  // category.
  const item = (name: string) => items.find((candidate) => candidate.name === name)!;
  return [
    ...MENU.map(([name, target], order) =>
      insertQuietly('menu_categories', {
        id: categoryIds.get(name)!,
        name,
        sort_order: order,
        is_active: 1,
        printer_target: target,
        is_dirty: 0,
      }),
    ),
    ...items.map(({ id, category, name, price, cost }, order) => {
      // Undefined for an ordinary item, although the type of the record does not say so; the
      // checks below depend on that.
      const contents = BUNDLES[name];
      // A bundle's cost is the sum over its contents: Paket Keluarga gives 2 × 9000 + 1 × 12000 +
      // 3 × 2000 = 36000, which replaces the 0 in the menu. Costs are read from the menu list, so
      // a bundle placed inside another would count as 0.
      const bundleCost = contents?.reduce((sum, [child, quantity]) => sum + quantity * item(child).cost, 0);
      return insertQuietly('menu_items', {
        id,
        category_id: categoryIds.get(category)!,
        name,
        base_price: price,
        hpp: bundleCost ?? cost,
        // Set before the contents are written: the guards look at it.
        is_bundle: contents ? 1 : 0,
        jenis_item: contents ? 'paket' : null,
        is_available: 1,
        is_active: 1,
        sort_order: order,
        is_dirty: 0,
      });
    }),
    ...Object.entries(BUNDLES).flatMap(([bundle, contents]) =>
      contents.map(([child, quantity], order) =>
        insertQuietly('menu_item_components', {
          id: newId(),
          parent_item_id: item(bundle).id,
          child_item_id: item(child).id,
          quantity,
          sort_order: order,
          is_dirty: 0,
        }),
      ),
    ),
    ...VARIANTS.map(([itemName, name, price]) =>
      insertQuietly('item_variants', { id: newId(), item_id: item(itemName).id, name, price, is_active: 1 }),
    ),
    ...MODIFIERS.flatMap((group) => modifierStatements(group, (name) => item(name).id)),
    insertQuietly('price_levels', {
      id: newId(),
      name: 'Standard',
      description: 'Harga normal',
      is_default: 1,
      sort_order: 0,
      is_dirty: 0,
    }),
    ...promotionStatements((name) => item(name).id, categoryIds.get('Minuman')!),
  ];
}

/**
 * Writes the group first, then its options and its links to items, which both carry the group's
 * id. Ids of items come through the function passed in, as the list of items lives in the caller.
 */
function modifierStatements(
  { name, required, min, max, options, items }: (typeof MODIFIERS)[number],
  itemId: (name: string) => string,
): BatchStatement[] {
  const id = newId();
  return [
    insertQuietly('modifiers', {
      id,
      name,
      is_required: required,
      min_select: min,
      max_select: max,
      is_active: 1,
    }),
    ...options.map(([option, price], order) =>
      insertQuietly('modifier_options', {
        id: newId(),
        modifier_id: id,
        name: option,
        price,
        is_active: 1,
        sort_order: order,
      }),
    ),
    ...items.map((itemName) =>
      insertQuietly('item_modifiers', { item_id: itemId(itemName), modifier_id: id }),
    ),
  ];
}

function promotionStatements(itemId: (name: string) => string, drinks: string): BatchStatement[] {
  // Made ahead of the rows because the promotion and both voucher codes need the same id. Each
  // code has a row of its own, with its own limit of 100 and its own count.
  const voucherPromotion = newId();
  // Spread into the three promotions but not into the vouchers, which set their own active flag.
  const shared = { is_active: 1, is_dirty: 0 };
  // Which fields carry the benefit depends on the type. Buy-x-get-y leaves the value at 0 and uses
  // the get fields: 50 percent of a Pisang Goreng at 12000 is 6000. The other two put it in the
  // value, as 20 percent or as an amount of 10000.
  return [
    insertQuietly('promotions', {
      ...shared,
      id: newId(),
      name: 'Beli 2 Kopi Susu Dapat Pisang Goreng 50%',
      type: 'buy_x_get_y',
      value_type: 'percent',
      value: 0,
      buy_qty: 2,
      get_qty: 1,
      get_item_id: itemId('Pisang Goreng'),
      get_discount_pct: 50,
      item_id: itemId('Kopi Susu'),
    }),
    insertQuietly('promotions', {
      ...shared,
      id: newId(),
      name: 'Happy Hour Minuman 20%',
      type: 'time_promo',
      value_type: 'percent',
      value: 20,
      buy_qty: 1,
      get_qty: 1,
      category_id: drinks,
      active_hours_start: '15:00',
      active_hours_end: '18:00',
    }),
    insertQuietly('promotions', {
      ...shared,
      id: voucherPromotion,
      name: 'Voucher Welcome Rp 10.000',
      type: 'voucher',
      value_type: 'nominal',
      value: 10000,
      buy_qty: 1,
      get_qty: 1,
    }),
    ...['UMVYYUH22H', 'IRHVE51'].map((code) =>
      insertQuietly('vouchers', {
        id: newId(),
        code,
        promotion_id: voucherPromotion,
        max_uses: 100,
        used_count: 0,
        is_active: 1,
      }),
    ),
  ];
}
