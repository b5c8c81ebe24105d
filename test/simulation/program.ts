import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import { build, type Plugin, type Rollup } from 'vite';
import type * as Entry from './entry';

export type App = typeof Entry;
/** What a tablet's app finds around it. Whatever isn't named here is Node's own. */
export type Surroundings = Record<string, unknown>;

export type Program = (surroundings: Surroundings) => App;

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url));

/** The app in one piece. Each call starts it anew, with a memory, a clock and a network of its own. */
export async function compileApp(sources = path('../../src')): Promise<Program> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': sources, '#test': path('..') } },
    plugins: [offersWhatIsThere(sources)],
    ssr: { noExternal: true },
    build: {
      ssr: path('./entry.ts'),
      write: false,
      minify: false,
      sourcemap: 'inline',
      rollupOptions: { shimMissingExports: true, output: { format: 'cjs', codeSplitting: false } },
    },
  } as Parameters<typeof build>[0])) as Rollup.RollupOutput;
  const require = createRequire(import.meta.url);
  const compiled = new Map<string, (...values: unknown[]) => App>();
  return (surroundings) => {
    const names = Object.keys(surroundings);
    const key = names.join();
    let start = compiled.get(key);
    if (!start) {
      const code = `(function (exports, require, ${key}) {${output[0].code}\n; return exports; })`;
      start = new Script(code, { filename: 'tablet.js' }).runInThisContext() as (...values: unknown[]) => App;
      compiled.set(key, start);
    }
    return start({}, require, ...Object.values(surroundings));
  };
}

/** An older version of the app may lack some of what simulated cashiers use. */
function offersWhatIsThere(sources: string): Plugin {
  const hasModule = (name: string) => existsSync(`${sources}/${name}.ts`);
  return {
    name: 'offers-what-is-there',
    transform: (code, id) =>
      id.endsWith('/simulation/entry.ts')
        ? code.replace(/^export [^;]* from ['"]@\/([^'"]+)['"];$/gm, (line, name: string) =>
            hasModule(name) ? line : '',
          )
        : null,
  };
}

export function sha256(bytes: ArrayBuffer | Uint8Array): ArrayBuffer {
  const hash = createHash('sha256').update(new Uint8Array(bytes)).digest();
  return new Uint8Array(hash).buffer;
}
