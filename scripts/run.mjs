// Runs a TypeScript module the way the app's own modules run: node scripts/run.mjs scripts/paper.ts
// With --browser before it, the module finds in CHROMIUM_PATH which one to drive.
import './node-version.mjs';
import { resolve } from 'node:path';

const { createServer, createServerModuleRunner } = await import('vite');
const needsBrowser = process.argv[2] === '--browser';
const [file, ...args] = process.argv.slice(needsBrowser ? 3 : 2);
if (needsBrowser) {
  const { findChromium } = await import('./install.mjs');
  process.env.CHROMIUM_PATH = await findChromium();
}
process.argv = [process.argv[0], resolve(file), ...args];
const server = await createServer({
  // An app that is open from the development server would lose the packages that it still has to load.
  cacheDir: '.cache/run',
  // `watch: null` is lost beside the `server` of vite.config.ts: each run would watch thousands of files.
  server: { middlewareMode: true, watch: { ignored: () => true }, ws: false, hmr: false },
  optimizeDeps: { noDiscovery: true },
  logLevel: 'warn',
  appType: 'custom',
});
const runner = createServerModuleRunner(server.environments.ssr, { hmr: false });
try {
  const { default: main } = await runner.import(resolve(file));
  await main?.();
} finally {
  await runner.close();
  await server.close();
}
