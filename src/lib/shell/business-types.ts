/**
 * Holds the kinds of business, order modes and feature switches, with a preset of modes and flags
 * for each kind, and reads their stored text back into these types. The types are derived from the
 * constant lists, so a list and its type can't drift apart. The readers accept missing or unknown
 * text and fall back to a usable value instead of throwing.
 */
export const BUSINESS_TYPE_CODES = ['fnb_resto', 'fnb_takeaway', 'retail', 'service', 'custom'] as const;
export type BusinessType = (typeof BUSINESS_TYPE_CODES)[number];

/**
 * OrderMode comes from this list and parseOrderModes looks names up in it, so a new entry is
 * accepted by both at once.
 */
export const ORDER_MODES = [
  { mode: 'dine_in', label: 'Dine In' },
  { mode: 'takeaway', label: 'Takeaway' },
  { mode: 'canvasser', label: 'Canvasser' },
  { mode: 'delivery', label: 'Delivery' },
] as const;
export const CANVASSER_EXPLAINED = 'Canvasser berarti jualan keliling, di luar outlet.';
export type OrderMode = (typeof ORDER_MODES)[number]['mode'];

/** The switchable features, in the order in which the settings list them. */
export const FEATURE_TOGGLES = [
  {
    key: 'feature_kitchen_enabled',
    label: 'Dapur / KDS',
    description: 'Kitchen Display System untuk menampilkan pesanan di area dapur/bar.',
  },
  {
    key: 'feature_recipe_enabled',
    label: 'Resep & Auto-Deduct Stok',
    description:
      'Otomatis kurangi stok bahan baku berdasarkan resep saat ada penjualan (cocok F&B dengan gramasi).',
  },
  {
    key: 'feature_table_enabled',
    label: 'Manajemen Meja',
    description: 'Denah meja, occupancy, dan transfer meja untuk dine-in.',
  },
  {
    key: 'feature_modifier_enabled',
    label: 'Modifier',
    description: 'Pilihan tambahan per item (level pedas, topping, dll).',
  },
  {
    key: 'feature_variant_enabled',
    label: 'Varian Harga',
    description: 'Ukuran/jenis dengan harga berbeda (Reguler/Jumbo, Hot/Iced).',
  },
  {
    key: 'feature_material_inventory_enabled',
    label: 'Inventori Bahan Baku',
    description:
      'Kelola stok bahan baku terpisah dari produk jadi. Matikan jika hanya butuh stok per produk.',
  },
  {
    key: 'feature_price_level_enabled',
    label: 'Harga Khusus',
    description: 'Harga berbeda per level (Member, Grosir, VIP).',
  },
  {
    key: 'feature_reservation_enabled',
    label: 'Reservasi',
    description: 'Pencatatan reservasi pelanggan dengan jadwal.',
  },
  {
    key: 'feature_promo_enabled',
    label: 'Promo & Voucher',
    description: 'Diskon promosi otomatis dan voucher kode.',
  },
] as const;
/**
 * A switch added to the list stops FEATURE_DEFAULTS and OFF from compiling until both give it a
 * value.
 */
export type FeatureKey = (typeof FEATURE_TOGGLES)[number]['key'];

/** What a device without a stored value does. */
export const FEATURE_DEFAULTS = {
  feature_kitchen_enabled: '1',
  feature_recipe_enabled: '0',
  feature_table_enabled: '1',
  feature_modifier_enabled: '1',
  feature_variant_enabled: '1',
  feature_material_inventory_enabled: '1',
  feature_price_level_enabled: '1',
  feature_reservation_enabled: '1',
  feature_promo_enabled: '1',
} satisfies Record<FeatureKey, '0' | '1'>;

/**
 * The default mode has to be among orderModes; in the presets below it is the first of them. Flags
 * are the texts '0' and '1', as isFlagOn reads them.
 */
export interface BusinessPreset {
  type: BusinessType;
  name: string;
  description: string;
  orderModes: OrderMode[];
  orderModeDefault: OrderMode;
  flags: Record<FeatureKey, '0' | '1'>;
}

/**
 * The base for kinds without kitchen or tables. Special prices and promos stay on even here, so a
 * preset that spreads this has them unless it says otherwise.
 */
const OFF = {
  feature_kitchen_enabled: '0',
  feature_recipe_enabled: '0',
  feature_table_enabled: '0',
  feature_modifier_enabled: '0',
  feature_variant_enabled: '0',
  feature_material_inventory_enabled: '0',
  feature_price_level_enabled: '1',
  feature_reservation_enabled: '0',
  feature_promo_enabled: '1',
} satisfies Record<FeatureKey, '0' | '1'>;

/**
 * Where flags are spread, the lines after the spread win, so overrides must follow it. "custom"
 * holds the FEATURE_DEFAULTS object itself rather than a copy: changing its flags in place would
 * change the defaults too.
 */
export const BUSINESS_TYPES: readonly BusinessPreset[] = [
  {
    type: 'fnb_resto',
    name: 'F&B Restoran',
    description: 'Dine-in dengan meja, dapur, modifier, resep, dan reservasi.',
    orderModes: ['dine_in', 'takeaway'],
    orderModeDefault: 'dine_in',
    flags: { ...FEATURE_DEFAULTS, feature_recipe_enabled: '1' },
  },
  {
    type: 'fnb_takeaway',
    name: 'F&B Takeaway / Coffee Shop',
    description: 'Tanpa meja, dengan modifier (size, level manis) dan persiapan minuman.',
    orderModes: ['takeaway', 'delivery', 'canvasser'],
    orderModeDefault: 'takeaway',
    flags: {
      ...FEATURE_DEFAULTS,
      feature_recipe_enabled: '1',
      feature_table_enabled: '0',
      feature_reservation_enabled: '0',
    },
  },
  {
    type: 'retail',
    name: 'Retail / Toko',
    description: 'Barang jadi dengan stok per unit. Tanpa dapur, resep, atau meja.',
    orderModes: ['takeaway'],
    orderModeDefault: 'takeaway',
    flags: { ...OFF, feature_variant_enabled: '1' },
  },
  {
    type: 'service',
    name: 'Jasa / Service',
    description: 'Layanan tanpa stok fisik. Booking & invoice sederhana.',
    orderModes: ['takeaway', 'canvasser'],
    orderModeDefault: 'takeaway',
    flags: { ...OFF, feature_reservation_enabled: '1' },
  },
  {
    type: 'custom',
    name: 'Kustom',
    description: 'Atur sendiri setiap toggle fitur sesuai kebutuhan usaha Anda.',
    orderModes: ['dine_in', 'takeaway', 'canvasser', 'delivery'],
    orderModeDefault: 'dine_in',
    flags: FEATURE_DEFAULTS,
  },
];

/**
 * Only an exact match counts, so different case or blanks around the text also end in "fnb_resto",
 * as null does.
 */
export function normalizeBusinessType(text: string | null | undefined): BusinessType {
  return BUSINESS_TYPE_CODES.find((code) => code === text) ?? 'fnb_resto';
}

/**
 * Anything else is off, null included. The value from FEATURE_DEFAULTS isn't consulted here, so a
 * caller that wants it for a missing value must put it in first.
 */
export function isFlagOn(text: string | null | undefined): boolean {
  return text === '1' || text === 'true';
}

/** Reads a JSON list or the older comma list; unknown names are dropped, the stored order stays. */
export function parseOrderModes(
  text: string | null | undefined,
  fallback: readonly OrderMode[] = ['dine_in', 'takeaway'],
): OrderMode[] {
  // An unknown name yields an empty list, which flatMap leaves out: '["delivery","x"]' becomes
  // just delivery. Names that occur twice stay twice.
  const known = candidates(text ?? '').flatMap(
    (name) => ORDER_MODES.find(({ mode }) => mode === name)?.mode ?? [],
  );
  // Text with no known name counts as nothing stored, so the result is empty only if the fallback
  // is. The copy keeps callers from changing the fallback list through the result.
  return known.length > 0 ? known : [...fallback];
}

export function resolveDefaultOrderMode(
  wanted: string | null | undefined,
  active: readonly OrderMode[],
): OrderMode {
  // The wanted mode counts only while it is active: "dine_in" with takeaway and delivery active
  // gives takeaway, the first. With no active mode at all the answer is "dine_in", which is then
  // not in the list.
  return active.find((mode) => mode === wanted) ?? active[0] ?? 'dine_in';
}

/** A tablet signed in through the kitchen entrance shows the kitchen's screens only. */
export function isKitchenStationEntry(entryMode: string | null | undefined, kitchen: boolean): boolean {
  // The entry mode alone isn't enough: with the kitchen off, such a tablet isn't treated as a
  // station.
  return entryMode === 'dapur' && kitchen;
}

/**
 * Entries may be of any kind, since a JSON list can hold numbers or objects; the caller's
 * comparison with the known modes sorts them out.
 */
function candidates(text: string): unknown[] {
  try {
    const parsed: unknown = JSON.parse(text);
    // Valid JSON that isn't a list, such as a bare number, goes on to the comma split like text
    // that fails to parse.
    if (Array.isArray(parsed)) return parsed;
  } catch {
    // The comma list of older versions.
  }
  // Trimming lets "dine_in, takeaway" match both modes despite the blank after the comma.
  return text.split(',').map((name) => name.trim());
}
