/**
 * One chat in the list. It renders again only when a prop changes identity, so callers pass
 * stable callbacks.
 */

import { memo, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import type { ChatId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow, MessageStatus } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { CountBadge } from '#/ui/feedback/Badge';
import { AVATAR_SIZE, rowStyles } from '#/ui/frame/listLayout';
import type { SheetAction } from '#/ui/overlays/MessageSheet';
import { Avatar } from '#/ui/pictures/Avatar';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';
import { useTheme } from '#/ui/theme/theme';
import type { ColorToken } from '#/ui/theme/tokens';
import { space } from '#/ui/theme/tokens';
import { hasUnread } from './chatLists';
import { type RowLine, rowLine, spokenRow } from './rowLine';

export interface ConversationRowProps {
  chat: ChatRow;
  /** Unsent text; empty when there is none. */
  draft: string;
  /**
   * Fixed by the caller, because the list computes its scroll positions from the same number.
   */
  height: number;
  /** The chat is open beside the list. */
  isOpen: boolean;
  /**
   * Gets the chat's id, so one stable function can serve all rows.
   */
  onOpen(chatId: ChatId): void;
  /** Asks for the row's menu. */
  onMenu?(chatId: ChatId): void;
  /** The menu's actions, which screen readers offer directly. */
  actionsOf?(chat: ChatRow): readonly SheetAction[];
}

/** Android reads `selected`; browsers don't allow it on a button and get `aria-current`. */
const OPEN = { accessibilityState: { selected: true }, 'aria-current': true };

/**
 * How long a press must last, in milliseconds, before it asks for the menu instead of opening the
 * chat.
 */
const MENU_AFTER_MS = 350;

/**
 * `memo` compares the props one by one, so a changed chat must arrive as a new object: altering
 * the old one in place would leave the row as it was. Language and theme come from hooks instead
 * and reach the row even when its props stay the same.
 */
export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { chat, draft, height, isOpen, onOpen, onMenu, actionsOf } = props;
  const t = useT();
  const { c } = useTheme();
  // A label also serves as the name of its accessibility action, and the handler finds the action
  // by it. Labels must therefore differ within a row: of two equal ones, only the first could run.
  // Without `actionsOf` this is undefined and no actions are offered.
  const actions = useMemo(() => actionsOf?.(chat), [chat, actionsOf]);
  // Worked out once and used for both the spoken label and the visible preview, so the two can't
  // disagree about what the row says.
  const line = rowLine(chat, draft);
  return (
    <Tap
      role="button"
      aria-label={spokenRow(chat, line)}
      accessibilityHint={onMenu && t('mob.rowMenu.hint')}
      accessibilityActions={actions?.map(({ label }) => ({ name: label, label }))}
      onAccessibilityAction={({ nativeEvent }) =>
        actions?.find(({ label }) => label === nativeEvent.actionName)?.onPress()
      }
      onPress={() => onOpen(chat.id)}
      onLongPress={onMenu && (() => onMenu(chat.id))}
      delayLongPress={MENU_AFTER_MS}
      {...(isOpen && OPEN)}
      style={[rowStyles.row, { height }, isOpen && { backgroundColor: c['accent-soft'] }]}
    >
      {chat.type === 'space' ? (
        <SpaceAvatar type={chat.spaceType} hue={chat.hue} size={AVATAR_SIZE} />
      ) : (
        <Avatar
          name={chat.name}
          hue={chat.hue}
          size={AVATAR_SIZE}
          online={chat.online}
          photo={chat.photo}
        />
      )}
      <View style={rowStyles.texts}>
        <View style={styles.line}>
          <AppText size="lead" weight="600" numberOfLines={1} style={styles.fill}>
            {chat.name}
          </AppText>
          <AppText
            size="meta"
            cap="chrome"
            tone={hasUnread(chat) && !chat.muted ? 'accent' : 'fg-3'}
          >
            {chat.listTime}
          </AppText>
        </View>
        <View style={styles.line}>
          <Preview line={line} />
          <Marks chat={chat} />
        </View>
      </View>
    </Tap>
  );
});

/**
 * Keyed by the kind of line. `as const` keeps the values as literal token names, which a plain
 * `string` type would lose.
 */
const LINE_TONES = { message: 'fg-2', typing: 'accent', draft: 'danger' } as const;

/**
 * The `Record` type demands an entry for each status, so a newly added one doesn't compile until
 * it has a mark. 'read' and 'delivered' share an icon and differ only in tone.
 */
const STATUS_MARKS: Record<MessageStatus, { icon: IconName; tone: ColorToken }> = {
  read: { icon: 'checkDouble', tone: 'accent' },
  delivered: { icon: 'checkDouble', tone: 'fg-3' },
  sent: { icon: 'check', tone: 'fg-3' },
  sending: { icon: 'clock', tone: 'fg-3' },
  failed: { icon: 'alertCircle', tone: 'danger' },
};

/**
 * The author is nested inside the text, not placed beside it, so both flow as one line and are cut
 * off together at its end. An empty author adds nothing.
 */
function Preview({ line: { kind, text, author, status } }: { line: RowLine }) {
  const { c } = useTheme();
  // A line without a status gets no icon, and the text then starts at the left edge.
  const mark = status && STATUS_MARKS[status];
  return (
    <View style={styles.preview}>
      {mark && <Icon name={mark.icon} size={16} color={c[mark.tone]} />}
      <AppText numberOfLines={1} tone={LINE_TONES[kind]} style={styles.fill}>
        {!!author && <AppText tone="fg-3">{author}</AppText>}
        {text}
      </AppText>
    </View>
  );
}

/**
 * The pin gives way to the unread count: a pinned chat with 3 unread messages shows the count
 * alone, and the pin returns once nothing is unread. The muted bell doesn't depend on the count
 * and can stand beside either.
 */
function Marks({ chat }: { chat: ChatRow }) {
  const { pinned, muted } = chat;
  // `hasUnread` decides first, so a chat that it rejects counts as 0 here whatever its `unread`
  // says. The time above uses the same test for its accent.
  const unread = hasUnread(chat) ? chat.unread : 0;
  const t = useT();
  return (
    <>
      {pinned && unread === 0 && <Mark icon="pin" label={t('mob.row.pinned')} />}
      {muted && <Mark icon="bellOff" label={t('mob.row.muted')} />}
      <CountBadge count={unread} muted={muted} />
    </>
  );
}

/**
 * The icon has no text of its own, so the wrapping view carries the role and the label.
 */
function Mark({ icon, label }: { icon: IconName; label: string }) {
  const { c } = useTheme();
  return (
    <View role="img" aria-label={label}>
      <Icon name={icon} size={16} color={c['fg-3']} />
    </View>
  );
}

/**
 * `minWidth: 0` matters in browsers, where a flex item otherwise refuses to become narrower than
 * its content: a long preview would push the marks out of the row instead of being cut off.
 */
const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  preview: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: space.xs },
  fill: { flex: 1 },
});
