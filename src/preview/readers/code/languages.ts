/** The comment markers, string quotes and keywords of the languages that the preview colours. */
import { FAMILY_KEYS, nameKey } from '#/model/files/fileKeys';

type BlockComment = readonly [opener: string, closer: string];

export interface LanguageFamily {
  /**
   * Markers that start a comment running to the line's end. One that begins with a letter or "@"
   * counts only at the start of a line, after any indent, and its trailing space keeps "rem " from
   * matching "remove".
   */
  line: readonly string[];
  /**
   * The highlighter tries these openers before the line markers, so Lua's "--[[" wins over "--".
   */
  block: readonly BlockComment[];
  /**
   * Each character is a quote of its own. The string goes unescaped into a regular expression's
   * character class, so a character with a special meaning there, such as "]", would change the
   * pattern.
   */
  quotes: string;
  /** In lower case. */
  words: ReadonlySet<string>;
}

/**
 * Tied to the keys of FAMILY_KEYS, so adding a family there without a row in ROWS fails type
 * checking.
 */
type FamilyName = keyof typeof FAMILY_KEYS;
type FamilyRow = [line: string[], block: BlockComment[], quotes: string, ownWords: string];

/**
 * Added to every family's set, so a word is coloured even in a language that lacks it, such as
 * "def" in the C family.
 */
const COMMON_WORDS = `and as async await break case catch chan class const continue def default
  defer do elif else enum except export extends false final finally fn for from func function go if
  impl import in interface is let match mod new nil none not null or package pass private protected
  pub public raise return select self static struct super switch this throw true try type typeof
  use val var void while with yield`;
/**
 * Also added to every family, not just to SQL: "update" is coloured in a script too.
 */
const SQL_WORDS =
  'insert into values update set delete where join on group by order limit create table drop alter';

const C_BLOCK: BlockComment[] = [['/*', '*/']];
const BOTH_QUOTES = `"'`;
const ALL_QUOTES = '"\'`';

/**
 * Every row needs at least one comment marker that isn't a word, in either list. With none, the
 * highlighter's comment group would be empty and match without advancing, and its loop would never
 * end. A character that opens a line comment is left out of the quotes, as the apostrophe is for
 * basic.
 */
const ROWS: Record<FamilyName, FamilyRow> = {
  c: [
    ['//'],
    C_BLOCK,
    ALL_QUOTES,
    `abstract readonly namespace template virtual override int long float double bool char
    string unsigned sizeof`,
  ],
  scala: [
    ['//'],
    C_BLOCK,
    ALL_QUOTES,
    'object trait implicit contract message repeated service rpc pragma',
  ],
  css: [[], C_BLOCK, BOTH_QUOTES, ''],
  scss: [['//'], C_BLOCK, BOTH_QUOTES, ''],
  php: [['//', '#'], C_BLOCK, ALL_QUOTES, 'echo foreach elseif namespace require include'],
  sql: [
    ['--'],
    C_BLOCK,
    ALL_QUOTES,
    'distinct having union index view begin commit rollback primary key foreign references',
  ],
  python: [['#'], [], BOTH_QUOTES, 'lambda global nonlocal assert del'],
  ruby: [['#'], [], ALL_QUOTES, 'end elsif unless until require module begin rescue ensure'],
  shell: [['#'], [], ALL_QUOTES, 'then fi done esac echo exit local readonly unset shift until'],
  powershell: [['#'], [['<#', '#>']], BOTH_QUOTES, 'param foreach elseif begin process end'],
  perl: [
    ['#'],
    [],
    ALL_QUOTES,
    'my our local sub unless until foreach elsif last next die require print',
  ],
  yaml: [
    ['#'],
    [],
    BOTH_QUOTES,
    `run copy add entrypoint cmd env expose workdir arg volume query mutation subscription
    fragment`,
  ],
  nix: [['#', '//'], C_BLOCK, '"', 'resource variable output module provider data locals'],
  ini: [['#', ';'], [], BOTH_QUOTES, ''],
  batch: [
    ['::', 'rem ', 'REM ', '@rem '],
    [],
    '"',
    'echo set goto call exit exist errorlevel setlocal endlocal',
  ],
  pascal: [
    ['//'],
    [
      ['{', '}'],
      ['(*', '*)'],
    ],
    "'",
    `begin end program unit uses procedure implementation initialization finalization array
    record object property constructor destructor inherited repeat until then downto of set
    string integer boolean real byte word out inline overload override virtual published`,
  ],
  basic: [
    ["'", 'rem ', 'Rem ', 'REM '],
    [],
    '"',
    `dim sub end then next each byval byref redim module option explicit property get loop
    until wend nothing me mybase string integer long boolean variant exit goto on error
    resume andalso orelse handles shared overrides inherits implements imports structure`,
  ],
  lua: [['--'], [['--[[', ']]']], BOTH_QUOTES, 'local then end elseif repeat until'],
  r: [['#'], [], BOTH_QUOTES, 'repeat next library na inf'],
  julia: [['#'], [['#=', '=#']], '"', 'end module begin mutable abstract quote elseif'],
  haskell: [['--'], [['{-', '-}']], '"', 'data where instance deriving newtype then of'],
  erlang: [['%'], [], '"', 'receive end when fun of'],
  elixir: [['#'], [], '"', 'end defmodule defp defstruct alias require receive when cond unless'],
  lisp: [[';'], [], '"', 'defn defun lambda ns define cond when'],
  ml: [['//'], [['(*', '*)']], '"', 'open rec member of module then elif mutable'],
  ada: [['--'], [], '"', 'begin end procedure is loop then elsif record of with use'],
  fortran: [
    ['!'],
    [],
    BOTH_QUOTES,
    `program subroutine end integer real character implicit contains module call then endif
    enddo`,
  ],
  cobol: [
    ['*>'],
    [],
    BOTH_QUOTES,
    'identification division procedure data section move perform display stop run pic',
  ],
  assembly: [
    [';', '//'],
    C_BLOCK,
    BOTH_QUOTES,
    'mov push pop call ret jmp add sub cmp section global db dw dd',
  ],
};

/**
 * Being a Map, it finds only keys set here; a file named "a.constructor" gets no family, where a
 * plain object would return an inherited property.
 */
const FAMILIES = new Map<string, LanguageFamily>();
for (const name of Object.keys(ROWS) as FamilyName[]) {
  const [line, block, quotes, ownWords] = ROWS[name];
  // Splitting on word characters makes the line breaks in the lists harmless, and the set drops
  // duplicates. Words must be written in lower case, because tokens are lowered before the lookup.
  const words = new Set(`${COMMON_WORDS} ${SQL_WORDS} ${ownWords}`.match(/\w+/g));
  const family = { line, block, quotes, words };
  // All keys of a row share one family object, which lets the highlighter cache one expression per
  // family. If two rows claimed the same key, the later row would win.
  for (const key of FAMILY_KEYS[name].split(' ')) FAMILIES.set(key, family);
}

/**
 * Null means that the file's type has no family here.
 */
export const languageOf = (fileName: string): LanguageFamily | null =>
  FAMILIES.get(nameKey(fileName)) ?? null;
