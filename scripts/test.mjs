/**
 * `npm test`: everything that must hold before a change lands. The quick checks run side by side,
 * the browser journeys after them, since both want the whole machine.
 */
import { spawn } from 'node:child_process';

const quick = [
  ['types (phone)', 'tsc', ['--noEmit', '-p', 'tsconfig.json']],
  ['types (browser)', 'tsc', ['--noEmit', '-p', 'tsconfig.web.json']],
  ['format and lint', 'biome', ['check', '--error-on-warnings', '.']],
  ['layers', 'node', ['scripts/check-layers.mjs']],
];
const slow = [
  ['unit tests', 'vitest', ['run']],
  ['phone journeys', 'vitest', ['run', '--config', 'test/phone/vitest.config.ts']],
  ['browser journeys', 'playwright', ['test']],
];

function run([name, command, args]) {
  return new Promise((resolve) => {
    const started = Date.now();
    const child = spawn(command, args, {
      env: { ...process.env, PATH: `node_modules/.bin:${process.env.PATH}`, FORCE_COLOR: '0' },
    });
    let output = '';
    child.stdout.on('data', (chunk) => {
      output += chunk;
    });
    child.stderr.on('data', (chunk) => {
      output += chunk;
    });
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      if (output.trim()) console.log(output.trimEnd());
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)\n`);
      resolve(code === 0);
    });
  });
}

const results = await Promise.all(quick.map(run));
for (const step of slow) results.push(await run(step));
const failed = results.filter((passed) => !passed).length;
console.log(`${results.length - failed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);
