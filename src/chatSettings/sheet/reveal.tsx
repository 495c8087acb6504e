/** The sheet's scrolling body, and the means to bring a block at any depth into view. */
import { type ReactNode, useEffect, useState } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { Body } from '#/ui/frame/Body';
import { revealer } from '#/ui/frame/revealer';
import { MoreBelow, useMoreBelow } from '#/ui/layout/MoreBelow';
import { space } from '#/ui/theme/tokens';

const SCROLL_EVENTS_MS = 64;

function createReveal() {
  const scroll: { current: ScrollView | null } = { current: null };
  const content: { current: View | null } = { current: null };
  const blocks = new Map<string, View | null>();
  const tracker = revealer((y) => scroll.current?.scrollTo({ y }));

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
export const useReveal = (): Reveal => useState(createReveal)[0];

export function RevealBody({ reveal, children }: { reveal: Reveal; children: ReactNode }) {
  const { tracker } = reveal;
  const below = useMoreBelow();
  useEffect(() => tracker.reset(), [tracker]);
  return (
    <>
      <Body
        ref={reveal.scroll}
        contentContainerStyle={styles.body}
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
        <View ref={reveal.content} collapsable={false} style={styles.content}>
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

const styles = StyleSheet.create({
  body: { paddingTop: 0 },
  content: { gap: space.lg },
});
