/** The scrolling body of a sheet or page, and the means to bring a block at any depth into view. */
import { type ReactNode, useEffect, useState } from 'react';
import { type ScrollView, View } from 'react-native';
import { MoreBelow, useMoreBelow } from '#/ui/layout/MoreBelow';
import { space } from '#/ui/theme/tokens';
import { Body } from './Body';
import { revealer } from './revealer';

const SCROLL_EVENTS_MS = 64;

/** A request stays in force for `windowMs`, while the block grows or the keyboard opens. */
function createReveal(windowMs?: number) {
  const scroll: { current: ScrollView | null } = { current: null };
  const content: { current: View | null } = { current: null };
  const blocks = new Map<string, View | null>();
  const tracker = revealer((y) => scroll.current?.scrollTo({ y }), Date.now, windowMs);

  // A layout event gives the position within the parent only, so blocks are measured instead.
  function measure(key: string) {
    if (!content.current) return;
    blocks
      .get(key)
      ?.measureLayout(content.current, (_x, y, _width, h) => tracker.layout(key, { y, h }));
  }

  /** `after` comes into view too, when both fit. */
  function ask(key: string, after?: string) {
    // The block may have moved since it was last measured, so the old position must not count.
    tracker.layout(key, { y: 0, h: 0 });
    tracker.ask(key, after);
    requestAnimationFrame(() => {
      if (after) measure(after);
      measure(key);
    });
  }

  return { scroll, content, blocks, tracker, measure, ask };
}

export type Reveal = ReturnType<typeof createReveal>;
export const useReveal = (windowMs?: number): Reveal => useState(() => createReveal(windowMs))[0];

export interface RevealBodyProps {
  reveal: Reveal;
  gap?: keyof typeof space;
  children: ReactNode;
}

export function RevealBody({ reveal, gap = 'lg', children }: RevealBodyProps) {
  const { tracker } = reveal;
  const below = useMoreBelow();
  useEffect(() => tracker.reset(), [tracker]);
  return (
    <>
      <Body
        ref={reveal.scroll}
        scrollEventThrottle={SCROLL_EVENTS_MS}
        onScrollBeginDrag={tracker.drag}
        onContentSizeChange={(_width, height) => below.content(height)}
        onScroll={({ nativeEvent: { contentOffset } }) => {
          tracker.scrolled(contentOffset.y);
          below.scrolled(contentOffset.y);
        }}
        onLayout={({ nativeEvent: { layout } }) => {
          tracker.viewport(layout.height);
          below.view(layout.height);
        }}
      >
        <View ref={reveal.content} collapsable={false} style={{ gap: space[gap] }}>
          {children}
        </View>
      </Body>
      <MoreBelow show={below.more} />
    </>
  );
}

export function RevealBlock({
  reveal,
  id,
  children,
}: {
  reveal: Reveal;
  id: string;
  children: ReactNode;
}) {
  return (
    <View
      ref={(view) => void reveal.blocks.set(id, view)}
      collapsable={false}
      onLayout={() => reveal.measure(id)}
    >
      {children}
    </View>
  );
}
