/** How imports are resolved in the browser build and in unit tests, which run the same files. */
import { fileURLToPath } from 'node:url';

const folder = (name: string) => fileURLToPath(new URL(`./${name}/`, import.meta.url));

/** The browser's file comes before the phone's. */
export const extensions = ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'];

/** The same aliases as `paths` in `tsconfig.json`, which the phone's bundler reads. */
export const folderAliases = [
  { find: /^#\//, replacement: folder('src') },
  { find: /^#test\//, replacement: folder('test') },
  { find: /^#server\//, replacement: folder('server') },
];
