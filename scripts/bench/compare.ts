import { execFileSync, fork } from 'node:child_process';
import { cpSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { at, type Figure } from './tell';

const ROUNDS = 3;

interface Build {
  name: string;
  folder: string;
  /** What each line of the bench has told so far. */
  taken: Map<string, number[]>;
}

/** Machines differ from minute to minute: both builds play in turn, and only their ratio counts. */
export async function compareBuilds(commit: string, part?: string): Promise<void> {
  const other = join(mkdtempSync(join(tmpdir(), 'sorvena-bench-')), 'build');
  // Whoever breaks it off ends the build that plays, and the folder still goes.
  process.once('SIGINT', () => {});
  try {
    git('worktree', 'add', '--quiet', '--detach', other, commit);
    bringPackages(other);
    // Both are measured alike.
    for (const path of ['scripts/bench', 'scripts/bench.ts']) {
      rmSync(join(other, path), { recursive: true });
      cpSync(path, join(other, path), { recursive: true });
    }
    const builds: Build[] = [
      { name: commit.slice(0, 10), folder: other, taken: new Map() },
      { name: 'this build', folder: process.cwd(), taken: new Map() },
    ];
    for (let round = 1; round <= ROUNDS; round += 1) {
      // What comes second may meet a warmer machine.
      for (const { name, folder, taken } of round % 2 === 1 ? builds : builds.toReversed()) {
        console.info(`Round ${round} of ${ROUNDS}: ${name} …`);
        for (const { what, value } of await play(folder, part)) {
          taken.set(what, [...(taken.get(what) ?? []), value]);
        }
      }
    }
    tellBoth(builds);
  } finally {
    git('worktree', 'remove', '--force', other);
    rmSync(join(other, '..'), { recursive: true, force: true });
  }
}

function bringPackages(other: string): void {
  const lock = 'package-lock.json';
  if (readFileSync(lock, 'utf8') === readFileSync(join(other, lock), 'utf8')) {
    symlinkSync(resolve('node_modules'), join(other, 'node_modules'));
  } else {
    execFileSync('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'], { cwd: other, stdio: 'inherit' });
  }
}

function play(folder: string, part?: string): Promise<Figure[]> {
  const figures: Figure[] = [];
  const words = ['scripts/bench.ts', ...(part ? [part] : [])];
  const playing = fork('scripts/run.mjs', words, {
    cwd: folder,
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  playing.on('message', (figure: Figure) => figures.push(figure));
  return new Promise((done, fail) => {
    playing.once('error', fail);
    playing.once('close', (code) => {
      if (code === 0) done(figures);
      else fail(new Error(`The bench has failed in ${folder}.`));
    });
  });
}

function tellBoth([before, now]: readonly Build[]): void {
  const column = (text: string) => text.padStart(12);
  console.info(`\n${''.padEnd(56)}${[before!.name, now!.name, 'ratio'].map(column).join('')}`);
  for (const [what, taken] of now!.taken) {
    const [one, other] = [at(before!.taken.get(what) ?? [], 0.5), at(taken, 0.5)];
    const shown = [one.toFixed(1), other.toFixed(1), `${(other / one).toFixed(2)} ×`];
    console.info(`${what.padEnd(56)}${shown.map(column).join('')}`);
  }
}

function git(...words: string[]): void {
  execFileSync('git', words, { stdio: ['ignore', 'ignore', 'inherit'] });
}
