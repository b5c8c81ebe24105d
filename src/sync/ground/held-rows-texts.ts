import { factsOf } from '@/db/tables';

/** For statements that name no table. */
const OTHER_ROWS = 'lainnya';

const REASONS: readonly (readonly [message: RegExp, reason: string])[] = [
  [/unique constraint failed/i, 'isinya sama dengan data lain yang sudah ada di perangkat ini'],
  [/foreign key constraint failed/i, 'merujuk data lain yang tidak ada di perangkat ini'],
  [/not null constraint failed/i, 'ada isian wajib yang kosong'],
  [/check constraint failed/i, 'nilainya di luar yang diterima perangkat ini'],
];

/** Why the database here has refused a row from the server, in the words of whoever runs the business. */
export function explainLocalRejection(message: string, unit = ''): string {
  if (unit.startsWith('sapu:'))
    return 'sudah dihapus di pusat tetapi masih dipakai data lain di perangkat ini';
  const known = REASONS.find(([pattern]) => pattern.test(message));
  return known?.[1] ?? 'ditolak basis data perangkat ini';
}

export function tableLabel(table: string): string {
  if (table === OTHER_ROWS) return 'data lain';
  return factsOf(table).label ?? table.replaceAll('_', ' ');
}

export function sumCounts(counts: Readonly<Record<string, unknown>> | undefined): number {
  return Object.values(counts ?? {}).reduce<number>((sum, count) => sum + (Number(count) || 0), 0);
}

/** "meja 5, nota 2" */
export function describeTableCounts(counts: Readonly<Record<string, number>>): string {
  return Object.entries(counts)
    .filter(([, count]) => count > 0)
    .toSorted(([, one], [, other]) => other - one)
    .map(([table, count]) => `${tableLabel(table)} ${count.toLocaleString('id-ID')}`)
    .join(', ');
}

export function heldRowsSummaryText(count: number): string {
  return `${count} baris dari pusat ditahan dan belum masuk ke perangkat ini. Data lain tetap masuk. Rinciannya ada di Koneksi Sync.`;
}
