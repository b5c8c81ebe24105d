import { plainText } from '@/lib/text';

/** The buyer in a name that a bill shares with its table: "Meja 3 · Hendra" gives "Hendra". */
export function namaPembeli(name: string | null, tableName?: string | null): string | null {
  const table = tableName?.trim().toLowerCase();
  const parts = (name ?? '').split(' · ').map((part) => part.trim());
  return parts.find((part) => part && part.toLowerCase() !== table) ?? null;
}

/** For comparing: two bills with the same, unless it's empty, are probably one person's. */
export function normalNama(name: string | null): string {
  const [first = ''] = (name ?? '').split(' · ');
  return plainText(first);
}
