import { orderTypeLabel } from './kasir';
import type { OpenBillCard } from './open-bill';

export const BILL_SEARCH_PLACEHOLDER = 'Cari T-182, nomor nota, nama, HP atau meja';

const SHORTEST_PHONE_PART = 4;

/** "T-182", "t182" and "182" look for the same. */
export function normalizeBillSearch(typed: string): string {
  return typed
    .trim()
    .toLowerCase()
    .replace(/^t-?(?=\d)/, '');
}

/** By its code, name, numbers, tables, or enough digits of the phone. */
export function matchesBillSearch(card: OpenBillCard, key: string): boolean {
  if (!key) return true;
  const { kode, nama, nomor, nomorPusat, meja, mejaArena, hp } = card;
  if (
    [kode, nama, mejaArena, ...nomor, ...nomorPusat, ...meja].some((text) =>
      text?.toLowerCase().includes(key),
    )
  )
    return true;
  const digits = key.replace(/\D/g, '');
  return digits.length >= SHORTEST_PHONE_PART && (hp ?? '').replace(/\D/g, '').includes(digits);
}

/** Where its guests are, in the words of the room; `table` is what the business calls its tables. */
export function billPlaceLabels(card: OpenBillCard, table: string): string[] {
  if (card.arenaSesiId) return [`Arena${card.mejaArena ? ` · ${card.mejaArena}` : ''}`];
  const places = [...(card.kode ? ['QR'] : []), ...card.meja.map((number) => `${table} ${number}`)];
  return places.length > 0 ? places : [orderTypeLabel(card.orderType)];
}

export function billDisplayName({ nama, kode, nomor }: OpenBillCard): string {
  return nama ?? kode ?? `#${nomor[0]}`;
}
