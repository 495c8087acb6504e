/**
 * Holds the layers: a folder imports only itself and folders before it in the list; the platform
 * is open to all. Also who may import native packages, and where browser globals may stand.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative } from 'node:path';

const LAYERS = [
  ['i18n'],
  ['base'],
  ['crypto'],
  ['model'],
  ['store'],
  ['lock'],
  ['net'],
  ['engine'],
  ['spaces/core'],
  ['ui'],
  [
    'chat',
    'inbox',
    'media',
    'calls',
    'preview',
    'backup',
    'settings',
    'spaces/shell',
    'spaces/ledger',
    'spaces/forms',
    'spaces/draws',
    'spaces/modules',
  ],
  ['app'],
];
const FIRST_SCREEN_LAYER = LAYERS.findIndex((layer) => layer.includes('ui'));
const NATIVE_IN_SCREENS = ['react-native', 'react-native-svg', 'react-native-safe-area-context'];
const BROWSER_GLOBAL =
  /(?<![.\w'"`-])(document|window|localStorage|sessionStorage|navigator|indexedDB)\.(?=\w)/;

const rankOf = (file) =>
  LAYERS.findIndex((layer) => layer.some((folder) => file.startsWith(`${folder}/`)));
const isTest = (file) => /\.test\.tsx?$/.test(file);
const isWeb = (file) => /\.web\.tsx?$/.test(file);

function* sources(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* sources(path);
    else if (/\.tsx?$/.test(entry.name)) yield path;
  }
}

function importProblem(file, target) {
  if (target.startsWith('.')) {
    const to = relative('src', normalize(join(dirname(join('src', file)), target)));
    if (to.startsWith('..')) return isTest(file) ? null : `leaves src (${target})`;
    if (file.startsWith('platform/')) {
      return to.startsWith('platform/') ? null : `the platform knows nothing of the app (${to})`;
    }
    if (to.startsWith('platform/')) return null;
    if (rankOf(to) < 0) return `"${to}" is in no layer`;
    const sameFolder = to.split('/')[0] === file.split('/')[0];
    return rankOf(to) > rankOf(file) && !sameFolder ? `reaches up to "${to}"` : null;
  }
  if (file.startsWith('platform/') || file.startsWith('app/entry') || isTest(file)) return null;
  if (/^(expo|react-native)/.test(target)) {
    const isScreen = rankOf(file) >= FIRST_SCREEN_LAYER;
    if (!isScreen) return `knows no screen, yet imports "${target}"`;
    if (!NATIVE_IN_SCREENS.includes(target)) return `native package "${target}" outside platform/`;
  }
  return null;
}

const problems = [];
for (const path of sources('src')) {
  const file = relative('src', path);
  const text = readFileSync(path, 'utf8');
  if (rankOf(file) < 0 && !file.startsWith('platform/')) problems.push(`${file}: in no layer`);
  for (const [, target] of text.matchAll(/(?:from|import|import\()\s*['"]([^'"]+)['"]/g)) {
    const problem = importProblem(file, target);
    if (problem) problems.push(`${file}: ${problem}`);
  }
  if (isWeb(file) || isTest(file)) continue;
  text.split('\n').forEach((line, index) => {
    const code = line.replace(/\/\/.*|^\s*\*.*/, '');
    const match = code.match(BROWSER_GLOBAL);
    if (match) problems.push(`${file}:${index + 1}: "${match[1]}" stands only in *.web files`);
  });
}
for (const problem of problems) console.error(problem);
console.log(`layers: ${problems.length} problems`);
process.exit(problems.length === 0 ? 0 : 1);
