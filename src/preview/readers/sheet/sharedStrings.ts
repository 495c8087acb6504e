/** Reads the table of texts that a workbook's cells refer to by index. */
import type { CellRun } from '#/model/tables/tableCells';
import { MAX_CELL_TEXT } from '#/preview/readers/office/limits';
import { type OfficePackage, read } from '#/preview/readers/office/officePackage';
import { skipping } from '#/preview/readers/office/scanXml';
import { appendClipped } from '#/preview/readers/office/values';
import { unescaped } from './cellText';
import type { ColorResolver } from './styles/colors';
import { takeFontElement } from './styles/fonts';

export interface SharedStrings {
  texts: string[];
  /** By index, for the texts that have several looks. */
  runs: Map<number, CellRun[]>;
  cut: boolean;
}

const MAX_STRINGS = 200_000;
const MAX_RICH_STRINGS = 5000;
const MAX_RUNS = 40;

export function readSharedStrings(
  office: OfficePackage,
  path: string,
  colorOf: ColorResolver,
): SharedStrings {
  const texts: string[] = [];
  const rich = new Map<number, CellRun[]>();
  // Black is the default text colour; kept as a colour, it would vanish in the dark theme.
  const inkOf: ColorResolver = (attributes) => {
    const color = colorOf(attributes);
    return color === '#000000' ? undefined : color;
  };
  let text = '';
  let runs: CellRun[] = [];
  let run: CellRun | undefined;
  let isInText = false;
  // `rPh` holds phonetic guides, which are not part of the text.
  const handler = skipping(['rPh'], {
    open(name, attributes) {
      if (name === 't') isInText = true;
      else if (name === 'si') [text, runs, run] = ['', [], undefined];
      else if (name === 'r') {
        run = { text: '' };
        if (runs.length < MAX_RUNS) runs.push(run);
      } else if (run) takeFontElement(run, name, attributes, inkOf);
    },
    text(piece) {
      if (!isInText || text.length > MAX_CELL_TEXT) return;
      text = appendClipped(text, piece);
      if (run) run.text += piece;
    },
    close(name) {
      if (name === 't') isInText = false;
      if (name !== 'si') return;
      if (rich.size < MAX_RICH_STRINGS && isWorthKeeping(runs, text)) {
        rich.set(
          texts.length,
          runs
            .map((kept) => ({ ...kept, text: unescaped(kept.text) }))
            .filter((kept) => kept.text !== ''),
        );
      }
      // Escapes are decoded here and only once, because every cell may refer to the same text.
      texts.push(unescaped(text));
      [text, runs] = ['', []];
    },
    done: () => texts.length >= MAX_STRINGS,
  });
  return { texts, runs: rich, cut: read(office, path, handler) };
}

const isWorthKeeping = (runs: CellRun[], text: string) =>
  runs.some((run) => run.bold || run.italic || run.underline || run.strike || run.color) &&
  runs.map((run) => run.text).join('') === text;
