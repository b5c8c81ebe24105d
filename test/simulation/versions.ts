import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { databaseImage, openFileDatabase } from '#test/database';
import { prepareStart } from './business';
import { compileApp } from './program';
import type { Stage } from './simulation';
import type { World } from './tablet';

/** What a tablet of the business runs, and its data on the morning of the day. */
export interface Version extends Pick<World, 'program' | 'schema' | 'newer'> {
  image: Uint8Array;
}

/** A business that is going over to this version of the app from that of the commit. */
export async function prepareUpgrade(commit: string): Promise<Stage> {
  const newer = await compileApp();
  const program = await compileApp(sourcesOf(commit));
  const start = await prepareStart(program);
  return {
    program: newer,
    schema: new Map(),
    start: {
      ...start,
      image: await upgraded(start.image),
      newShop: await upgraded(start.newShop),
      branch: { ...start.branch, image: await upgraded(start.branch.image) },
    },
    older: {
      program,
      schema: new Map(),
      image: start.image,
      // Until they are upgraded, their tables are others than those of the new tablets.
      newer: { program: newer, schema: new Map() },
    },
  };
}

/** Half of the tablets have the older version, until they are started again. */
export function versionOf({ program, schema, start, older }: Stage, seed: number, tablet: number): Version {
  const isOlder = (Math.floor(seed / 7) + tablet) % 2 === 0;
  return (isOlder && older) || { program, schema, image: start.image };
}

/** They use the packages of today. */
export function sourcesOf(commit: string): string {
  const folder = fileURLToPath(new URL(`../../.cache/versions/${commit}`, import.meta.url));
  if (!existsSync(folder)) {
    const archive = execFileSync('git', ['archive', commit, 'src'], { maxBuffer: Infinity });
    mkdirSync(folder, { recursive: true });
    execFileSync('tar', ['-x', '-C', folder], { input: archive });
  }
  return `${folder}/src`;
}

async function upgraded(image: Uint8Array): Promise<Uint8Array> {
  await openFileDatabase(image);
  return databaseImage();
}
