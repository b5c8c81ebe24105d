/** What a menu item is made of, and so where its stock and cost come from. */
export type ItemKind = 'racikan' | 'barang' | 'jasa' | 'paket';

export interface ItemKindOption {
  nilai: ItemKind;
  label: string;
  keterangan: string;
}

const OPTIONS: readonly ItemKindOption[] = [
  { nilai: 'racikan', label: 'Racikan', keterangan: 'Dibuat dari bahan lewat resep.' },
  {
    nilai: 'barang',
    label: 'Barang',
    keterangan: 'Barang jadi. Stoknya dihitung per barang dan berkurang tiap terjual.',
  },
  { nilai: 'jasa', label: 'Jasa', keterangan: 'Tidak punya stok sendiri.' },
  {
    nilai: 'paket',
    label: 'Paket',
    keterangan: 'Berisi beberapa produk lain. HPP dan stoknya dihitung dari isinya.',
  },
];

export function itemKindOptions(withBundles: boolean): readonly ItemKindOption[] {
  return withBundles ? OPTIONS : OPTIONS.filter(({ nilai }) => nilai !== 'paket');
}

/** The bundle mark decides before the stored kind, which older rows don't have. */
export function itemKindOf(item: { is_bundle: number | null; jenis_item: string | null }): ItemKind {
  if (item.is_bundle === 1) return 'paket';
  return item.jenis_item === 'barang' || item.jenis_item === 'jasa' ? item.jenis_item : 'racikan';
}
