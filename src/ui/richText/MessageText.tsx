/**
 * The text of a message, or of a document, as formatted blocks. The caller parses the text and
 * opens what is pressed. Blocks are identified by their index.
 */

import { createElement, type ReactNode } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useT } from '#/i18n/t';
import { type BlockRange, firstLines, isLongMessage } from '#/model/messages/messageBlocks';
import type { ListBlock, MarkdownBlock } from '#/model/text/markdown';
import type { Mentionable } from '#/model/text/mentions';
import { Icon } from '#/ui/controls/Icon';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { CodeBlock } from './CodeBlock';
import { FoldedText } from './FoldedText';
import { type TextSetting, textRun } from './inlineText';
import { MessageTable } from './MessageTable';
import { FOLDED_LINES, type TextLook, textLook } from './textLook';

export interface MessageTextProps {
  blocks: readonly MarkdownBlock[];
  /** The font size of body text, in pixels. */
  size: number;
  /** The text is in the user's own bubble. */
  mine?: boolean;
  /** Whom the text may mention. */
  people?: readonly Mentionable[];
  /** Content protection: nothing can be copied. */
  locked?: boolean;
  /** A document is shown whole; with `locked` its links are plain text. */
  isDocument?: boolean;
  /** Fold a long text. */
  fold?: boolean;
  /** Appended to the last paragraph, to reserve room for the time stamp. */
  end?: string;
  /** Shows a piece of a long list, table or code block, which is then the only block. */
  range?: BlockRange;
  onLinkMenu?(href: string): void;
  /** Opens a table or code; with it, both show only their beginning. */
  onOpen?(block: number): void;
  onDraw?(block: number): void;
  onHold?(isHeld: boolean): void;
  onGrow?(pixels: number): void;
}

const NOBODY: readonly Mentionable[] = [];

export function MessageText(props: MessageTextProps) {
  const { blocks, size, mine = false, people = NOBODY, locked, isDocument, onLinkMenu } = props;
  const look = textLook(useTheme(), mine, size);
  const setting = { look, people, hasPlainLinks: isDocument && locked, onLinkMenu };
  const draw = (shown: readonly MarkdownBlock[]) => {
    const drawn = shown.map((block, index) => drawBlock(block, index, props, setting));
    return drawn.length === 1 ? drawn[0] : createElement(View, { style: styles.all }, ...drawn);
  };
  if (!props.fold || !isLongMessage(blocks)) return draw(blocks);
  return (
    <FoldedText look={look} onGrow={props.onGrow}>
      {(isOpen) => draw(isOpen ? blocks : firstLines(blocks, FOLDED_LINES + 1))}
    </FoldedText>
  );
}

function drawBlock(
  block: MarkdownBlock,
  index: number,
  props: MessageTextProps,
  setting: TextSetting,
): ReactNode {
  const { look } = setting;
  const { range, onOpen, onDraw } = props;
  switch (block.t) {
    case 'p': {
      const end = index === props.blocks.length - 1 ? props.end : undefined;
      return textRun(block.children, setting, look.body, { end });
    }
    case 'heading':
      return textRun(block.children, setting, look.headings[block.level], { role: 'heading' });
    case 'quote':
      return <View style={look.quote}>{textRun(block.children, setting, look.body)}</View>;
    case 'list': {
      const from = range?.from ?? 0;
      const rows = block.items
        .slice(from, range?.to)
        .map((_, at) => listRow(block, from + at, setting));
      return createElement(View, { style: styles.list }, ...rows);
    }
    case 'table':
      return (
        <MessageTable
          rows={block.rows}
          range={range}
          setting={setting}
          onOpen={onOpen && (() => onOpen(index))}
          onHold={props.onHold}
        />
      );
    case 'code':
      return (
        <CodeBlock
          code={block.v}
          lang={block.lang}
          range={range}
          look={look}
          locked={props.locked ?? false}
          onOpen={onOpen && (() => onOpen(index))}
          onDraw={onDraw && (() => onDraw(index))}
        />
      );
  }
}

function listRow(block: ListBlock, index: number, setting: TextSetting): ReactNode {
  return (
    <View style={styles.item}>
      {marker(block, index, setting.look)}
      <View style={styles.itemText}>
        {textRun(block.items[index]!, setting, setting.look.body)}
      </View>
    </View>
  );
}

function marker({ ordered, start, checks }: ListBlock, index: number, look: TextLook) {
  const isDone = checks?.[index];
  if (isDone === undefined) {
    return <Text style={look.body}>{ordered ? `${start + index}.` : '•'}</Text>;
  }
  return <CheckMark isDone={isDone} look={look} />;
}

/** It grows with the system's text size, to stay centred on the item's first line. */
function CheckMark({ isDone, look }: { isDone: boolean; look: TextLook }) {
  const t = useT();
  const { fontScale } = useWindowDimensions();
  return (
    <View
      accessible
      role="checkbox"
      aria-checked={isDone}
      aria-disabled
      aria-label={t(isDone ? 'shared.md.done' : 'shared.md.open')}
      style={[styles.check, { height: look.lineHeight * fontScale }]}
    >
      <Icon
        name={isDone ? 'checkSquare' : 'square'}
        size={look.size * fontScale}
        color={look.ink}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  all: { gap: space.xs },
  list: { gap: space.xxs },
  item: { flexDirection: 'row', gap: 6 },
  check: { justifyContent: 'center' },
  itemText: { flexShrink: 1 },
});
