/**
 * One message of the open conversation. It draws and reports; what a press does is its owner's
 * matter. A kind of message that has no card of its own yet shows the line that lists show.
 */

import { Animated, StyleSheet, View } from 'react-native';
import { bubbleKeys } from '#/chat/list/messageKeys';
import { ReplyMark } from '#/chat/list/ReplyMark';
import { useSwipeReply } from '#/chat/list/swipeReply';
import type { BubbleProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import { previewOf } from '#/model/messages/previewOf';
import type { MessageRow } from '#/model/records';
import { haptics } from '#/platform/haptics';
import { useHold } from '#/ui/controls/hold';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { BubbleHead } from './BubbleHead';
import { BubbleText } from './BubbleText';
import { BUBBLE_SIDE, BUBBLE_TOP, bubbleLook, REACTION_ROOM } from './bubbleLook';
import { type BubbleAction, bubbleActions, bubbleLabel } from './bubbleWords';
import { ReactionRow, shownReactions } from './ReactionRow';
import { plainParts, type TextParts, textParts } from './textParts';

export function Bubble(props: BubbleProps) {
  const { m, first, onMenu, onReact } = props;
  const t = useT();
  const isMine = m.from === 'me';
  const menu = onMenu && ((href?: string) => openMenuWithHaptics(onMenu, href));
  const hold = useHold(menu && (() => menu()));
  const swipe = useSwipeReply(props.onReply);
  const theme = useTheme();
  const look = bubbleLook(theme, isMine);
  const parts = partsOf(m, t);
  const isBare = parts.emoji > 0;
  const reactions = m.deleted ? [] : shownReactions(m.reactions);
  const shape = [
    isBare ? styles.bare : look.body,
    !first && look.joined,
    reactions.length > 0 && styles.reacted,
  ];
  const actions = bubbleActions(props);
  return (
    <View style={first ? styles.firstRow : styles.row}>
      {swipe.isSwiping && <ReplyMark offset={swipe.offset} />}
      <Animated.View
        {...swipe.handlers}
        style={[
          isMine ? styles.mine : styles.theirs,
          // Hundreds of shifted rows would cost every frame of scrolling.
          swipe.isSwiping && { transform: [{ translateX: swipe.offset }] },
        ]}
      >
        <View
          {...hold.handlers}
          {...bubbleKeys(menu && (() => menu()))}
          accessible
          role="group"
          aria-label={bubbleLabel(props)}
          accessibilityActions={actions}
          onAccessibilityAction={({ nativeEvent }) => act(actions, nativeEvent.actionName)}
          style={shape}
        >
          <BubbleHead
            bubble={props}
            // Without a fill of its own, the light ink of own messages would not show.
            look={isBare ? bubbleLook(theme, false) : look}
            onHold={menu && (() => menu())}
          />
          <BubbleText
            bubble={props}
            parts={parts}
            look={look}
            hasReactions={reactions.length > 0}
            onLinkMenu={menu}
            onScrolling={swipe.hold}
          />
        </View>
        {reactions.length > 0 && <ReactionRow reactions={reactions} onReact={onReact} />}
      </Animated.View>
    </View>
  );
}

function openMenuWithHaptics(onMenu: (href?: string) => void, href?: string) {
  haptics?.impact();
  onMenu(href);
}

const act = (actions: readonly BubbleAction[], name: string) =>
  actions.find((action) => action.name === name)?.run();

function partsOf(m: MessageRow, t: ReturnType<typeof useT>): TextParts {
  if (m.deleted) return plainParts(t('mob.bubble.deleted'));
  return m.kind === 'text' ? textParts(m) : plainParts(previewOf(m));
}

const row = { paddingHorizontal: BUBBLE_SIDE, marginTop: 3 } as const;
const bubble = { maxWidth: '82%' } as const;
const styles = StyleSheet.create({
  row,
  firstRow: { ...row, marginTop: 10 },
  // Touches belong to the gestures: a browser would begin to select the text.
  mine: { ...bubble, alignSelf: 'flex-end', userSelect: 'none' },
  theirs: { ...bubble, alignSelf: 'flex-start', userSelect: 'none' },
  bare: { paddingHorizontal: space.xxs },
  reacted: { paddingBottom: BUBBLE_TOP + REACTION_ROOM },
});
