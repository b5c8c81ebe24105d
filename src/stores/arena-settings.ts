import { useAppStore } from './app.store';

const UNIT_WORDS: Record<string, string> = {
  '': 'Meja',
  billiard: 'Meja',
  tenis_meja: 'Meja',
  futsal: 'Lapangan',
  padel: 'Lapangan',
  badminton: 'Lapangan',
  karaoke: 'Ruang',
  studio_musik: 'Studio',
};

/** Whether this outlet rents out tables or courts, as the server last said. */
export function useArenaEnabled(): boolean {
  return useAppStore((state) => state.settings.arena_outlet_aktif !== '0');
}

export const useArenaScreenVisible = useArenaEnabled;

export function useArenaScreenTitle(): string {
  const kind = useAppStore((state) => state.settings.arena_jenis ?? '');
  return `Layar ${UNIT_WORDS[kind] ?? 'Unit'}`;
}
