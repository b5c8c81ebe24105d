/*
 * Holds the chosen theme mode and turns it into the dark or light theme on screen. Creation of the
 * store, a new choice and a change of the device setting all pass through `show`, which returns
 * the theme and in the same step writes it to the page, so state and page stay in step. The colour
 * helpers below are pure and fit a user's colour to the theme that is shown.
 */
import { create } from 'zustand';

export type ThemeMode = 'gelap' | 'terang' | 'ikuti';
export type ShownTheme = 'gelap' | 'terang';

const STORAGE_KEY = 'tema_layar';

export const THEME_MODE_OPTIONS: readonly { mode: ThemeMode; name: string; explanation: string }[] = [
  { mode: 'gelap', name: 'Gelap', explanation: 'Nyaman di ruangan remang dan hemat baterai.' },
  { mode: 'terang', name: 'Terang', explanation: 'Lebih terbaca di dekat jendela atau di luar ruangan.' },
  {
    mode: 'ikuti',
    name: 'Ikuti perangkat',
    explanation: 'Mengikuti mode gelap atau terang di setelan Android.',
  },
];

interface ThemeState {
  mode: ThemeMode;
  tampil: ShownTheme;
  pilih: (mode: ThemeMode) => void;
  segarkan: () => void;
}

/**
 * Where `matchMedia` is missing this is undefined, and `ikuti` then shows the light theme.
 */
const deviceTheme = globalThis.matchMedia?.('(prefers-color-scheme: dark)');

export const useThemeStore = create<ThemeState>()((set, get) => ({
  mode: storedMode(),
  tampil: show(storedMode()),
  pilih(mode) {
    try {
      localStorage.setItem(STORAGE_KEY, mode);
    } catch {
      // The choice then holds for this run.
    }
    set({ mode, tampil: show(mode) });
  },
  segarkan() {
    const tampil = show(get().mode);
    // With a fixed mode `show` gives the same theme again, so a device change wakes no subscriber.
    if (tampil !== get().tampil) set({ tampil });
  },
}));

deviceTheme?.addEventListener('change', () => useThemeStore.getState().segarkan());

/** A colour that a user chose, dark enough to be read as text on the light theme. */
export function readableColorForTheme(color: string, theme: ShownTheme): string {
  const hex = /^#([\da-f]{6})$/i.exec(color.trim())?.[1];
  if (theme === 'gelap' || !hex) return color;
  const channels = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  const darkGrey = [17, 24, 39];
  // Mixes in a twentieth more dark grey per step until white behind the text gives a contrast of
  // 4.5, which keeps the colour as near to the chosen one as the steps allow. White passes at step
  // 12: red is 255 - 238 * 12 / 20 = 112.2, and the result is #70747d.
  for (let step = 0; step <= 20; step++) {
    const mixed = channels.map((channel, at) =>
      Math.round(channel + ((darkGrey[at]! - channel) * step) / 20),
    );
    if (1.05 / (luminance(mixed) + 0.05) >= 4.5) return toHex(mixed);
  }
  return toHex(darkGrey);
}

function storedMode(): ThemeMode {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    // An absent or unknown value counts as `gelap`.
    return stored === 'terang' || stored === 'ikuti' ? stored : 'gelap';
  } catch {
    return 'gelap';
  }
}

/** Writes the theme where the styles look for it. */
function show(mode: ThemeMode): ShownTheme {
  const followed = deviceTheme?.matches ? 'gelap' : 'terang';
  const shown = mode === 'ikuti' ? followed : mode;
  const root = globalThis.document?.documentElement;
  if (root) {
    root.dataset.tema = shown;
    // The browser's own bar above the app takes the colour of the screen.
    const table = getComputedStyle(root).getPropertyValue('--color-meja');
    if (table) document.querySelector('meta[name=theme-color]')?.setAttribute('content', table);
  }
  return shown;
}

function luminance(channels: number[]): number {
  const [red, green, blue] = channels.map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function toHex(channels: number[]): string {
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}
