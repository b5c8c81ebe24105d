import { LayoutGrid, Rows3 } from 'lucide-react';
import { create } from 'zustand';
import { IconButton } from '@/components/ui/IconButton';

const DENSITY_KEY = 'sv_menu_density';

/** Rows instead of photo cards. */
export const useIsMenuCompact = create<{ isCompact: boolean }>()(() => ({ isCompact: readChoice() }));

export function DensityButtons() {
  const isCompact = useIsMenuCompact((menu) => menu.isCompact);
  return (
    <span className="flex shrink-0 gap-2">
      <IconButton
        label="Tampilan kartu foto"
        icon={<LayoutGrid />}
        pressed={!isCompact}
        onClick={() => choose('photo')}
      />
      <IconButton
        label="Tampilan daftar kompak"
        icon={<Rows3 />}
        pressed={isCompact}
        onClick={() => choose('compact')}
      />
    </span>
  );
}

function readChoice(): boolean {
  const chosen = localStorage.getItem(DENSITY_KEY);
  // A phone shows twice as many rows as cards.
  return chosen ? chosen === 'compact' : window.innerWidth < 640;
}

function choose(density: 'photo' | 'compact'): void {
  useIsMenuCompact.setState({ isCompact: density === 'compact' });
  try {
    localStorage.setItem(DENSITY_KEY, density);
  } catch {
    // The choice then holds for this visit.
  }
}
