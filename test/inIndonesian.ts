/** Translates what an English screen shows. Dates and numbers stay as they are. */
import { catalogs } from '#/i18n/catalogs';

const PLACEHOLDER = /\{(\w+)\}/g;
/** Indonesian has only the form "other". */
const PLURAL = /\{(\w+), plural, (?:one \{([^}]*)\} )?other \{([^}]*)\}\}/g;
/** Texts such as "{name}: {text}" would match almost anything. */
const MIN_OWN_LETTERS = 5;

const withForm = (text: string, form: 0 | 1) =>
  text.replace(PLURAL, (_, name, ...forms) => (forms[form] ?? forms[1]).replace('#', `{${name}}`));

const pairs = [...catalogs.en].flatMap(([key, en]) =>
  ([0, 1] as const).map(
    (form) => [withForm(en, form), withForm(catalogs.id.get(key) ?? en, form)] as const,
  ),
);
const exact = new Map(pairs);
const patterns = pairs
  .flatMap(([en, id]) => {
    const names = [...en.matchAll(PLACEHOLDER)].map(([, name]) => name);
    const letters = en.replace(PLACEHOLDER, '').replace(/\W/g, '').length;
    if (names.length === 0 || letters < MIN_OWN_LETTERS) return [];
    const source = en.replace(PLACEHOLDER, '\0').replace(/[$()*+.?[\\\]^{|}]/g, '\\$&');
    return [
      { english: new RegExp(`^${source.replaceAll('\0', '(.+)')}$`, 's'), names, id, letters },
    ];
  })
  // The more of its own letters a text has, the surer is the match.
  .sort((one, other) => other.letters - one.letters);

function translate(text: string): string {
  const known = exact.get(text);
  if (known) return known;
  for (const { english, names, id } of patterns) {
    const values = english
      .exec(text)
      ?.slice(1)
      .map((value) => exact.get(value) ?? value);
    if (values) return id.replace(PLACEHOLDER, (all, name) => values[names.indexOf(name)] ?? all);
  }
  return text;
}

export function inIndonesian(text: string): string {
  const whole = translate(text);
  return whole === text ? text.split(' · ').map(translate).join(' · ') : whole;
}
