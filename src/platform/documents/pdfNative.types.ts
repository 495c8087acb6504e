/** The PDF renderer. Import it on first use: the browser's is large. */
import type { ComponentType } from 'react';

export interface PdfPageProps {
  /** From 0. */
  index: number;
  /** The page is fitted into this box, and drawn with the screen's pixel density. */
  width: number;
  height: number;
  onResult(result: 'drawn' | 'failed'): void;
}

export interface PdfDocument {
  pages: number;
  /** A page's height divided by its width. */
  ratioOf(index: number): Promise<number>;
  Page: ComponentType<PdfPageProps>;
  close(): void;
}

export interface PdfRenderer {
  /** The file must stay until `close`. Rejects when it is damaged or needs a password. */
  open(uri: string): Promise<PdfDocument>;
}
