import { readFile } from 'node:fs/promises';
import type { Plugin } from 'vite';

/** Names the packages in the built app, with their licences. The app itself never loads it. */
export const LICENSES_FILE = 'licenses.md';

/** What the build doesn't find there: the engine comes with its worker, and these rules open the styles. */
const LEFT_OUT = { '@sqlite.org/sqlite-wasm': 'LICENSE.md', tailwindcss: 'LICENSE' };
/** Inside another package's WebAssembly. */
const ENCLOSED =
  '## zxing-cpp (Apache-2.0), within zxing-wasm\n\nIts licence is the Apache License 2.0 above.\n';

export function completesLicenses(): Plugin {
  return {
    name: 'completes-licenses',
    apply: 'build',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const file = bundle[LICENSES_FILE];
        if (file?.type !== 'asset') return;
        const notices = Object.entries(LEFT_OUT).map(async ([name, text]) => {
          const read = (part: string) => readFile(`node_modules/${name}/${part}`, 'utf8');
          const { version, license } = JSON.parse(await read('package.json')) as Record<string, string>;
          return `## ${name} - ${version} (${license})\n\n${await read(text)}`;
        });
        file.source = [file.source, ...(await Promise.all(notices)), ENCLOSED].join('\n');
      },
    },
  };
}
