import { build, preview } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
  }
}

/** Builds the app as it is shipped and serves it for all browser tests. */
export default async function serve(project: TestProject): Promise<() => Promise<void>> {
  const outDir = '.cache/browser-test';
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } });
  const server = await preview({ build: { outDir }, preview: { port: 0, host: '127.0.0.1' } });
  project.provide('appUrl', server.resolvedUrls!.local[0]!);
  return () => server.close();
}
