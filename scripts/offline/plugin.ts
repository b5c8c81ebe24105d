import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Plugin } from 'vite';

/** Adds the script that keeps the built app in the browser, with the list of its files but one. */
export function keepsAppOffline(unneeded: string): Plugin {
  return {
    name: 'keeps-app-offline',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const files = Object.values(bundle).filter(({ fileName }) => fileName !== unneeded);
        const source = await readFile(new URL('./service-worker.js', import.meta.url), 'utf8');
        const hash = createHash('sha256').update(source);
        for (const file of files) {
          hash.update(file.fileName).update(file.type === 'chunk' ? file.code : file.source);
        }
        const version = `sorvena-${hash.digest('hex').slice(0, 16)}`;
        const facts = `const FILES = ${JSON.stringify(files.map(({ fileName }) => fileName))};\nconst VERSION = '${version}';\n`;
        this.emitFile({ type: 'asset', fileName: 'service-worker.js', source: facts + source });
      },
    },
  };
}
