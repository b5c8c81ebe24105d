/*
 * Gives each kind of business its own words for products, recipes, materials, kitchen and tables.
 * The table is built once by labels(), and businessLabels picks a row from it.
 */
import { BUSINESS_TYPE_CODES, type BusinessType } from './business-types';

/** The words that screens use for the same things in different kinds of business. */
export interface BusinessLabels {
  product: string;
  products: string;
  manageProducts: string;
  recipe: string;
  material: string;
  kitchen: string;
  table: string;
  category: string;
}

const BUSINESS_LABELS: Record<BusinessType, BusinessLabels> = {
  fnb_resto: labels('Menu', 'Resep', 'Bahan Baku', 'Dapur', 'Meja'),
  fnb_takeaway: labels('Menu', 'Resep', 'Bahan Baku', 'Persiapan', 'Meja'),
  retail: labels('Produk', 'Komposisi', 'Bahan', 'Persiapan', 'Lokasi'),
  service: labels('Layanan', 'Komponen', 'Komponen', 'Persiapan', 'Slot'),
  custom: { ...labels('Produk', 'Komposisi', 'Bahan', 'Dapur', 'Meja'), category: 'Kategori' },
};

export function businessLabels(type: string): BusinessLabels {
  // An unknown type gets the neutral words of "custom", whereas normalizeBusinessType turns it
  // into "fnb_resto".
  return BUSINESS_LABELS[BUSINESS_TYPE_CODES.find((code) => code === type) ?? 'custom'];
}

function labels(
  product: string,
  recipe: string,
  material: string,
  kitchen: string,
  table: string,
): BusinessLabels {
  // One word serves as singular, plural and heading, and the category is built from it: "Layanan"
  // gives "Kategori Layanan".
  return {
    product,
    products: product,
    manageProducts: product,
    recipe,
    material,
    kitchen,
    table,
    category: `Kategori ${product}`,
  };
}
