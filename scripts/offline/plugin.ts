import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Plugin } from 'vite';

/** Adds the script that keeps the built app in the browser, with the list of its files. */
export function keepsAppOffline(): Plugin {
  return {
    name: 'keeps-app-offline',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const hash = createHash('sha256');
        for (const file of Object.values(bundle)) {
          hash.update(file.fileName).update(file.type === 'chunk' ? file.code : file.source);
        }
        const version = `sorvena-${hash.digest('hex').slice(0, 16)}`;
        const source = await readFile(new URL('./service-worker.js', import.meta.url), 'utf8');
        const facts = `const FILES = ${JSON.stringify(Object.keys(bundle))};\nconst VERSION = '${version}';\n`;
        this.emitFile({ type: 'asset', fileName: 'service-worker.js', source: facts + source });
      },
    },
  };
}
