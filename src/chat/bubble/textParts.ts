/**
 * What the text of a message comes apart into. It is worked out once and lives as long as the row's
 * own record, so that no opened text outlasts its message.
 */

import { isLongMessage } from '#/model/messages/messageBlocks';
import type { MessageRow } from '#/model/records';
import { type MarkdownBlock, parseMarkdown } from '#/model/text/markdown';
import { bigEmojiCount } from './bigEmoji';

export interface TextParts {
  text: string;
  blocks: readonly MarkdownBlock[];
  /** Above 0 when the whole text is a few emoji. */
  emoji: number;
  /** The last line ends on the right of its free space, so the time can stand behind it. */
  hasOpenEnd: boolean;
}

const RIGHT_TO_LEFT =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
const parts = new WeakMap<MessageRow, TextParts>();

export function textParts(m: MessageRow): TextParts {
  const known = parts.get(m);
  if (known) return known;
  const blocks = parseMarkdown(m.text);
  const hasOpenEnd =
    blocks.at(-1)?.t === 'p' && !isLongMessage(blocks) && !RIGHT_TO_LEFT.test(m.text);
  const emoji = m.kind === 'text' && !m.linkPreview ? bigEmojiCount(m.text) : 0;
  const made = { text: m.text, blocks, emoji, hasOpenEnd };
  parts.set(m, made);
  return made;
}

/** A text that is shown as it is, without any marks. */
export const plainParts = (text: string): TextParts => ({
  text,
  blocks: [{ t: 'p', children: [{ t: 'text', v: text }] }],
  emoji: 0,
  hasOpenEnd: !RIGHT_TO_LEFT.test(text),
});
