import { isDrawing, isFormula } from '#/model/messages/messageBlocks';

/** The text of the button that draws a block of code, nothing for plain code. */
export function drawingKey(code: string, lang: string): string | undefined {
  if (lang === 'mermaid') return 'shared.md.showDiagram';
  if (isFormula(lang)) return 'shared.preview.showFormula';
  return isDrawing(code, lang) ? 'shared.preview.showImage' : undefined;
}
