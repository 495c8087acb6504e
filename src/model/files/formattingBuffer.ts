/**
 * Collects formatted output up to the preview's limits. Beyond them the output is discarded and the
 * original text is shown, but validation continues.
 */
export type FormatMode = 'pretty' | 'compact';

export type FormatResult =
  /** `limited`: too long to show formatted, `text` is the input. */
  | { ok: true; text: string; limited?: true }
  /** The line of the first fault, from 1. */
  | { ok: false; line: number };

const MAX_CHARACTERS = 2 * 1024 * 1024;
const MAX_LINES = 20_000;

export type FormattingBuffer = ReturnType<typeof formattingBuffer>;

export function formattingBuffer(isLimiting = true) {
  let pieces: string[] = [];
  let characters = 0;
  let lines = 1;
  let limited = false;

  function stop() {
    limited = true;
    pieces = [];
  }

  return {
    get limited() {
      return limited;
    },
    stop,
    append(piece: string) {
      if (limited) return;
      pieces.push(piece);
      if (!isLimiting) return;
      characters += piece.length;
      lines += countLines(piece, 0, piece.length);
      if (characters > MAX_CHARACTERS || lines > MAX_LINES) stop();
    },
    result: (input: string): FormatResult =>
      limited ? { ok: true, text: input, limited } : { ok: true, text: pieces.join('') },
  };
}

/** Line feeds between two places of a text. */
export function countLines(text: string, from: number, to: number): number {
  let count = 0;
  for (let at = text.indexOf('\n', from); at >= 0 && at < to; at = text.indexOf('\n', at + 1)) {
    count++;
  }
  return count;
}

export const faultAt = (text: string, at: number): FormatResult => ({
  ok: false,
  line: countLines(text, 0, at) + 1,
});
