/** Collects a paragraph's pictures and charts, and placeholders for what can't be shown. */
import { MAX_CHARTS } from '#/preview/readers/charts/chartModel';
import { readChart } from '#/preview/readers/charts/readChart';
import type { ElementRules } from '#/preview/readers/office/scanXml';
import { definedFields, drawingSize } from '#/preview/readers/office/values';
import type { DocPicture } from '#/preview/readers/word/blocks';
import type { ScanState } from './state';

const MAX_PARAGRAPH_PICTURES = 20;

/**
 * The picture joins the innermost open paragraph and becomes a block or a cell line when that
 * paragraph ends. Without an open paragraph, or beyond the limit, it is dropped.
 */
function addPicture({ paragraphs }: ScanState, picture: Omit<DocPicture, 't'>): void {
  const pictures = paragraphs.at(-1)?.pictures;
  if (pictures && pictures.length < MAX_PARAGRAPH_PICTURES) {
    pictures.push(definedFields({ t: 'picture', ...picture }));
  }
}

/**
 * When the lookup finds nothing, an entry without `src` is still added, which `OLEObject` may
 * label afterwards. The size is cleared so that the next picture can't inherit it.
 */
function addImage(state: ScanState, id?: string): void {
  const picture = state.doc.picture(id && state.relations.get(id));
  addPicture(state, { ...picture, ...(picture && state.drawingSize), align: state.drawingAlign });
  state.drawingSize = undefined;
}

/**
 * Each drawing starts without an alignment, or it would take over that of the drawing before it.
 */
function clearAlignment(state: ScanState): void {
  state.drawingAlign = undefined;
}

/**
 * Any value but "center" and "right" leaves the alignment unset, and `endParagraph` then fills in
 * the paragraph's own.
 */
export function takeAlignment(state: ScanState, text: string): void {
  const align = text.trim();
  state.drawingAlign = align === 'center' || align === 'right' ? align : undefined;
}

export const DRAWING_OPENS: ElementRules<ScanState> = {
  anchor: clearAlignment,
  inline: clearAlignment,
  // A vertical position has an `align` element too. Its "center" must not be taken for a
  // horizontal one, so the text counts within `positionH` alone.
  align({ inside }) {
    inside.align = inside.positionH;
  },
  // The extent precedes the picture or chart in a drawing, so the size is kept until that element
  // uses it.
  extent(state, attributes) {
    state.drawingSize = drawingSize(attributes.get('cx'), attributes.get('cy'));
  },
  blip: (state, attributes) => addImage(state, attributes.get('embed')),
  imagedata: (state, attributes) => addImage(state, attributes.get('id')),
  // The count covers the whole document. A chart beyond the limit, or one that can't be read,
  // leaves a placeholder in its place.
  chart(state, attributes) {
    const { office, palette, counts } = state.doc;
    const id = attributes.get('id');
    if (!id) return;
    const path = state.relations.get(id) ?? '';
    const chart = counts.charts++ < MAX_CHARTS ? readChart(office, path, palette) : null;
    addPicture(
      state,
      chart ? { chart, ...state.drawingSize, align: state.drawingAlign } : { what: 'chart' },
    );
    state.drawingSize = undefined;
  },
  relIds: (state) => addPicture(state, { what: 'diagram' }),
  OLEObject(state) {
    // An unreadable picture just before an object was the object's own preview image.
    const last = state.paragraphs.at(-1)?.pictures.at(-1);
    if (last && !last.src && !last.chart && !last.what) last.what = 'object';
    else addPicture(state, { what: 'object' });
  },
};
