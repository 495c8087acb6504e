/** The key of a file name, which decides how the file is shown and coloured. */
const OWN_NAMES = ['makefile', 'dockerfile', 'gemfile', 'rakefile', 'vagrantfile'];

/** The keys of source code files, ordered by language. */
export const LANGUAGE_KEYS: readonly string[] = [
  'js mjs cjs jsx ts tsx java kt swift c h cpp hpp cs rs dart go gradle jsonc json5 scala sc',
  'groovy m mm sol proto zig css scss less sass php sql py rb gemfile rakefile vagrantfile sh',
  'bash zsh ksh fish bashrc zshrc profile ps1 psm1 psd1 pl pm yaml yml toml dockerfile',
  'makefile mk cmake gitignore dockerignore gitattributes editorconfig npmrc htaccess gql',
  'graphql nix tf hcl ini cfg conf env properties bat cmd pas pp dpr dpk lpr dfm vb vbs vba',
  'bas cls frm lua r jl hs elm erl hrl ex exs clj cljs edn lisp el scm fs fsi fsx ml mli ada',
  'adb ads f f90 f95 for cob cbl asm s',
].flatMap((line) => line.split(' '));

/** The whole name for files such as "makefile", otherwise the extension, which may be empty. */
export function nameKey(fileName: string): string {
  const name = fileName.slice(fileName.lastIndexOf('/') + 1).toLowerCase();
  if (OWN_NAMES.includes(name)) return name;
  if (name === '.env' || name.startsWith('.env.')) return 'env';
  if (name.startsWith('dockerfile.')) return 'dockerfile';
  return /\.([a-z\d]+)$/.exec(name)?.[1] ?? '';
}
