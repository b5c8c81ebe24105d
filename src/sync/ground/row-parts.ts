import { factOf } from './server-values';
import type { PulledRow } from './statement';

/** What became of a deposit that didn't pay a bill. */
export const DECISION_COLUMNS = [
  'dp_nasib',
  'dp_selesai_pada',
  'dp_selesai_oleh',
  'dp_disetujui_oleh',
  'dp_alasan',
] as const;

/** Columns that people change in one go. By the first of them a part is known. */
export type Part = readonly [name: string, ...others: string[]];

/** What one tablet may change of a row while another one changes the rest. Triggers keep these columns, too. */
const PARTS = {
  customers: [['name'], ['phone'], ['address'], ['notes'], ['member_id'], ['is_active']],
  loyalty_members: [['name'], ['phone'], ['nik'], ['birth_date'], ['is_active']],
  dining_reservations: [
    ['status', ...DECISION_COLUMNS],
    ['order_id'],
    ['table_id'],
    ['customer_id'],
    ['customer_name'],
    ['customer_phone'],
    ['party_size'],
    ['reservation_date'],
    ['arrival_time'],
    ['grace_period_minutes'],
    ['notes'],
    ['deposit_amount', 'deposit_method'],
  ],
} as const satisfies Record<string, readonly Part[]>;

export type SharedTable = keyof typeof PARTS;
export const SHARED_TABLES = Object.keys(PARTS) as SharedTable[];

export const isSharedTable = (table: string): table is SharedTable => table in PARTS;
export const partsOf = (table: SharedTable): readonly Part[] => PARTS[table];

export function isSamePart(part: Part, one: PulledRow, other: PulledRow): boolean {
  return part.every((column) => factOf(one[column]) === factOf(other[column]));
}

export function columnsOf(columns: readonly string[], row: PulledRow): PulledRow {
  return Object.fromEntries(columns.map((column) => [column, row[column] ?? null]));
}
