import { rm } from 'node:fs/promises';
import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
  }
}

/** The app in a page that reaches its database, relative to its address. */
export const WITH_DATABASE = 'test/browser/with-database.html';

/** Serves the app to all browser tests. */
export default async function serve(project: TestProject): Promise<() => Promise<void>> {
  // A folder of its own, so that several runs can go on at the same time.
  const outDir = `.cache/browser-test-${process.pid}`;
  const { url, close } = await serveApp(outDir);
  project.provide('appUrl', url);
  return async () => {
    await close();
    await rm(outDir, { recursive: true, force: true });
  };
}

/** Builds the app as it is shipped, with the page that reaches its database beside it. */
export async function serveApp(outDir: string): Promise<{ url: string; close: () => Promise<void> }> {
  const input = ['index.html', WITH_DATABASE];
  // Tests and scripts run under another name, which would bundle React with its checks.
  const environment = process.env.NODE_ENV;
  process.env.NODE_ENV = 'production';
  try {
    await build({ logLevel: 'error', build: { outDir, emptyOutDir: true, rollupOptions: { input } } });
  } finally {
    process.env.NODE_ENV = environment;
  }
  const server = await preview({ build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
  return { url: server.resolvedUrls!.local[0]!, close: () => server.close() };
}
