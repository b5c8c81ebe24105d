import type { ArenaKind } from '@/lib/arena/unit-kinds';

/** Of the plate with a unit's number: the colour tells the kind at a glance. */
export const UNIT_KIND_COLOURS = {
  billiard: { plate: '#f8f5ec', digits: '#111111' },
  ps: { plate: '#a68cff', digits: '#140c33' },
  futsal: { plate: '#c8ff5a', digits: '#142400' },
  padel: { plate: '#efff5c', digits: '#1d2600' },
  karaoke: { plate: '#ff7ad9', digits: '#3a0b33' },
  badminton: { plate: '#7ef5d6', digits: '#04302a' },
  tenis_meja: { plate: '#ff9f43', digits: '#3a1a00' },
  simulator: { plate: '#ff6b6b', digits: '#2a0505' },
  studio_musik: { plate: '#ffd84a', digits: '#2e2400' },
  lainnya: { plate: '#f8f5ec', digits: '#111111' },
} as const satisfies Record<ArenaKind, { plate: string; digits: string }>;
