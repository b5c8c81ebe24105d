import { itemKindOf, type ItemKind } from '@/lib/menu/item-kind';
import { priceFromHpp, type ProfitBasis } from '@/lib/menu/selling-price';
import type { MenuItem } from '@/services/menu/sale-menu.queries';
import type { ProductPicture } from '@/services/menu/menu-photos';
import type { MenuItemInput } from '@/services/menu/menu.service';
import {
  DEFAULT_GOODS_UNIT,
  PESAN_RESEP_BANYAK_BAHAN,
  readGoodsTrackingInput,
  type GoodsStockStatus,
} from '@/services/stock/barang.service';
import type { ProductChanges } from '@/services/product/product.service';

export interface StagedPhoto {
  id: string;
  picture: ProductPicture;
  isPrimary: boolean;
}

/** The editor's fields, as they are typed. */
export interface ProductForm {
  kind: ItemKind;
  /** Untouched, it is the unit that the goods have. */
  unit: string | null;
  initialStock: string;
  brand: string;
  shelf: string;
  name: string;
  description: string;
  sku: string;
  categoryId: string;
  kitchenId: string;
  isAvailable: boolean;
  isTaxable: boolean;
  isServiceCharged: boolean;
  hpp: string;
  price: string;
  profitPercent: string;
  profitBasis: ProfitBasis;
  /** Groups that were ticked or unticked. */
  modifiers: Readonly<Record<string, boolean>>;
  /** Of a product that isn't stored yet. */
  photos: readonly StagedPhoto[];
}

/** Only what was changed here, so that a save leaves alone what somebody else changes meanwhile. */
export type ProductEdits = Partial<ProductForm>;

const NEW_PRODUCT: ProductForm = {
  kind: 'racikan',
  unit: null,
  initialStock: '',
  brand: '',
  shelf: '',
  name: '',
  description: '',
  sku: '',
  categoryId: '',
  kitchenId: '',
  isAvailable: true,
  isTaxable: true,
  isServiceCharged: true,
  hpp: '',
  price: '',
  profitPercent: '',
  profitBasis: 'markup',
  modifiers: {},
  photos: [],
};

export function storedForm(item: MenuItem | null): ProductForm {
  if (!item) return NEW_PRODUCT;
  return {
    ...NEW_PRODUCT,
    kind: itemKindOf(item),
    brand: item.merek ?? '',
    shelf: item.rak ?? '',
    name: item.name,
    description: item.description ?? '',
    sku: item.sku ?? '',
    categoryId: item.category_id ?? '',
    kitchenId: item.kitchen_id ?? '',
    isAvailable: item.is_available === 1,
    isTaxable: item.is_taxable === 1,
    isServiceCharged: item.is_service_charged === 1,
    hpp: String(item.hpp),
    price: String(item.base_price),
  };
}

/** The edits with one more, and with the selling price that follows from cost and profit. */
export function withEdit(stored: ProductForm, edits: ProductEdits, edit: ProductEdits): ProductEdits {
  const form = { ...stored, ...edits, ...edit };
  const isCalculated = 'hpp' in edit || 'profitPercent' in edit || 'profitBasis' in edit;
  const price = isCalculated && priceFromHpp(Number(form.hpp), profitPercentOf(form), form.profitBasis);
  return { ...edits, ...edit, ...(price ? { price: String(price) } : {}) };
}

export function hasEdits(stored: ProductForm, edits: ProductEdits): boolean {
  const { modifiers = {}, photos = [], ...fields } = edits;
  const isChanged = (key: keyof typeof fields) => fields[key] !== stored[key];
  return (
    (Object.keys(fields) as (keyof typeof fields)[]).some(isChanged) ||
    Object.keys(modifiers).length > 0 ||
    photos.length > 0
  );
}

export function profitPercentOf({ profitPercent }: Pick<ProductForm, 'profitPercent'>): number {
  return Number(profitPercent.replace(',', '.')) || 0;
}

/** Shops that sell goods look them up by brand and shelf. */
export function showsBrandAndShelf(form: ProductForm, stored: ProductForm): boolean {
  return form.kind === 'barang' || stored.brand !== '' || stored.shelf !== '';
}

/** What keeps the product from being stored. */
export function productProblem({ name, price }: ProductForm): string | null {
  if (!name.trim()) return 'Nama produk wajib diisi.';
  return Number(price) > 0 ? null : 'Harga jual harus lebih dari 0.';
}

export interface ProductRules {
  /** The outlet works with product codes. */
  hasCodes: boolean;
  /** Only owners and managers count stock. */
  countsStock: boolean;
}

/** The fields that differ from what is stored, as they are written; all of them for a new product. */
export function changedFields(
  form: ProductForm,
  item: MenuItem | null,
  { hasCodes }: ProductRules,
): Partial<MenuItemInput> {
  const stored = storedForm(item);
  const changed = <Key extends keyof ProductForm, Value>(key: Key, value: Value): Value | undefined =>
    !item || form[key] !== stored[key] ? value : undefined;
  const isBundle = form.kind === 'paket';
  const costIsTyped = !isBundle && item?.hpp_mode !== 'resep';
  const isShelved = showsBrandAndShelf(form, stored);
  return {
    name: changed('name', form.name.trim()),
    // An emptied description stays as it was.
    description: changed('description', form.description.trim() || undefined),
    category_id: changed('categoryId', form.categoryId || null),
    kitchen_id: changed('kitchenId', form.kitchenId || null),
    base_price: changed('price', Number(form.price)),
    hpp: costIsTyped ? changed('hpp', Number(form.hpp)) : undefined,
    is_available: changed('isAvailable', form.isAvailable ? 1 : 0),
    is_taxable: changed('isTaxable', form.isTaxable ? 1 : 0),
    is_service_charged: changed('isServiceCharged', form.isServiceCharged ? 1 : 0),
    sku: hasCodes ? changed('sku', form.sku) : undefined,
    merek: isShelved ? changed('brand', form.brand) : undefined,
    rak: isShelved ? changed('shelf', form.shelf) : undefined,
    jenis_item: form.kind === 'paket' ? undefined : changed('kind', form.kind),
  };
}

/** What a save does to the product's stock. Throws the sentence that refuses what was typed. */
export function goodsChange(
  form: ProductForm,
  stored: ProductForm,
  status: GoodsStockStatus | null,
  { countsStock }: ProductRules,
): ProductChanges['goods'] {
  if (!countsStock) return null;
  const isTracked = status?.jumlahBahan === 1;
  if (form.kind === 'jasa' && stored.kind === 'barang' && isTracked) return 'stop';
  if (form.kind !== 'barang') return null;
  if (status && status.jumlahBahan > 1) throw new Error(PESAN_RESEP_BANYAK_BAHAN);
  const input = readGoodsTrackingInput(form.unit ?? '', isTracked ? '' : form.initialStock);
  const hasNewUnit = input.satuan !== '' && input.satuan !== status?.satuan;
  return isTracked && !hasNewUnit ? null : input;
}

export function goodsUnitOf({ unit }: ProductForm, status: GoodsStockStatus | null): string {
  if (status?.dipakaiLain) return status.satuan ?? DEFAULT_GOODS_UNIT;
  return unit ?? status?.satuan ?? DEFAULT_GOODS_UNIT;
}
