/**
 * The view that draws an SVG picture, a formula or a diagram. It shows the drawing page (see
 * `scripts/make-drawing-page.mjs`), whose policy allows no request and no script but its own.
 * The page says "ready", receives the diagram as JSON, and answers with a `DrawingResult`.
 */
export interface Diagram {
  kind: 'image' | 'formula' | 'diagram';
  /** An SVG as a data address, a formula, or a diagram without directives. */
  source: string;
  scheme: 'light' | 'dark';
  /** The colours of text and background. */
  ink: string;
  ground: string;
}

export type DrawingResult = 'drawn' | 'failed';

export interface DiagramViewProps {
  diagram: Diagram;
  label: string;
  onResult(result: DrawingResult): void;
}
