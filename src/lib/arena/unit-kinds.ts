export const ARENA_KINDS = [
  'billiard',
  'ps',
  'futsal',
  'padel',
  'badminton',
  'tenis_meja',
  'simulator',
  'karaoke',
  'studio_musik',
  'lainnya',
] as const;

export type ArenaKind = (typeof ARENA_KINDS)[number];

const NOUNS: Partial<Record<ArenaKind, string>> = {
  billiard: 'Meja',
  tenis_meja: 'Meja',
  futsal: 'Lapangan',
  padel: 'Lapangan',
  badminton: 'Lapangan',
  karaoke: 'Ruang',
  studio_musik: 'Studio',
};

export function normalizeArenaKind(kind: string | null | undefined): ArenaKind {
  if (!kind) return 'billiard';
  return ARENA_KINDS.find((known) => known === kind) ?? 'lainnya';
}

/** What one of them is called. */
export function arenaUnitNoun(kind: string | null | undefined): string {
  return NOUNS[normalizeArenaKind(kind)] ?? 'Unit';
}

export function arenaScreenTitle(kind: string | null | undefined): string {
  return `Layar ${arenaUnitNoun(kind)}`;
}
