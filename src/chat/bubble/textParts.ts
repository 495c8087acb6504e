/**
 * The parsed text of a message. It is cached in a weak map keyed by the row, so that decrypted text
 * is released together with its message.
 */

import { affectsDirection } from '#/i18n/isolate';
import { isLongMessage } from '#/model/messages/messageBlocks';
import type { MessageRow } from '#/model/records';
import { type MarkdownBlock, parseMarkdown } from '#/model/text/markdown';
import { bigEmojiCount } from './bigEmoji';

export interface TextParts {
  text: string;
  blocks: readonly MarkdownBlock[];
  /** Above 0 when the whole text is a few emoji. */
  emoji: number;
  /** The time can follow the last line. Text that may run right to left gets it on a line below. */
  fitsTime: boolean;
}

const parts = new WeakMap<MessageRow, TextParts>();

export function textParts(m: MessageRow): TextParts {
  const known = parts.get(m);
  if (known) return known;
  const blocks = parseMarkdown(m.text);
  const fitsTime =
    blocks.at(-1)?.t === 'p' &&
    !m.linkPreview &&
    !isLongMessage(blocks) &&
    !affectsDirection(m.text);
  const emoji = m.kind === 'text' && !m.linkPreview ? bigEmojiCount(m.text) : 0;
  const made = { text: m.text, blocks, emoji, fitsTime };
  parts.set(m, made);
  return made;
}

/** A text that is shown without formatting. */
export const plainParts = (text: string): TextParts => ({
  text,
  blocks: [{ t: 'p', children: [{ t: 'text', v: text }] }],
  emoji: 0,
  fitsTime: !affectsDirection(text),
});
