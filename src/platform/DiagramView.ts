/**
 * The native view that draws pictures, formulas and diagrams out of text. Null where a build has
 * none: such blocks then stay text, and nothing offers to draw them.
 */
import type { ComponentType } from 'react';

export interface Diagram {
  kind: 'image' | 'formula' | 'diagram';
  /** An SVG as a data address, a formula, or a diagram without directives. */
  source: string;
  /** Shown in place of a drawing that fails. */
  failed: string;
}

export const DiagramView: ComponentType<{ diagram: Diagram }> | null = null;
