export type CashDirection = 'cash_in' | 'cash_out';

interface CashKind {
  key: string;
  label: string;
  /** Shown where the description is typed. */
  example: string;
}

/** What a cashier can record by hand, in the order in which it is offered. */
export const CASH_MOVEMENT_KINDS = {
  cash_out: [
    {
      key: 'lain',
      label: 'Keperluan lain',
      example: 'Uang keluar yang bukan belanja. Belanja dicatat lewat pilihan Belanja untuk usaha',
    },
    { key: 'setor', label: 'Setor ke owner atau atasan', example: 'Boleh dikosongkan' },
    { key: 'kasbon', label: 'Kasbon karyawan', example: 'Boleh dikosongkan' },
  ],
  cash_in: [
    { key: 'lain', label: 'Lain-lain', example: 'Misalnya: uang parkir titipan' },
    { key: 'tambah', label: 'Uang dari owner', example: 'Misalnya: tambahan uang kembalian' },
    { key: 'kasbon_kembali', label: 'Pengembalian kasbon', example: 'Boleh dikosongkan' },
  ],
} as const satisfies Record<CashDirection, readonly CashKind[]>;

/** Goods and services for the business, which are an expense as well. */
export const DRAWER_PURCHASE_KIND = {
  key: 'belanja',
  label: 'Belanja untuk usaha',
  example: 'Misalnya: es batu 3 bungkus, gas 1 tabung',
} as const satisfies CashKind;

export const MIN_PARTY_NAME_LENGTH = 2;

/** Loans to staff and their return: they always name the employee. */
export function isKasbonKind(kind: string | null | undefined): boolean {
  return kind === 'kasbon' || kind === 'kasbon_kembali';
}

/** Anything but a movement without a kind of its own. */
export function isTypedKind(kind: string | null | undefined): kind is string {
  return Boolean(kind) && kind !== 'lain';
}

export function isKindOf(direction: CashDirection, kind: string): boolean {
  return CASH_MOVEMENT_KINDS[direction].some(({ key }) => key === kind);
}

export function cashMutationKindLabel(direction: CashDirection, kind: string | null | undefined): string {
  const found = CASH_MOVEMENT_KINDS[direction].find(({ key }) => key === kind);
  if (found && found.key !== 'lain') return found.label;
  return direction === 'cash_in' ? 'Kas masuk' : 'Kas keluar';
}

/** What a movement is called when nobody typed anything. */
export function cashMutationAutoText(
  kind: string | null | undefined,
  partyName: string | null | undefined,
): string {
  const name = partyName?.trim() ?? '';
  if (kind === 'setor') return `Setor ke ${name || 'owner'}`;
  if (kind === 'tambah') return 'Uang dari owner';
  if (kind === 'kasbon') return `Kasbon ${name}`.trim();
  return kind === 'kasbon_kembali' ? `Pengembalian kasbon ${name}`.trim() : '';
}

/** The first thing that is missing before a movement can be recorded, null when nothing is. */
export function validateCashMovementInput({
  direction,
  kind,
  amount,
  partyName,
}: {
  direction: CashDirection;
  kind: string;
  amount: number;
  partyName: string;
}): string | null {
  if (!(amount > 0)) return 'Isi jumlahnya.';
  if (!isKindOf(direction, kind)) return 'Pilih jenisnya.';
  const lacksName = isKasbonKind(kind) && partyName.trim().length < MIN_PARTY_NAME_LENGTH;
  return lacksName ? 'Tulis nama karyawannya.' : null;
}
