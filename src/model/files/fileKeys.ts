/** The key of a file name, which decides how the file is shown and coloured. */
const OWN_NAMES = ['makefile', 'dockerfile', 'gemfile', 'rakefile', 'vagrantfile'];

/** The keys of source files, by the language family whose rules colour them. */
export const FAMILY_KEYS = {
  c: 'js mjs cjs jsx ts tsx java kt swift c h cpp hpp cs rs dart go gradle jsonc json5',
  scala: 'scala sc groovy m mm sol proto zig',
  css: 'css',
  scss: 'scss less sass',
  php: 'php',
  sql: 'sql',
  python: 'py',
  ruby: 'rb gemfile rakefile vagrantfile',
  shell: 'sh bash zsh ksh fish bashrc zshrc profile',
  powershell: 'ps1 psm1 psd1',
  perl: 'pl pm',
  yaml: 'yaml yml toml dockerfile makefile mk cmake gitignore dockerignore gitattributes editorconfig npmrc htaccess gql graphql',
  nix: 'nix tf hcl',
  ini: 'ini cfg conf env properties',
  batch: 'bat cmd',
  pascal: 'pas pp dpr dpk lpr dfm',
  basic: 'vb vbs vba bas cls frm',
  lua: 'lua',
  r: 'r',
  julia: 'jl',
  haskell: 'hs elm',
  erlang: 'erl hrl',
  elixir: 'ex exs',
  lisp: 'clj cljs edn lisp el scm',
  ml: 'fs fsi fsx ml mli',
  ada: 'ada adb ads',
  fortran: 'f f90 f95 for',
  cobol: 'cob cbl',
  assembly: 'asm s',
};

export const LANGUAGE_KEYS: readonly string[] = Object.values(FAMILY_KEYS).join(' ').split(' ');

/** The whole name for files such as "makefile", otherwise the extension, which may be empty. */
export function nameKey(fileName: string): string {
  const name = fileName.slice(fileName.lastIndexOf('/') + 1).toLowerCase();
  if (OWN_NAMES.includes(name)) return name;
  if (name === '.env' || name.startsWith('.env.')) return 'env';
  if (name.startsWith('dockerfile.')) return 'dockerfile';
  return /\.([a-z\d]+)$/.exec(name)?.[1] ?? '';
}
