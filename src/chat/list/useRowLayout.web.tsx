/**
 * Tells the list where its rows are. A browser reports a change of size but not a move, so the
 * places that the list measures itself are all wrong once a message arrives. It would then mount
 * every row and miss the target of a jump.
 */
import { useState } from 'react';
import { type CellRendererProps, type LayoutChangeEvent, View, type ViewProps } from 'react-native';
import type { MessageId } from '#/base/ids';
import type { BubbleRow } from '#/model/messages/messageRows';
import { createRowHeights } from './rowHeights';

function createRowLayout(onMeasured: (messageId: MessageId) => void) {
  const heights = createRowHeights();
  function measure(messageId: MessageId, { nativeEvent: { layout } }: LayoutChangeEvent) {
    // A row has no height while its screen is hidden.
    if (layout.height === 0) return;
    if (!heights.has(messageId)) onMeasured(messageId);
    heights.set(messageId, layout.height);
  }
  return {
    // biome-ignore lint/correctness/noComponentHookFactories: it is created once for each list.
    CellRendererComponent: ({ cellKey, index, item, ...view }: CellRendererProps<BubbleRow>) => (
      <View {...(view as ViewProps)} onLayout={(event) => measure(cellKey, event)} />
    ),
    getItemLayout: (rows: ArrayLike<BubbleRow> | null | undefined, index: number) =>
      heights.layoutOf(rows ?? [], index),
    // Otherwise, if the rows on screen are dropped, the browser keeps the footer in its place, and the
    // list loads one older page after the other.
    ListFooterComponentStyle: { overflowAnchor: 'none' } as object,
  };
}

/** `onMeasured` is called when a row's height replaces its estimate. */
export const useRowLayout = (onMeasured: (messageId: MessageId) => void) =>
  useState(() => createRowLayout(onMeasured))[0];
