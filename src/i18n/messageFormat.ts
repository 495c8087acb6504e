/**
 * Fills the placeholders and plural forms of a text: "{name}" and
 * "{n, plural, one {# member} other {# members}}". Nothing else is interpreted, and what cannot be
 * read stays as written: a text is always shown, never an error.
 */

/** A number shows its plain digits; pass the text of `formatNumber` for grouping or a decimal comma. */
export type MessageParams = Readonly<Record<string, string | number>>;

const PLURAL_HEADER = /^\s*(\w+)\s*,\s*plural\s*,/;

export function format(message: string, language: string, params?: MessageParams): string {
  if (!params || !message.includes('{')) return message;
  let output = '';
  let position = 0;
  while (true) {
    const open = message.indexOf('{', position);
    const close = open < 0 ? -1 : closingBrace(message, open);
    if (close < 0) return output + message.slice(position);
    output += message.slice(position, open);
    output += fillGroup(message.slice(open + 1, close), language, params);
    position = close + 1;
  }
}

function fillGroup(inside: string, language: string, params: MessageParams): string {
  const header = PLURAL_HEADER.exec(inside);
  if (header) {
    const number = Number(paramValue(params, header[1] ?? '') ?? 0);
    const branch = choosePlural(inside.slice(header[0].length), language, number);
    return format(branch.replaceAll('#', String(number)), language, params);
  }
  const value = inside.includes(',') ? undefined : paramValue(params, inside);
  return value === undefined ? `{${inside}}` : String(value);
}

function paramValue(params: MessageParams, name: string): string | number | undefined {
  return Object.hasOwn(params, name) ? params[name] : undefined;
}

function choosePlural(forms: string, language: string, number: number): string {
  const branches = new Map<string, string>();
  const selector = /(=\d+|\w+)\s*\{/g;
  for (let match = selector.exec(forms); match; match = selector.exec(forms)) {
    const close = closingBrace(forms, selector.lastIndex - 1);
    if (close < 0) break;
    branches.set(match[1] ?? '', forms.slice(selector.lastIndex, close));
    selector.lastIndex = close + 1;
  }
  return (
    branches.get(`=${number}`) ??
    branches.get(category(language, number)) ??
    branches.get('other') ??
    ''
  );
}

/** The index of the "}" that closes the "{" at `open`, or -1. */
function closingBrace(text: string, open: number): number {
  let depth = 0;
  for (let at = open; at < text.length; at++) {
    if (text[at] === '{') depth++;
    else if (text[at] === '}' && --depth === 0) return at;
  }
  return -1;
}

const pluralRules = new Map<string, Intl.PluralRules | null>();

/** Hermes has no `Intl.PluralRules`, but English must still distinguish "one" from "other". */
function category(language: string, number: number): string {
  const answer = rulesFor(language)?.select(number) ?? 'other';
  const isEnglish = language.toLowerCase().split(/[-_]/, 1)[0] === 'en';
  return answer === 'other' && isEnglish && number === 1 ? 'one' : answer;
}

function rulesFor(language: string): Intl.PluralRules | null {
  let rules = pluralRules.get(language);
  if (rules === undefined) {
    try {
      rules = new Intl.PluralRules(language);
    } catch {
      rules = null;
    }
    pluralRules.set(language, rules);
  }
  return rules;
}
