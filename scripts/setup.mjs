/**
 * Prepares a fresh clone: installs packages when the lock file has changed and makes the drawing
 * page. With --phone it also installs the fonts of the phone journeys, and with --browser those,
 * Chromium and an emoji font. It uses only Node built-ins, because no package is installed yet.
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

const FONTS = '/usr/share/fonts/truetype';
const forBrowser = process.argv.includes('--browser');
const forPhone = forBrowser || process.argv.includes('--phone');

/** Debian packages, and whether each has to be installed. */
const packages = {
  chromium: forBrowser && !process.env.CHROMIUM && !has('chromium', ['--version']),
  'fonts-noto-color-emoji':
    forBrowser && process.platform === 'linux' && !existsSync(`${FONTS}/noto/NotoColorEmoji.ttf`),
  'fonts-roboto-unhinted':
    forPhone && !hasPhoneFont('roboto/unhinted/RobotoTTF/Roboto-Regular.ttf'),
  'fonts-noto-mono': forPhone && !hasPhoneFont('noto/NotoSansMono-Regular.ttf'),
};
const missing = Object.keys(packages).filter((name) => packages[name]);
if (missing.length > 0) installPackages(missing);

function hasPhoneFont(file) {
  return Boolean(process.env.PHONE_FONTS) || existsSync(`${FONTS}/${file}`);
}

function installPackages(names) {
  if (!has('apt-get', ['--version']) || process.getuid?.() !== 0) {
    console.warn(
      `Please install ${names.join(' and ')}. Elsewhere than on Debian, set CHROMIUM to the ` +
        "browser's path and PHONE_FONTS to a folder with Roboto's files and NotoSansMono-Regular.ttf.",
    );
    return;
  }
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  execFileSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env });
  execFileSync('apt-get', ['install', '-y', '-qq', ...names], { stdio: 'inherit', env });
}
