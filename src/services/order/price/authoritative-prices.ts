/*
 * Checks new cart lines against the menu facts handed in and throws at the first that cannot be
 * sold as written. The price is worked out again from the item, variant and options; a line that
 * differs is refused, not corrected. Lines that pass take their tax and service flags from the
 * menu item.
 */
import type { Tables } from '@/db/rows';
import type { CartLine } from '@/lib/order/cart-line';
import type { MenuFacts } from '@/services/order/ground/menu-facts';
import { unitPriceOf } from '@/lib/menu/unit-price';
import { periksaPecahanKeranjang } from '@/services/order/price/sale-rules';

/**
 * Holds the price of what is new against the menu of now, and gives the lines with the charges that it asks for.
 * What was ordered before is paid as it was ordered.
 */
export function assertItemPricesAuthoritative(
  cart: readonly CartLine[],
  menu: MenuFacts,
  unchanged: ReadonlySet<string> = new Set(),
): CartLine[] {
  periksaPecahanKeranjang(cart, menu, unchanged);
  return cart.map((line) => {
    // Returned before any lookup, so an earlier line still passes when its item has since been
    // switched off or repriced.
    if (unchanged.has(line.line_id)) return line;
    const { is_taxable, is_service_charged } = assertLinePrice(line, menu);
    // A copy, so the given cart keeps its old flags; callers must go on with the returned lines.
    return { ...line, is_taxable, is_service_charged };
  });
}

/**
 * Allows for rounding in fractions: 15000 equals 15000.005 but not 15000.02. NaN and infinity
 * equal nothing, so a broken price is refused.
 */
export function isMoneyEqual(a: number, b: number): boolean {
  return Number.isFinite(a) && Number.isFinite(b) && Math.abs(a - b) <= 0.01;
}

function assertLinePrice(line: CartLine, menu: MenuFacts): Tables['menu_items'] {
  const item = menu.items.get(line.menu_item_id);
  if (!item) throw new Error(`Menu "${line.name}" tidak ditemukan.`);
  const { name } = item;
  if (item.is_active === 0) throw new Error(`Menu "${name}" sudah dinonaktifkan.`);
  if (item.is_bundle === 1 && !menu.contents.has(item.id)) {
    throw new Error(`Paket "${name}" belum diisi menu apa pun. Lengkapi isinya dulu sebelum dijual.`);
  }
  if (item.is_bundle === 1 && (line.variant_id || line.modifiers.length > 0)) {
    throw new Error(`Paket "${name}" tidak boleh memakai varian atau tambahan.`);
  }
  const variant = line.variant_id ? menu.variants.get(line.variant_id) : null;
  if (line.variant_id) {
    if (!variant) throw new Error(`Varian untuk "${name}" tidak ditemukan.`);
    // An existing variant is not enough: one of another item would bring in the wrong price.
    if (variant.item_id !== item.id) throw new Error(`Varian tidak cocok dengan menu "${name}".`);
    if (variant.is_active === 0) throw new Error(`Varian "${name}" sudah dinonaktifkan.`);
  }
  // For one unit, whatever the quantity: a base of 20000 with options of 3000 and 2000 must come
  // to 25000. An option listed twice is added twice.
  let expected = unitPriceOf(item, menu.levelPrices, variant);
  for (const { option_id } of line.modifiers) {
    const option = menu.options.get(option_id);
    if (!option) throw new Error(`Pilihan tambahan pada "${name}" tidak dikenal.`);
    if (option.is_active === 0) {
      throw new Error(`Pilihan tambahan "${option.name}" sudah nonaktif.`);
    }
    expected += option.price;
  }
  if (!isMoneyEqual(line.unit_price, expected)) {
    throw new Error(
      `Harga "${name}" tidak sesuai data master (tercatat ${Math.round(line.unit_price)}, seharusnya ${Math.round(expected)}).`,
    );
  }
  return item;
}
