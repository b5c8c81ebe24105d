// Runs a TypeScript module the way the app's own modules run: node scripts/run.mjs scripts/bench.ts
import { resolve } from 'node:path';
import { createServer, createServerModuleRunner } from 'vite';

const [file, ...args] = process.argv.slice(2);
process.argv = [process.argv[0], resolve(file), ...args];
const server = await createServer({
  // An app that is open from the development server would lose the packages that it still has to load.
  cacheDir: '.cache/run',
  server: { middlewareMode: true, watch: null, ws: false, hmr: false },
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
