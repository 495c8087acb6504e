/** The package has no types of its own. */
declare module 'fontkit' {
  export interface Font {
    unitsPerEm: number;
    layout(text: string): { advanceWidth: number };
    hasGlyphForCodePoint(code: number): boolean;
  }
  export function openSync(path: string): Font;
}
