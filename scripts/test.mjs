/**
 * `npm test`: everything that must pass before a change lands. The test runners each use the whole
 * machine, so they run one after another; the static checks run beside the first of them.
 *
 * `npm run check` runs the static checks and only those unit tests that import a file with
 * uncommitted changes. `npm run check main` also counts the changes committed since that branch.
 */
import { execFileSync, spawn } from 'node:child_process';

const [mode, since = 'HEAD'] = process.argv.slice(2);

const quick = [
  ['types (phone)', 'tsc', ['--noEmit', '-p', 'tsconfig.json']],
  ['types (browser)', 'tsc', ['--noEmit', '-p', 'tsconfig.web.json']],
  ['format and lint', 'biome', ['check', '--error-on-warnings', '.']],
  ['layers', 'node', ['scripts/check-layers.mjs']],
];
const all = [
  ['unit tests', 'vitest', ['run']],
  ['phone journeys', 'vitest', ['run', '--config', 'test/phone/vitest.config.ts']],
  ['browser journeys', 'playwright', ['test']],
];
const slow = mode === '--changed' ? [['unit tests of the change', 'vitest', testsOfChange()]] : all;

function testsOfChange() {
  const git = (...args) =>
    execFileSync('git', args, { encoding: 'utf8' }).split('\n').filter(Boolean);
  const files = [
    ...git('diff', '--name-only', '--merge-base', since),
    ...git('ls-files', '--others', '--exclude-standard'),
  ];
  // Nearly every test imports the catalogs, but a new text can only break the tests of the catalogs.
  const sources = files.map((file) => {
    return file.startsWith('src/i18n/catalogs/') ? 'src/i18n/catalogs.test.ts' : file;
  });
  // The soak takes longer than all other tests of the engine together.
  return ['related', '--run', '--exclude=test/soak/**', ...sources];
}

/** The lines in which Vitest and Playwright count their tests. */
const COUNTS = /^\s*(No test files found|Test Files|Tests|\d+ (passed|skipped))\b/;
/** A journey passed only on its second try. */
const FLAKY = /^\s*\d+ flaky\b/;

const env = {
  ...process.env,
  PATH: `node_modules/.bin:${process.env.PATH}`,
  NO_COLOR: '1',
  VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
};

/** Prints the whole output of a failed or flaky step, and only the counts of the others. */
function run([name, command, args]) {
  return new Promise((resolve) => {
    const started = Date.now();
    const child = spawn(command, args, { env });
    const chunks = [];
    child.stdout.on('data', (chunk) => chunks.push(chunk));
    child.stderr.on('data', (chunk) => chunks.push(chunk));
    child.on('error', (error) => chunks.push(Buffer.from(error.message)));
    child.on('close', (code) => {
      const passed = code === 0;
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      const lines = Buffer.concat(chunks).toString().trimEnd().split('\n');
      const isClean = passed && !lines.some((line) => FLAKY.test(line));
      const verdict = isClean ? 'ok    ' : passed ? 'FLAKY ' : 'FAILED';
      const shown = isClean ? lines.filter((line) => COUNTS.test(line)) : lines;
      console.log([`${verdict} ${name} (${seconds} s)`, ...shown].join('\n'));
      resolve({ name, passed });
    });
  });
}

const staticChecks = Promise.all(quick.map(run));
const results = [];
for (const step of slow) results.push(await run(step));
results.push(...(await staticChecks));

const failed = results.filter(({ passed }) => !passed).map(({ name }) => name);
if (failed.length > 0) {
  console.log(`\nFailed: ${failed.join(', ')}`);
  process.exitCode = 1;
}
