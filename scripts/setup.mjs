/**
 * Prepares a fresh clone: installs packages when the lock file has changed, makes the drawing page,
 * and with --browser installs Chromium and an emoji font. It uses only Node built-ins, because no
 * package is installed yet.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';

const stamp = 'node_modules/.installed';
const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
const installed = existsSync(stamp) ? readFileSync(stamp, 'utf8') : '';

if (installed !== lock) {
  execFileSync('npm', ['ci', '--no-fund', '--no-audit'], { stdio: 'inherit' });
  mkdirSync('node_modules', { recursive: true });
  writeFileSync(stamp, lock);
}

await import('./make-drawing-page.mjs');

const has = (command, args) => spawnSync(command, args, { stdio: 'ignore' }).status === 0;

if (process.argv.includes('--browser')) {
  const missing = [];
  if (!process.env.CHROMIUM && !has('chromium', ['--version'])) missing.push('chromium');
  if (
    process.platform === 'linux' &&
    !existsSync('/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf')
  )
    missing.push('fonts-noto-color-emoji');
  if (missing.length > 0) installPackages(missing);
}

function installPackages(names) {
  if (!has('apt-get', ['--version']) || process.getuid?.() !== 0) {
    console.warn(`Please install ${names.join(' and ')}, or set CHROMIUM to the browser's path.`);
    return;
  }
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  execFileSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env });
  execFileSync('apt-get', ['install', '-y', '-qq', ...names], { stdio: 'inherit', env });
}
