/**
 * One message of the open conversation: its sender and quote, the card of its kind, its text and its
 * reactions. It only renders and calls its callbacks.
 */

import { useRef, useState } from 'react';
import { Animated, StyleSheet, View, type ViewProps } from 'react-native';
import { BUBBLE_IMAGE } from '#/chat/attachments/bubbleImage';
import { useUpload } from '#/chat/attachments/upload';
import { cardOf } from '#/chat/cards/cardOf';
import type { MessageCard, PrimarySlot } from '#/chat/cards/messageCard';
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
import { type BubbleAction, bubbleActions, bubbleLabel } from './bubbleAccessibility';
import { BUBBLE_SIDE, BUBBLE_TOP, bubbleLook, FRAME_EDGE, REACTION_ROOM } from './bubbleLook';
import { ReactionRow, shownReactions } from './ReactionRow';
import { plainParts, type TextParts, textParts } from './textParts';

/**
 * Everything shown is derived from `props` on each render: the message gives the card, the card
 * decides which text parts there are, and the parts decide whether the bubble has a fill. The
 * hooks are all called unconditionally, ahead of any choice by kind, so a message may change its
 * kind or be deleted while its row stays mounted.
 */
export function Bubble(props: BubbleProps) {
  const { m, first, onMenu, onReact } = props;
  const t = useT();
  const isMine = m.from === 'me';
  // Stays undefined without `onMenu`, so the children can tell that there is no menu. The `href`
  // is given only when a link was held.
  const menu = onMenu && ((href?: string) => openMenuWithHaptics(onMenu, href));
  // Drops its arguments. A press handler is called with an event, which would otherwise arrive as
  // `href`.
  const plainMenu = menu && (() => menu());
  const hold = useHold(plainMenu);
  const swipe = useSwipeReply(props.onReply);
  const theme = useTheme();
  const look = bubbleLook(theme, isMine);
  const { card, onBroken } = useCard(m);
  const upload = useUpload(m, props.onCancelUpload);
  // One ref goes both to the card's `primaryAction` and to its `Content`, so the two share a value
  // without a new render.
  const primary: PrimarySlot = useRef(undefined);
  const parts = partsOf(m, card, t);
  // `emoji` is a count, so 0 and a missing `parts` both mean an ordinary bubble.
  const isBare = Boolean(parts?.emoji);
  // A deleted message may still carry reactions in its record; they are left out here, which also
  // removes the room kept for them.
  const reactions = m.deleted ? [] : shownReactions(m.reactions);
  // Later entries win. `reacted` comes last so that its bottom padding replaces the one of the
  // body or the bare style.
  const shape = [
    isBare ? styles.bare : look.body,
    !first && look.joined,
    reactions.length > 0 && styles.reacted,
  ];
  const actions = bubbleActions(props, card?.primaryAction?.(props, primary), upload?.onCancel);
  // Set on the bubble's own view, unless the card has `ownsAccessibility`. `Content` receives it
  // in either case and can put it on an element of its own.
  const a11y = accessibilityOf(props, actions);
  return (
    <View style={first ? styles.firstRow : styles.row}>
      {swipe.isSwiping && <ReplyMark offset={swipe.offset} />}
      <Animated.View
        {...swipe.handlers}
        style={[
          isMine ? styles.mine : styles.theirs,
          card?.isFramed && styles.framed,
          // A transform on hundreds of rows would slow down scrolling.
          swipe.isSwiping && { transform: [{ translateX: swipe.offset }] },
        ]}
      >
        <View
          {...hold.handlers}
          {...bubbleKeys(plainMenu)}
          {...(!card?.ownsAccessibility && a11y)}
          style={shape}
        >
          <BubbleHead
            bubble={props}
            // The light text of own messages would be invisible without the bubble's fill.
            look={isBare ? bubbleLook(theme, false) : look}
            onHold={plainMenu}
          />
          {card && (
            <card.Content
              bubble={props}
              look={look}
              onMenu={plainMenu}
              primary={primary}
              a11y={a11y}
              upload={upload}
              onBroken={onBroken}
            />
          )}
          <BubbleText
            bubble={props}
            parts={parts}
            upload={upload}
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

/** A picture that can't be rendered becomes a file row, until the message gets another picture. */
function useCard(m: MessageRow) {
  // Holds the key of the picture that failed instead of a flag, so nothing has to be reset when
  // the message changes.
  const [brokenKey, setBrokenKey] = useState<string>();
  // If "a p1" failed and the preview becomes p2, the key is "a p2", which no longer equals the
  // stored one, and the picture is tried again.
  const key = `${m.mediaId} ${m.preview}`;
  // `onBroken` keeps the key of the render it was made in. A late failure of an earlier picture
  // therefore stores the earlier key and leaves the current picture alone.
  return { card: cardOf(m, brokenKey === key), onBroken: () => setBrokenKey(key) };
}

function openMenuWithHaptics(onMenu: (href?: string) => void, href?: string) {
  haptics?.impact();
  onMenu(href);
}

/**
 * The same list is declared to the system and searched when an action is chosen, so the two can't
 * differ. Names must be unique, as the first match runs.
 */
const accessibilityOf = (props: BubbleProps, actions: BubbleAction[]): ViewProps => ({
  accessible: true,
  role: 'group',
  'aria-label': bubbleLabel(props),
  accessibilityActions: actions,
  onAccessibilityAction: ({ nativeEvent }) =>
    actions.find(({ name }) => name === nativeEvent.actionName)?.run(),
});

/** The text of the bubble; undefined for a card without a caption. */
function partsOf(
  m: MessageRow,
  card: MessageCard | undefined,
  t: ReturnType<typeof useT>,
): TextParts | undefined {
  // Deletion is tested first, so that neither a card's caption nor the old text shows through.
  if (m.deleted) return plainParts(t('mob.bubble.deleted'));
  if (card) return card.hasCaption && m.text ? textParts(m) : undefined;
  // A kind that has no card and is not text falls back to its one-line preview, so the bubble is
  // not empty.
  return m.kind === 'text' ? textParts(m) : plainParts(previewOf(m));
}

const row = { paddingHorizontal: BUBBLE_SIDE, marginTop: 3 } as const;
/**
 * The limit for ordinary bubbles. `framed` is applied after `mine` or `theirs`, so its 92%
 * replaces this one for framed cards.
 */
const bubble = { maxWidth: '82%' } as const;
const styles = StyleSheet.create({
  row,
  firstRow: { ...row, marginTop: 10 },
  // A browser would otherwise start selecting text on a long press or swipe.
  mine: { ...bubble, alignSelf: 'flex-end', userSelect: 'none' },
  theirs: { ...bubble, alignSelf: 'flex-start', userSelect: 'none' },
  framed: { width: BUBBLE_IMAGE.width + 2 * FRAME_EDGE, maxWidth: '92%' },
  bare: { paddingHorizontal: space.xxs },
  reacted: { paddingBottom: BUBBLE_TOP + REACTION_ROOM },
});
