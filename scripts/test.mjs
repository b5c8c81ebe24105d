// Everything that must hold before a change lands, closing with the count of tests. With words behind it, only the
// tests whose path has one of them.
import './node-version.mjs';
import { spawn } from 'node:child_process';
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
const failed = [];
// Each alone leaves most of the machine idle. They speak in turn.
const checked = wanted.length > 0 ? [] : checks.map((step) => run(step, 'pipe'));
for (const [index, ended] of checked.entries()) await judge(checks[index], ended);
await judge(tests, run(tests, 'inherit'));

const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
if (failed.length > 0)
  console.error(`\nFailed: ${failed.map((step) => step.slice(0, 2).join(' ')).join(', ')}`);
console.info(`\n${numPassedTests} passed, ${numFailedTests} failed`);
process.exitCode = failed.length > 0 ? 1 : 0;

async function judge(step, ended) {
  console.info(`\n> ${step.join(' ')}`);
  const { status, said } = await ended;
  process.stdout.write(said);
  if (status !== 0) failed.push(step);
}

function run([command, ...args], output) {
  const call = command === 'node' ? ['node', args] : ['npx', ['--no-install', command, ...args]];
  const program = spawn(...call, { stdio: ['inherit', output, output], env });
  const said = [];
  for (const stream of [program.stdout, program.stderr]) stream?.on('data', (part) => said.push(part));
  return new Promise((resolve, reject) => {
    program.on('error', reject);
    program.on('close', (status) => resolve({ status, said: Buffer.concat(said) }));
  });
}
