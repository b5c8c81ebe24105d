import { checkoutMethodLabel, type PaymentKind } from './payment-methods';

/** One order settled by several payments, or by guests who each pay a share. */
export const MAX_SPLIT_PARTS = 50;
export const EQUAL_SPLIT_MIN = 2;
export const EQUAL_SPLIT_MAX = 50;

const SPLIT_PART_KINDS = ['cash', 'qris', 'edc', 'transfer'] as const satisfies readonly PaymentKind[];
export type SplitPartKind = (typeof SPLIT_PART_KINDS)[number];

export interface PaymentPart {
  id: string;
  urutan: number;
  metode: PaymentKind;
  payment_method_id: string | null;
  jumlah: number;
  diterima: number;
  kembalian: number;
  bagian_ke: number | null;
  bagian_dari: number | null;
  /** The proof photo, which stays on this tablet. */
  bukti: string | null;
}

export function isSplitPartKind(kind: unknown): kind is SplitPartKind {
  return (SPLIT_PART_KINDS as readonly unknown[]).includes(kind);
}

/** Empty when the parts settle the bill, else the first rule that they break. */
export function validateSplitPayments(
  parts: readonly PaymentPart[],
  bill: number,
  tip = 0,
  deposit = 0,
): string {
  if (parts.length < 2) return 'Bayar campuran butuh paling sedikit dua bagian.';
  if (parts.length > MAX_SPLIT_PARTS) return 'Bayar campuran paling banyak 50 bagian.';
  if (tip > 0) return 'Nota bayar campuran tidak bisa memakai tip.';
  if (deposit > 0) return 'Bill dengan DP tidak bisa dibayar campuran.';
  const places = new Set<number>();
  let shares: number | null = null;
  for (const part of parts) {
    const broken = partFault(part, places, shares);
    if (broken) return broken;
    places.add(part.urutan);
    shares ??= part.bagian_dari;
  }
  const withShares = parts.filter((part) => part.bagian_dari !== null).length;
  if (withShares > 0 && withShares < parts.length) return 'Bagian bagi rata tidak lengkap.';
  const missing = splitRemaining(bill, parts);
  if (missing > 0) return 'Jumlah semua bagian masih kurang dari tagihan.';
  return missing < 0 ? 'Jumlah semua bagian melebihi tagihan.' : '';
}

export function splitCashTotals(parts: readonly PaymentPart[]): {
  diterima: number;
  kembalian: number;
  tunai: number;
} {
  const cash = parts.filter(({ metode }) => metode === 'cash');
  const sum = (pick: (part: PaymentPart) => number) => cash.reduce((total, part) => total + pick(part), 0);
  return {
    diterima: sum((part) => part.diterima),
    kembalian: sum((part) => part.kembalian),
    tunai: sum((part) => part.jumlah),
  };
}

export function splitRemaining(bill: number, parts: readonly Pick<PaymentPart, 'jumlah'>[]): number {
  return Math.round(bill) - parts.reduce((sum, { jumlah }) => sum + jumlah, 0);
}

export function splitSummaryText(
  parts: readonly Pick<PaymentPart, 'urutan' | 'metode' | 'jumlah'>[],
): string {
  return parts
    .toSorted((a, b) => a.urutan - b.urutan)
    .map(({ metode, jumlah }) => {
      const label = checkoutMethodLabel(metode);
      return `${label} ${Math.round(jumlah).toLocaleString('id-ID')}`;
    })
    .join(' + ');
}

/** Equal shares in whole rupiah; the last takes what is left over. */
export function splitEvenly(amount: number, people: number): number[] {
  const whole = Math.max(0, Math.round(amount));
  const count = Math.min(EQUAL_SPLIT_MAX, Math.max(1, Math.floor(people)));
  const share = Math.floor(whole / count);
  return Array.from({ length: count }, (_, index) =>
    index === count - 1 ? whole - share * (count - 1) : share,
  );
}

/** All parts name the same number of shares, also where one more came than was agreed with the first guest. */
export function sharesNamed<Part extends Pick<PaymentPart, 'bagian_dari'>>(parts: readonly Part[]): Part[] {
  return parts.map((part) => ({
    ...part,
    bagian_dari: part.bagian_dari && Math.max(part.bagian_dari, parts.length),
  }));
}

export function equalSplitNote(people: number): string {
  return people > 1 ? `Bagi rata ${people} orang` : '';
}

export function parseEqualSplitNote(notes: string | null | undefined): number {
  const people = Number(/(?:bagi rata|split bill) (\d+) orang/i.exec(notes ?? '')?.[1]);
  return people >= EQUAL_SPLIT_MIN && people <= EQUAL_SPLIT_MAX ? people : 0;
}

function partFault(part: PaymentPart, places: ReadonlySet<number>, shares: number | null): string {
  const { urutan, metode, jumlah, diterima, kembalian, bagian_ke: which, bagian_dari: of } = part;
  if (!Number.isInteger(urutan) || urutan < 1 || urutan > MAX_SPLIT_PARTS || places.has(urutan)) {
    return 'Urutan bagian bayar tidak sah.';
  }
  if (!isSplitPartKind(metode)) return 'Bagian hanya boleh tunai, QRIS, EDC atau transfer.';
  if (!Number.isInteger(jumlah) || jumlah <= 0) return 'Jumlah tiap bagian harus lebih dari 0.';
  if (metode === 'cash') {
    if (!Number.isInteger(diterima) || diterima < jumlah) return 'Uang tunai yang diterima belum cukup.';
    if (kembalian !== diterima - jumlah) return 'Perhitungan kembalian tidak valid.';
  } else if (diterima !== 0 || kembalian !== 0) {
    return 'Bagian nontunai tidak punya uang diterima atau kembalian.';
  }
  if ((which === null) !== (of === null)) return 'Bagian bagi rata tidak lengkap.';
  if (which === null || of === null) return '';
  const fits = of >= EQUAL_SPLIT_MIN && of <= EQUAL_SPLIT_MAX && which >= 1 && which <= of;
  return fits && (shares === null || shares === of) ? '' : 'Bagian bagi rata tidak sah.';
}
