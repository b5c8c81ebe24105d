import { wibDaysOf, type Period } from '@/lib/report-period';

/** Without its ending: "sorvena_pajak_2026-05-01_2026-05-31". */
export function exportFileName(kind: string, period: Period): string {
  return ['sorvena', kind, ...wibDaysOf(period)].join('_');
}

export const SOURCE_LABELS = { pusat: 'Pusat, semua perangkat outlet', lokal: 'Data di tablet ini' } as const;

/** Nothing can be saved of no outlet. */
export function requireOutlet(outletId: string | null): asserts outletId is string {
  if (!outletId) throw new Error('outletId tidak tersedia');
}
