import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** All that the built app is made of, beside the build settings in the environment. */
const PARTS = [
  'index.html',
  'package-lock.json',
  'vite.config.ts',
  'public',
  'scripts/content-policy.ts',
  'scripts/licenses.ts',
  'scripts/offline',
  'src',
];
const SETTINGS_FILES = ['.env', '.env.local', '.env.production', '.env.production.local'];

/** Builds the app into the folder, unless the one there is made of exactly what stands here now. */
export async function buildWhenChanged(outDir) {
  const note = join(outDir, 'made-of.txt');
  const parts = fingerprint();
  // A build empties the folder first, so one that was broken off leaves no note.
  if (existsSync(note) && readFileSync(note, 'utf8') === parts) return false;
  // Under another name React would come with its checks for developers.
  process.env.NODE_ENV = 'production';
  const { build } = await import('vite');
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } });
  writeFileSync(note, parts);
  return true;
}

function fingerprint() {
  const hash = createHash('sha256');
  for (const file of [...PARTS, ...SETTINGS_FILES].flatMap(filesOf)) {
    hash.update(`${file}\0`).update(readFileSync(file)).update('\0');
  }
  const settings = Object.keys(process.env).filter((name) => name.startsWith('VITE_'));
  for (const name of settings.toSorted()) hash.update(`${name}=${process.env[name]}\0`);
  return hash.digest('hex');
}

function filesOf(path) {
  if (!existsSync(path) || path.endsWith('.test.ts')) return [];
  if (!statSync(path).isDirectory()) return [path];
  return readdirSync(path)
    .toSorted()
    .flatMap((name) => filesOf(join(path, name)));
}
