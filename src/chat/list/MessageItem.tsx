/**
 * One row of the message list: the unread divider and the day above a message, the message, and in
 * selection mode its check box. It renders again only when one of its own inputs changes.
 */

import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import type { ChatAbilities } from '#/chat/abilities';
import { Bubble } from '#/chat/bubble/Bubble';
import { canReply } from '#/chat/menus/menuSubject';
import type { BubblePoll, BubbleProps, MessageCallbacks, RowSummary } from '#/chat/types';
import { forwardPlan } from '#/model/messages/forwarding';
import type { BubbleRow } from '#/model/messages/messageRows';
import { previewOf } from '#/model/messages/previewOf';
import type { MessageRow } from '#/model/records';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { messageRow } from './messageKeys';
import { DayChip, SystemNotice, UnreadDivider } from './rowMarks';

/** The part of the user's abilities that rows need. It is rebuilt only when one of them changes. */
export type RowAbilities = Pick<ChatAbilities, 'write' | 'retry' | 'loadHistory'>;

export interface MessageItemProps {
  row: BubbleRow;
  chat: RowSummary;
  can: RowAbilities;
  /**
   * One object serves all rows. Its methods take the message as an argument, so a row needs no
   * callbacks of its own that would defeat the memo.
   */
  act: MessageCallbacks;
  /** Above 0 on the first unread message. */
  unreadCount: number;
  isStarred: boolean;
  poll?: BubblePoll;
  isFlashed: boolean;
  /** Missing outside selection mode. */
  isPicked?: boolean;
}

/**
 * The memo compares props by identity, so the caller has to pass the same row, chat, can and act
 * objects while their content is unchanged.
 */
export const MessageItem = memo(function MessageItem(props: MessageItemProps) {
  const { row, unreadCount, isFlashed, isPicked, act } = props;
  const { c } = useTheme();
  // False means an unpicked message in selection mode, and undefined means no selection mode. A
  // plain truth test would hide the boxes of all unpicked messages.
  const isPicking = isPicked !== undefined;
  return (
    <View {...messageRow}>
      {unreadCount > 0 && <UnreadDivider count={unreadCount} />}
      {row.newDay && <DayChip day={row.m.day} onPress={act.dates} />}
      {row.m.kind === 'system' ? (
        <SystemNotice text={row.m.text} />
      ) : (
        <View style={(isPicked || isFlashed) && { backgroundColor: c['accent-soft'] }}>
          <View style={isPicking && styles.indented}>
            <Bubble {...bubbleProps(props)} />
          </View>
          {isPicking && <PickBox message={row.m} isPicked={isPicked} onToggle={act.togglePicked} />}
        </View>
      )}
    </View>
  );
});

/**
 * Binds the shared callbacks to this row's message and leaves a handler undefined where its action
 * doesn't apply. The closures are new on each call, so it is the memo on MessageItem that spares
 * an unchanged row.
 */
function bubbleProps({ row, chat, can, act, isStarred, poll }: MessageItemProps): BubbleProps {
  const { m, first, replied } = row;
  const { replyTo, deleted } = m;
  // Also guarantees that `replied` is set where onQuote uses it with an exclamation mark.
  const isQuoted = Boolean(replied && !deleted);
  // The message answers another one that the row doesn't hold, but that loading history may bring.
  // With replyTo 'a', no `replied` and loadHistory true, onRevealReply asks for 'a'. This and
  // isQuoted are never both true, as one needs `replied` and the other its absence.
  const isHidden = Boolean(replyTo && !replied && !deleted && can.loadHistory);
  return {
    m,
    chat,
    first,
    replied,
    starred: isStarred,
    poll,
    onReact: (emoji) => act.react(m, emoji),
    onReply: canReply(chat, can.write, m) ? () => act.reply(m) : undefined,
    onMenu: deleted ? undefined : (href) => act.menu(m, href),
    onRetry: can.retry ? () => act.retry(m) : undefined,
    onFailed: () => act.failed(m),
    onCancelUpload: can.retry ? () => act.cancelUpload(m) : undefined,
    onOpenImage: () => act.openImage(m),
    onOpenFile: () => act.openFile(m),
    onOpenPart: (block) => act.openPart(m, block),
    onGrow: act.grow,
    onQuote: isQuoted ? () => act.quote(replied!) : undefined,
    onRevealReply: isHidden ? () => act.revealReply(replyTo!) : undefined,
    onProfile: chat.canProfile && m.from !== 'me' ? () => act.profile(m.from) : undefined,
  };
}

interface PickBoxProps {
  /**
   * Gives the check box its spoken label and is handed back by onToggle.
   */
  message: MessageRow;
  isPicked: boolean;
  onToggle(message: MessageRow): void;
}

/** Covers the whole row, so that no control in the bubble receives the tap. */
function PickBox({ message, isPicked, onToggle }: PickBoxProps) {
  const { c } = useTheme();
  // The border colour is set in both states, so the box keeps its outline when it is not filled.
  const look = isPicked
    ? { backgroundColor: c.accent, borderColor: c.accent }
    : { borderColor: c['field-line'] };
  // A message without a forward plan only gets a dimmed box. Its tap still reaches onToggle, which
  // decides what happens.
  return (
    <Tap
      feedback="none"
      role="checkbox"
      aria-label={previewOf(message)}
      aria-checked={isPicked}
      onPress={() => onToggle(message)}
      style={styles.pick}
    >
      <View style={[styles.box, look, !forwardPlan(message) && styles.refused]}>
        {isPicked && <Icon name="check" size={14} stroke={3} color={c['accent-fg']} />}
      </View>
    </Tap>
  );
}

/**
 * The pick layer lies over the row and takes no space in the layout, so `indented` keeps 36 free
 * on the left for the box, which is 22 wide.
 */
const styles = StyleSheet.create({
  indented: { paddingLeft: 36 },
  pick: { ...StyleSheet.absoluteFill, justifyContent: 'center', paddingLeft: space.md },
  box: {
    width: 22,
    height: 22,
    borderRadius: radius.md,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  refused: { opacity: 0.35 },
});
