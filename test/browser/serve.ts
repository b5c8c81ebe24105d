import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';
import { openApp, WITH_DATABASE } from './app';
import { startBusiness } from './business';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
    /** The folder of the built app. */
    appFiles: string;
    /** Where the files of a started business will be, once the browser that starts it is done. */
    businessFiles: string;
  }
}

/** Serves the app to all browser tests. */
export default async function serve(project: TestProject): Promise<() => Promise<void>> {
  // A folder of its own, so that several runs can go on at the same time.
  const outDir = `.cache/browser-test-${process.pid}`;
  const { url, close } = await serveApp(outDir);
  project.provide('appUrl', url);
  project.provide('appFiles', outDir);
  const businessFiles = join(tmpdir(), `sorvena-usaha-${process.pid}`);
  project.provide('businessFiles', businessFiles);
  // Once for all tests that begin on a later day; the tests without a browser run meanwhile.
  const started = openApp(url).then(async ({ page, close: leave }) => {
    await startBusiness(page);
    await leave(businessFiles);
  });
  started.catch((error: unknown) => console.error('The business for the tests could not start:', error));
  return async () => {
    await started.catch(() => {});
    await close();
    for (const folder of [outDir, businessFiles]) await rm(folder, { recursive: true, force: true });
  };
}

export interface ServedApp {
  url: string;
  close: () => Promise<void>;
}

/**
 * Builds the app as it is shipped, with the page that reaches its database beside it, and with the kit's page. It may
 * reach no other central server than the given one.
 */
export async function serveApp(outDir: string, central?: { url: string }): Promise<ServedApp> {
  if (central) process.env.VITE_SERVER_ORIGIN = central.url;
  const input = ['index.html', WITH_DATABASE];
  // Tests and scripts run under another name, which would bundle React with its checks.
  const environment = process.env.NODE_ENV;
  process.env.NODE_ENV = 'production';
  try {
    const define = { 'import.meta.env.DEV': 'true' };
    await build({
      logLevel: 'error',
      define,
      build: { outDir, emptyOutDir: true, rolldownOptions: { input } },
    });
  } finally {
    process.env.NODE_ENV = environment;
  }
  return serveFiles(outDir);
}

/** Serves the built app, with what a host may add to each answer. */
export async function serveFiles(outDir: string, headers: Record<string, string> = {}): Promise<ServedApp> {
  const server = await preview({ build: { outDir }, preview: { port: 0, host: '127.0.0.1', headers } });
  return { url: server.resolvedUrls!.local[0]!, close: () => server.close() };
}
