import { Moon, Sun, TabletSmartphone } from 'lucide-react';
import type { ReactNode } from 'react';
import { THEME_MODE_OPTIONS, useThemeStore, type ThemeMode } from '@/stores/theme.store';
import { SegmentedChoice } from './ui/SegmentedChoice';

const ICONS: Record<ThemeMode, ReactNode> = {
  gelap: <Moon />,
  terang: <Sun />,
  ikuti: <TabletSmartphone />,
};

export function ThemeModePicker() {
  const { mode, pilih } = useThemeStore();
  return (
    <div className="w-full max-w-135">
      <p className="mb-1 text-label text-tinta-2">Mode layar</p>
      <SegmentedChoice
        label="Mode layar"
        value={mode}
        onChange={pilih}
        options={THEME_MODE_OPTIONS.map(({ mode: id, name }) => ({ id, label: name, icon: ICONS[id] }))}
      />
      <p className="mt-1 text-kecil text-tinta-2">
        {THEME_MODE_OPTIONS.find((option) => option.mode === mode)?.explanation}
      </p>
    </div>
  );
}
