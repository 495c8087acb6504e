/**
 * The keys of the texts, and what each text must be filled with. Both come from the English catalogs,
 * so a mistyped key or a missing value doesn't compile.
 */
import type { enLedger } from './catalogs/enLedger';
import type { enMobile } from './catalogs/enMobile';
import type { enShared } from './catalogs/enShared';
import type { enWebChat } from './catalogs/enWebChat';
import type { enWebMisc } from './catalogs/enWebMisc';
import type { enWebOnboard } from './catalogs/enWebOnboard';

type Texts = typeof enLedger &
  typeof enMobile &
  typeof enShared &
  typeof enWebChat &
  typeof enWebMisc &
  typeof enWebOnboard;

export type TextKey = keyof Texts;

/** The names in `{name}` and `{name, plural, one {…} other {…}}`. */
type Names<Text extends string> = Text extends `${string}{${infer Rest}`
  ? Rest extends `${infer Name}}${infer After}`
    ? Name extends `${infer Count}, plural,${string}`
      ? Count | (Rest extends `${string}}}${infer AfterPlural}` ? Names<AfterPlural> : never)
      : Name | Names<After>
    : never
  : never;

type Value = string | number;

/** The arguments that follow a key. If it can be one of several keys, those of any of them will do. */
export type ParamsOf<Key extends TextKey> = Key extends TextKey
  ? [Names<Texts[Key]>] extends [never]
    ? [params?: undefined]
    : [params: Record<Names<Texts[Key]>, Value>]
  : never;
