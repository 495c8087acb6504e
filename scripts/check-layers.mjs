/**
 * Checks the order of the folders: each imports only from itself and from those before it.
 * Also checks who may import native packages and the browser's files.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

/**
 * Folders in the same row don't import each other. Any folder may import `platform`, which imports
 * none.
 */
const LAYERS = [
  ['base'],
  ['i18n'],
  ['crypto'],
  ['model'],
  ['store'],
  ['lock'],
  ['net'],
  ['engine'],
  ['spaces/core'],
  ['ui'],
  ['media'],
  ['preview', 'people', 'backup'],
  ['calls', 'chatSettings'],
  ['chat'],
  ['inbox'],
  ['spaces/kit'],
  ['spaces/notes', 'spaces/forms', 'spaces/draws', 'spaces/modules'],
  ['spaces/ledger'],
  ['spaces/shell'],
  ['settings'],
  ['app'],
];
/**
 * Matches the start of a name, so `expo` also covers `expo-camera`, while plain `react` stays
 * free.
 */
const NATIVE_PACKAGE = /^(expo|react-native|@expo\/|@react-native\/|@livekit\/|livekit-client)/;
/**
 * Compared as whole names, unlike the pattern above: a path inside one of these packages is
 * refused.
 */
const NATIVE_IN_SCREENS = ['react-native', 'react-native-svg', 'react-native-safe-area-context'];
const IMPORT =
  /\b(?:from|import|import\(|require\()\s*(?:\/\*[^*]*\*\/\s*)?(['"`])(?<target>.+?)\1/g;

/**
 * The slash keeps `chat` from claiming files in `chatSettings/`. It also means that a bare
 * `#/store` belongs to no folder.
 */
const folderOf = (file) => LAYERS.flat().find((folder) => file.startsWith(`${folder}/`));
/**
 * A smaller rank comes earlier: `base/` has 0 and `ui/` has 9. Files outside the rows, `platform/`
 * included, get -1.
 */
const rankOf = (file) => LAYERS.findIndex((layer) => layer.includes(folderOf(file)));
const isScreen = (file) => rankOf(file) >= rankOf('ui/') && !file.startsWith('preview/readers/');
const isEntry = (file) => file.startsWith('app/entry');
const isTest = (file) => /\.test\.tsx?$/.test(file);
const isWeb = (file) => /\.web\.tsx?$/.test(file);

function* sources(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* sources(path);
    else if (/\.tsx?$/.test(entry.name)) yield path;
  }
}

/**
 * Both paths are relative to `src`, and the order of the checks matters: `platform/` has no rank,
 * so it must be settled before ranks are compared.
 */
function folderProblem(file, to) {
  if (file.startsWith('platform/') && to.startsWith('../assets/')) return null;
  if (to.startsWith('..')) return isTest(file) || isEntry(file) ? null : `leaves src (${to})`;
  if (to.startsWith('platform/')) return null;
  if (file.startsWith('platform/')) return `the platform imports the app (${to})`;
  if (rankOf(to) < 0) return `"${to}" is in no layer`;
  // Ranks alone would miss this: `preview/readers/` counts as logic but ranks 11, above `ui` with
  // 9.
  if (!isScreen(file) && isScreen(to)) return `logic imports the screen code "${to}"`;
  // Neighbours in a row have equal ranks, so `people` importing `backup` fails here.
  if (folderOf(to) === folderOf(file) || rankOf(to) < rankOf(file)) return null;
  return `imports "${to}", which doesn't come before it`;
}

function packageProblem(file, name) {
  if (file.startsWith('platform/') || isEntry(file) || isTest(file)) return null;
  if (!NATIVE_PACKAGE.test(name)) return null;
  if (!isScreen(file)) return `logic imports "${name}"`;
  return NATIVE_IN_SCREENS.includes(name) ? null : `native package "${name}" outside platform/`;
}

function importProblem(file, target) {
  if (/\.web$/.test(target) && !isWeb(file) && !isTest(file)) return `imports "${target}"`;
  if (target.startsWith('#/')) return folderProblem(file, target.slice(2));
  // `#test/spaceSeed` becomes `../test/spaceSeed`, which counts as leaving `src`.
  if (target.startsWith('#')) return folderProblem(file, `../${target.slice(1)}`);
  if (!target.startsWith('.')) return packageProblem(file, target);
  const to = join(dirname(file), target);
  // From `chat/row.ts`, `../ui/button` must be written `#/ui/button`, but `../../assets/x` really
  // leaves `src` and goes on to the folder check.
  if (target.startsWith('..') && !to.startsWith('..')) return `write "#/${to}" for "${target}"`;
  return folderProblem(file, to);
}

const problems = [];
// The path is relative to the working directory, so the script has to run from the root of the
// repository.
for (const path of sources('src')) {
  const file = relative('src', path);
  const text = readFileSync(path, 'utf8');
  if (rankOf(file) < 0 && !file.startsWith('platform/')) problems.push(`${file}: in no layer`);
  for (const { groups } of text.matchAll(IMPORT)) {
    const problem = importProblem(file, groups.target);
    if (problem) problems.push(`${file}: ${problem}`);
  }
}
for (const problem of problems) console.error(problem);
console.log(`layers: ${problems.length} problems`);
process.exit(problems.length === 0 ? 0 : 1);
