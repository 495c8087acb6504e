/**
 * The native view that draws pictures, formulas and diagrams out of text. Null where a build has
 * none: such blocks then stay text, and nothing offers to draw them.
 */
import type { ComponentType } from 'react';
import { isDrawing, isFormula } from '../model/messageBlocks';

export interface Diagram {
  kind: 'image' | 'formula' | 'diagram';
  /** An SVG as a data address, a formula, or a diagram without directives. */
  source: string;
  /** Shown in place of a drawing that fails. */
  failed: string;
}

export const DiagramView: ComponentType<{ diagram: Diagram }> | null = null;

/** The text of the button that draws a block of code, nothing for plain code. */
export function drawingKey(
  code: string,
  lang: string,
  canDraw = DiagramView !== null,
): string | undefined {
  if (!canDraw) return undefined;
  if (lang === 'mermaid') return 'shared.md.showDiagram';
  if (isFormula(lang)) return 'shared.preview.showFormula';
  return isDrawing(code, lang) ? 'shared.preview.showImage' : undefined;
}
