import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { limitsContent } from './scripts/content-policy.ts';
import { completesLicenses, LICENSES_FILE } from './scripts/licenses.ts';
import { LongestFirst } from './scripts/longest-first.ts';
import { keepsAppOffline } from './scripts/offline/plugin.ts';
import { FEW_FILES } from './scripts/screen-files.ts';
import { FOR_SHORT_LIVES } from './scripts/short-lives.ts';

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url));

export default defineConfig({
  plugins: [react(), tailwindcss(), completesLicenses(), keepsAppOffline(LICENSES_FILE), limitsContent()],
  resolve: { alias: { '@': path('./src'), '#test': path('./test') } },
  // The engine finds its WebAssembly file beside its own module.
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  worker: { format: 'es' },
  build: {
    target: 'es2023',
    chunkSizeWarningLimit: 700,
    license: { fileName: LICENSES_FILE },
    rolldownOptions: {
      output: { codeSplitting: FEW_FILES },
      // Code that is only wanted later may stand in a file that is there before.
      checks: { ineffectiveDynamicImport: false },
    },
  },
  // The browser keeps data and offline copy by port: those of the app in use aren't for the development server.
  preview: { port: 5173 },
  server: { port: 5180 },
  test: {
    // Files share a worker's modules, and with them the migrated database. Each test opens its own copy.
    isolate: false,
    // What one test has put in place is gone for the next, whichever file that stands in.
    restoreMocks: true,
    unstubEnvs: true,
    sequence: { sequencer: LongestFirst },
    // Only what hangs ends here: a busy machine takes ten times as long as an idle one.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    teardownTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'test/central-server/**/*.test.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'simulation',
          include: ['test/simulation/**/*.test.ts'],
          execArgv: FOR_SHORT_LIVES,
          // One test plays many days.
          testTimeout: 1_200_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['test/browser/**/*.test.ts'],
          globalSetup: ['test/browser/serve.ts'],
          // After the others: a machine busy with those answers browsers too slowly.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
