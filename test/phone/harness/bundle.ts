/** Builds and loads Metro's Android release bundles, and maps their stack traces to source files. */
import { execFile } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { SourceMap, type SourceMapping } from 'node:module';
import { resolve } from 'node:path';
import { promisify } from 'node:util';
import { Script } from 'node:vm';

export const BUNDLE_FOLDER = 'dist/phone';
/**
 * The folder is spelled out again here, so it must change together with `BUNDLE_FOLDER`. `\w+`
 * matches only letters, digits and underscores, so positions in a bundle named with a hyphen stay
 * unmapped.
 */
const POSITION = /dist\/phone\/(\w+)\.js:(\d+):(\d+)/g;

const pathOf = (name: string) => `${BUNDLE_FOLDER}/${name}.js`;

export async function buildBundle(entry: string, name: string): Promise<void> {
  // Metro caches in the temporary folder. A private one keeps other checkouts from clearing it.
  const cache = resolve('.cache/metro');
  for (const folder of [cache, BUNDLE_FOLDER]) mkdirSync(folder, { recursive: true });
  const options = [
    ...['--platform', 'android', '--dev', 'false', '--minify', 'false', '--entry-file', entry],
    ...['--bundle-output', pathOf(name), '--sourcemap-output', `${pathOf(name)}.map`],
  ];
  await promisify(execFile)('node_modules/.bin/expo', ['export:embed', ...options], {
    env: { ...process.env, NODE_ENV: 'production', EXPO_OFFLINE: '1', TMPDIR: cache },
  });
}

/**
 * A load that throws stores nothing, so the next call tries again. A loaded value stays for the
 * life of this module, even if the file on disk is rebuilt.
 */
function cachedByName<T>(load: (name: string) => T): (name: string) => T {
  const cache = new Map<string, T>();
  return (name) => {
    if (!cache.has(name)) cache.set(name, load(name));
    return cache.get(name)!;
  };
}

/**
 * The filename ends up in stack traces, where `POSITION` and the filter in `watchCaughtErrors`
 * look for it.
 */
export const loadBundle = cachedByName(
  (name) => new Script(readFileSync(pathOf(name), 'utf8'), { filename: pathOf(name) }),
);

const loadSourceMap = cachedByName(
  (name) => new SourceMap(JSON.parse(readFileSync(`${pathOf(name)}.map`, 'utf8'))),
);

export function withSourcePositions(text: string): string {
  return text.replace(POSITION, (position, name: string, line: string, column: string) => {
    const entry = loadSourceMap(name).findEntry(Number(line) - 1, Number(column) - 1);
    const { originalSource, originalLine = 0 } = entry as Partial<SourceMapping>;
    if (!originalSource) return position;
    return `${originalSource.replace(process.cwd(), '').replace(/^\//, '')}:${originalLine + 1}`;
  });
}
