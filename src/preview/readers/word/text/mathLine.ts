/** Turns the elements of one equation into a line of text: (a+b)/c, x², √x, [a b; c d]. */
import { scriptChars } from './scriptChars';

export interface MathReader {
  open(name: string, value?: string): void;
  text(text: string): void;
  /** The equation's text when its outermost element closes, else null. */
  close(): string | null;
}

interface MathFrame {
  name: string;
  /** The texts of the children, by element name. */
  parts: Map<string, string[]>;
  text: string;
  chr?: string;
  begin?: string;
  end?: string;
}

const MAX_DEPTH = 40;
const MAX_TEXT = 2000;

/** Elements that set a character of an enclosing element. */
const SIGNS = new Map<string, [owner: string, field: 'chr' | 'begin' | 'end']>([
  ['chr', ['nary', 'chr']],
  ['begChr', ['d', 'begin']],
  ['endChr', ['d', 'end']],
]);

/** The caller has already met the opening `oMath` element. */
export function mathLine(): MathReader {
  const frameOf = (name: string): MathFrame => ({ name, parts: new Map(), text: '' });
  // The stack starts with the equation's own frame, because its opening never reaches `open`. The
  // close that empties the stack is the one that returns the text.
  const frames = [frameOf('oMath')];
  let overflow = 0;

  function append(text: string): void {
    const frame = frames.at(-1)!;
    // The length is checked before adding, so one long piece can pass the limit. `close` cuts the
    // result to size.
    if (frame.text.length < MAX_TEXT) frame.text += text;
  }

  return {
    open(name, value = '') {
      const sign = SIGNS.get(name);
      const owner = sign && frames.findLast((frame) => frame.name === sign[0]);
      // The sign goes to the nearest open owner. An empty value is kept as an empty bracket, since
      // `frameText` uses its default only for undefined.
      if (owner) owner[sign[1]] = value.slice(0, 2);
      // Elements beyond the depth limit get no frame and are only counted, so that `close` can
      // match them before it pops. Their text lands in the deepest frame.
      if (frames.length < MAX_DEPTH) frames.push(frameOf(name));
      else overflow++;
    },
    text: append,
    close() {
      if (overflow > 0) {
        overflow--;
        return null;
      }
      const frame = frames.pop()!;
      const text = frameText(frame).slice(0, MAX_TEXT);
      const siblings = frames.at(-1)?.parts;
      if (!siblings) return text;
      if (siblings.has(frame.name)) siblings.get(frame.name)!.push(text);
      else siblings.set(frame.name, [text]);
      // The text goes to the parent twice: by element name for the layouts that pick out their
      // parts, and in running order for elements without a layout.
      append(text);
      return null;
    },
  };
}

/**
 * "a+b" becomes "(a+b)", while "ab" and a lone "+" stay as they are.
 */
const wrap = (text: string) =>
  text.length > 1 && /[^\p{L}\p{N}]/u.test(text) ? `(${text})` : text;

function frameText(frame: MathFrame): string {
  const part = (name: string, separator = '') => frame.parts.get(name)?.join(separator) ?? '';
  // "2" becomes "₂", but "a+b" has no such form and becomes "_(a+b)". A missing part converts to
  // the empty text, so no stray mark appears.
  const low = (name: string) => scriptChars(part(name), 'sub') ?? `_${wrap(part(name))}`;
  const high = (name: string) => scriptChars(part(name), 'sup') ?? `^${wrap(part(name))}`;
  switch (frame.name) {
    case 'f':
      return `${wrap(part('num'))}/${wrap(part('den'))}`;
    case 'sSup':
      return wrap(part('e')) + high('sup');
    case 'sSub':
      return wrap(part('e')) + low('sub');
    case 'sSubSup':
      return wrap(part('e')) + low('sub') + high('sup');
    case 'sPre':
      return low('sub') + high('sup') + wrap(part('e'));
    case 'rad':
      return `${high('deg')}√${wrap(part('e'))}`;
    case 'nary':
      return `${frame.chr ?? '∫'}${low('sub')}${high('sup')} ${part('e')}`;
    case 'd':
      return (frame.begin ?? '(') + part('e', ', ') + (frame.end ?? ')');
    case 'func':
      return `${part('fName')} ${wrap(part('e'))}`;
    case 'limLow':
      return part('e') + low('lim');
    case 'limUpp':
      return part('e') + high('lim');
    case 'mr':
      return part('e', ' ');
    case 'm':
      return `[${part('mr', '; ')}]`;
    default:
      return frame.text;
  }
}
