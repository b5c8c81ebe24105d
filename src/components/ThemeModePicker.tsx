import { THEME_MODE_OPTIONS, useThemeStore } from '@/stores/theme.store';
import { SegmentedChoice } from './ui/SegmentedChoice';

export function ThemeModePicker() {
  const { mode, pilih } = useThemeStore();
  return (
    <div className="w-full max-w-110">
      <p className="mb-1 text-label text-tinta-2">Mode layar</p>
      <SegmentedChoice
        label="Mode layar"
        nilai={mode}
        onUbah={pilih}
        pilihan={THEME_MODE_OPTIONS.map((option) => ({ id: option.mode, label: option.name }))}
      />
      <p className="mt-1 text-kecil text-tinta-2">
        {THEME_MODE_OPTIONS.find((option) => option.mode === mode)?.explanation}
      </p>
    </div>
  );
}
