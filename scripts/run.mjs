// Runs a TypeScript module the way the app's own modules run: node scripts/run.mjs scripts/bench.ts
import { resolve } from 'node:path';
import { runnerImport } from 'vite';

const [file, ...args] = process.argv.slice(2);
process.argv = [process.argv[0], resolve(file), ...args];
const { module } = await runnerImport(resolve(file));
await module.default?.();
