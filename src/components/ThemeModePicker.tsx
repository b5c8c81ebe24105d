import { Moon, Sun, TabletSmartphone, type LucideIcon } from 'lucide-react';
import { THEME_MODE_OPTIONS, useThemeStore, type ThemeMode } from '@/stores/theme.store';
import { SegmentedChoice } from './ui/SegmentedChoice';

const ICONS: Record<ThemeMode, LucideIcon> = { gelap: Moon, terang: Sun, ikuti: TabletSmartphone };

export function ThemeModePicker() {
  const { mode, pilih } = useThemeStore();
  return (
    <div className="w-full max-w-135">
      <p className="mb-1 text-label text-tinta-2">Mode layar</p>
      <SegmentedChoice
        label="Mode layar"
        nilai={mode}
        onUbah={pilih}
        pilihan={THEME_MODE_OPTIONS.map(({ mode: id, name }) => ({ id, label: name, Ikon: ICONS[id] }))}
      />
      <p className="mt-1 text-kecil text-tinta-2">
        {THEME_MODE_OPTIONS.find((option) => option.mode === mode)?.explanation}
      </p>
    </div>
  );
}
