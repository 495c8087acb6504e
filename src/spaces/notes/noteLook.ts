/** How a note is named and coloured wherever it is shown. */
import { t } from '#/i18n/t';
import type { Note } from '#/spaces/core/types';

/** Hues by the key that a note stores, in the order in which the editor offers them. */
export const NOTE_COLORS = new Map([
  ['red', 2],
  ['orange', 28],
  ['yellow', 48],
  ['green', 140],
  ['teal', 178],
  ['blue', 215],
  ['purple', 268],
  ['pink', 325],
]);

/** Undefined for a note without a colour, or with one that this version doesn't know. */
export function noteDot(key = ''): string | undefined {
  return NOTE_COLORS.has(key) ? `hsl(${NOTE_COLORS.get(key)}, 72%, 52%)` : undefined;
}

export const noteTitle = (note?: Pick<Note, 'title'>) =>
  note?.title.trim() || t('shared.space.ui.untitled');
