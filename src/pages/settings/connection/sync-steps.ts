/** What a run tells of itself, in its order. */
export const SYNC_PROGRESS_STEPS = [
  { key: 'connect', label: 'Terhubung ke server' },
  { key: 'menu_categories', label: 'Kategori menu' },
  { key: 'menu_items', label: 'Produk' },
  { key: 'modifiers', label: 'Modifier & Varian' },
  { key: 'pricing', label: 'Level Harga' },
  { key: 'promos', label: 'Promo & Voucher' },
  { key: 'dining', label: 'Ruangan & Meja' },
  { key: 'outlet_stocks', label: 'Stok Bahan Baku' },
  { key: 'staff', label: 'Akun Staff' },
  { key: 'outlet', label: 'Data Outlet' },
  { key: 'collect', label: 'Kumpulkan data lokal' },
  { key: 'push', label: 'Kirim transaksi' },
] as const;

export interface ReportedStep {
  key: string;
  /** In the words of the run itself. */
  label: string;
  count: number;
}

const SENDING: readonly string[] = ['collect', 'push'];

export function summarizeSteps(reported: readonly ReportedStep[]) {
  const counts = new Map(reported.map(({ key, count }) => [key, count]));
  const done = SYNC_PROGRESS_STEPS.filter(({ key }) => counts.has(key)).length;
  return {
    share: done / SYNC_PROGRESS_STEPS.length,
    /** The first that hasn't been told of; undefined when all have. */
    current: SYNC_PROGRESS_STEPS.find(({ key }) => !counts.has(key)),
    counts,
    updated: reported.reduce((sum, { key, count }) => (SENDING.includes(key) ? sum : sum + count), 0),
    sent: counts.get('push') ?? 0,
  };
}
