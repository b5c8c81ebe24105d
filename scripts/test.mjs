// Everything that must hold before a change lands, closing with the count of tests. With words behind it, only the
// tests whose path has one of them.
import './node-version.mjs';
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findChromium, installPackages } from './install.mjs';

installPackages();
const env = { ...process.env, CHROMIUM_PATH: await findChromium() };
const folder = mkdtempSync(join(tmpdir(), 'sorvena-'));
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
const report = join(folder, 'tests.json');

const wanted = process.argv.slice(2);
const tests = ['vitest', 'run', '--reporter=default', '--reporter=json', `--outputFile=${report}`, ...wanted];
const checks = [
  // Before the types, which would only say that rows have other columns.
  ['node', 'scripts/run.mjs', 'scripts/generate-rows.ts', '--check'],
  ['oxfmt', '--check'],
  ['oxlint'],
  ['tsc'],
  ['vite', 'build', '--logLevel', 'warn'],
];
const steps = wanted.length > 0 ? [tests] : [...checks, tests];
const failed = steps.filter(([command, ...args]) => {
  console.info(`\n> ${[command, ...args].join(' ')}`);
  const call = command === 'node' ? ['node', args] : ['npx', ['--no-install', command, ...args]];
  return spawnSync(call[0], call[1], { stdio: 'inherit', env }).status !== 0;
});

const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
if (failed.length > 0)
  console.error(`\nFailed: ${failed.map((step) => step.slice(0, 2).join(' ')).join(', ')}`);
console.info(`\n${numPassedTests} passed, ${numFailedTests} failed`);
process.exitCode = failed.length > 0 ? 1 : 0;
