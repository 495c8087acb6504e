import type { TextKey } from '#/i18n/textKeys';
import { isDrawing, isFormula } from '#/model/messages/messageBlocks';

/** The text key of the button that opens a code block as a drawing; undefined for plain code. */
export function drawingKey(code: string, lang: string): TextKey | undefined {
  if (lang === 'mermaid') return 'shared.md.showDiagram';
  if (isFormula(lang)) return 'shared.preview.showFormula';
  return isDrawing(code, lang) ? 'shared.preview.showImage' : undefined;
}
