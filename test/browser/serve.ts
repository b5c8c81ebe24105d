import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';
import { WRITER_PAGE } from '../durability/kills';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
  }
}

/** Serves the app to all browser tests. */
export default async function serve(project: TestProject): Promise<() => Promise<void>> {
  const { url, close } = await serveApp('.cache/browser-test');
  project.provide('appUrl', url);
  return close;
}

/** Builds the app as it is shipped, and a page beside it that reaches its database. */
export async function serveApp(outDir: string): Promise<{ url: string; close: () => Promise<void> }> {
  const input = ['index.html', WRITER_PAGE];
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true, rollupOptions: { input } } });
  const server = await preview({ build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
  return { url: server.resolvedUrls!.local[0]!, close: () => server.close() };
}
