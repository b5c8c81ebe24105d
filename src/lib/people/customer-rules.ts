import { collapseSpaces } from '@/lib/text';

export interface CustomerFields {
  /** Null for a new customer. */
  id: string | null;
  name: string;
  phone: string;
  address: string;
  notes: string;
  aktif: boolean;
}

interface KnownCustomer {
  id: string;
  name: string;
  is_active: number;
}

export const CUSTOMER_LIMITS = { name: 80, phone: 30, address: 300, notes: 300 } as const;
export const MIN_CUSTOMER_NAME = 2;

/** What speaks against these values among the outlet's customers, or null. */
export function validateCustomer(
  { id, name, phone, address, notes, aktif }: CustomerFields,
  others: readonly KnownCustomer[],
): string | null {
  const nameLength = lengthOf(collapseSpaces(name));
  if (nameLength < MIN_CUSTOMER_NAME || nameLength > CUSTOMER_LIMITS.name) {
    return 'Nama pelanggan 2 sampai 80 huruf.';
  }
  if (lengthOf(phone.trim()) > CUSTOMER_LIMITS.phone) return 'Nomor telepon paling panjang 30 huruf.';
  if (lengthOf(address.trim()) > CUSTOMER_LIMITS.address) return 'Alamat paling panjang 300 huruf.';
  if (lengthOf(notes.trim()) > CUSTOMER_LIMITS.notes) return 'Catatan paling panjang 300 huruf.';
  const isTaken = others.some(
    (other) => other.id !== id && other.is_active === 1 && isSameName(other.name, name),
  );
  return aktif && isTaken ? 'Sudah ada pelanggan aktif dengan nama itu di outlet ini.' : null;
}

export function customerMatchesSearch(
  customer: { name: string; phone: string | null },
  search: string,
): boolean {
  const sought = search.trim().toLowerCase();
  return customer.name.toLowerCase().includes(sought) || (customer.phone ?? '').includes(sought);
}

/** However it was typed. */
export function isSameName(one: string, other: string): boolean {
  return collapseSpaces(one).toLowerCase() === collapseSpaces(other).toLowerCase();
}

/** As people count letters, not as the text is stored. */
function lengthOf(text: string): number {
  return Array.from(text).length;
}
