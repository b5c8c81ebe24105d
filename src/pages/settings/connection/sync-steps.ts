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

export interface Sending {
  label: string;
  /** From 0 to 1. */
  share: number;
}

const SENDING: readonly string[] = ['collect', 'push'];
/** Of the whole bar: after a day offline it takes longer than everything before it. */
const SENDING_SHARE = 0.5;

/** The server sends long lists in parts, each of which is told of. */
export function addStep(reported: readonly ReportedStep[], told: ReportedStep): ReportedStep[] {
  if (!reported.some(({ key }) => key === told.key)) return [...reported, told];
  return reported.map((step) => (step.key === told.key ? { ...step, count: step.count + told.count } : step));
}

export function summarizeSteps(reported: readonly ReportedStep[], sending?: Sending) {
  const counts = new Map(reported.map(({ key, count }) => [key, count]));
  const before = SYNC_PROGRESS_STEPS.filter(({ key }) => key !== 'push');
  const done = before.filter(({ key }) => counts.has(key)).length / before.length;
  const sent = counts.has('push') ? 1 : (sending?.share ?? 0);
  return {
    share: done * (1 - SENDING_SHARE) + sent * SENDING_SHARE,
    current: currentStep(counts, sending),
    counts,
    updated: reported.reduce((sum, { key, count }) => (SENDING.includes(key) ? sum : sum + count), 0),
    sent: counts.get('push') ?? 0,
  };
}

/** The first that hasn't been told of, with how far it is where that takes long; undefined when all have. */
function currentStep(counts: ReadonlyMap<string, number>, sending?: Sending) {
  const step = SYNC_PROGRESS_STEPS.find(({ key }) => !counts.has(key));
  if (step?.key === 'push' && sending) return { ...step, label: sending.label };
  const fetched = counts.get('orders') ?? 0;
  if (step?.key !== 'collect' || fetched === 0) return step;
  return { ...step, label: `Mengambil data dari pusat: ${fetched.toLocaleString('id-ID')}` };
}
