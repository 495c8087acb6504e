/** The header of a conversation: its picture, name and status, and its buttons. */

import type { ReactNode } from 'react';
import { Keyboard, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useChatProps } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import { usePresenceLabel } from '#/model/people/presence';
import type { ChatRow } from '#/model/records';
import { spokenTitle, statusLine } from '#/ui/chatStatus';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { Avatar } from '#/ui/pictures/Avatar';
import { useTextScale } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space, TOUCH } from '#/ui/theme/tokens';
import { CallButtons } from './CallButtons';
import { profileTarget } from './profileTarget';

/** The block above the messages; `children` are the bars below its first row. */
export function HeaderBlock({ children }: { children: ReactNode }) {
  const { c } = useTheme();
  // The inset is padding inside the block, not a margin around it, so the block's own colour also
  // fills the strip behind the status bar.
  const { top } = useSafeAreaInsets();
  return (
    <View
      style={[
        styles.block,
        { paddingTop: top, backgroundColor: c.surface, borderBottomColor: c.line },
      ]}
    >
      {children}
    </View>
  );
}

export interface ChatHeaderProps {
  onBack(): void;
  onMenu(): void;
}

/**
 * Grows with the text size. In a narrower window the buttons would leave the title only a few
 * letters, so the picture gives way and the status gets a line of its own.
 */
const ROOMY_WIDTH = 280;

/** For parts that the title's label already speaks for. */
const UNSPOKEN = { 'aria-hidden': true, importantForAccessibility: 'no-hide-descendants' } as const;

/**
 * Lays out the row in two ways. In a roomy window the picture is shown and the title holds the
 * status; in a cramped one the picture is left out and the status moves below the row.
 * `hideStatus` and the second `Status` hang on the same flag, so the status is drawn in one place
 * at a time.
 */
export function ChatHeader({ onBack, onMenu }: ChatHeaderProps) {
  const inputs = useChatProps();
  const t = useT();
  const { chat, offline = false } = inputs;
  // The limit grows with the text: at a scale of 1.5 it is 280 × 1.5 = 420, so a window 400 wide
  // is cramped, while at a scale of 1 it is roomy.
  const isCramped = useWindowDimensions().width < ROOMY_WIDTH * useTextScale();
  const target = profileTarget(chat);
  // Stays undefined when there is no profile to open. The picture is then disabled, and the title
  // turns from a button into a heading.
  const open = target
    ? () => {
        // Puts the keyboard away first, so that it isn't left up from the composer while the
        // profile opens.
        Keyboard.dismiss();
        inputs.onProfile(target);
      }
    : undefined;
  // The picture opens the same profile as the title. `tabIndex` keeps it out of the keyboard's tab
  // order, so one action isn't reached twice.
  return (
    <>
      <View style={styles.row}>
        <IconButton icon="back" label={t('mob.chat.back')} onPress={onBack} />
        {!isCramped && (
          <Tap {...UNSPOKEN} feedback="none" disabled={!open} tabIndex={-1} onPress={open}>
            <Avatar
              name={chat.name}
              hue={chat.hue}
              photo={chat.photo}
              online={chat.online}
              size={40}
            />
          </Tap>
        )}
        <HeaderTitle chat={chat} offline={offline} hideStatus={isCramped} onPress={open} />
        <CallButtons inputs={inputs} />
        {onMenu && <IconButton icon="moreVertical" label={t('mob.chat.menu')} onPress={onMenu} />}
      </View>
      {isCramped && (
        <View {...UNSPOKEN}>
          <Status chat={chat} offline={offline} isBelow />
        </View>
      )}
    </>
  );
}

/**
 * Without `onPress` the title can't be pressed. `hideStatus` is set when the caller draws the
 * status elsewhere.
 */
export interface HeaderTitleProps {
  chat: ChatRow;
  offline: boolean;
  hideStatus?: boolean;
  onPress?(): void;
}

/**
 * Draws the name with its marks and, unless hidden, the status, all inside one element with one
 * spoken label.
 */
export function HeaderTitle({ chat, offline, hideStatus, onPress }: HeaderTitleProps) {
  const t = useT();
  // Renders the title again whenever the "seen … ago" text changes.
  usePresenceLabel(chat);
  // Shared by both wrappers below, so a title looks the same whether or not it can be pressed. A
  // long name shrinks and is cut, while the marks before it stay whole.
  const lines = (
    <>
      <View style={styles.nameRow}>
        {chat.e2ee && <NameMark icon="lock" />}
        {isProtected(chat) && <NameMark icon="shield" />}
        <AppText size="lead" weight="600" numberOfLines={1} style={styles.name}>
          {chat.name}
        </AppText>
      </View>
      {!hideStatus && <Status chat={chat} offline={offline} />}
    </>
  );
  // Made from the chat rather than from the lines drawn, so it doesn't depend on `hideStatus`.
  const label = spokenTitle(chat, offline);
  // A button that does nothing would mislead a screen reader, so this case is a heading.
  // `accessible` joins the lines into one element that is read by its label.
  if (!onPress) {
    return (
      <View accessible role="heading" aria-label={label} style={styles.title}>
        {lines}
      </View>
    );
  }
  return (
    <Tap
      role="button"
      aria-label={label}
      accessibilityHint={t('mob.profile.view')}
      onPress={onPress}
      style={styles.title}
    >
      {lines}
    </Tap>
  );
}

function Status({ chat, offline, isBelow }: HeaderTitleProps & { isBelow?: boolean }) {
  // Called only for the new render it causes. The title's own call isn't enough, because in a
  // cramped window this component stands outside the title.
  usePresenceLabel(chat);
  const { text, tone } = statusLine(chat, offline);
  // An empty status takes up no line, which leaves the name centred in the height of the row.
  if (text === '') return null;
  // Beside the buttons the text is held to two lines. Below the row it has the full width and may
  // wrap as often as it needs.
  return (
    <AppText
      size="meta"
      tone={tone}
      numberOfLines={isBelow ? undefined : 2}
      style={[styles.status, isBelow && styles.statusBelow]}
    >
      {text}
    </AppText>
  );
}

function NameMark({ icon }: { icon: IconName }) {
  const { c } = useTheme();
  return <Icon name={icon} size={14} stroke={2.2} color={c['fg-3']} />;
}

/**
 * In `title`, `flex: 1` takes the room the buttons leave, and `minWidth: 0` lets it become
 * narrower than its text, so a long name is cut instead of pushing the buttons out of the window.
 */
const styles = StyleSheet.create({
  block: { borderBottomWidth: StyleSheet.hairlineWidth, zIndex: 1 },
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: space.xs,
    paddingVertical: space.xs,
  },
  title: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    justifyContent: 'center',
    marginLeft: space.xs,
    paddingHorizontal: space.sm,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  nameRow: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  name: { flexShrink: 1 },
  // Two lines fit under the name without making the header higher.
  status: { lineHeight: 15, textAlign: 'left' },
  // It starts where the name does.
  statusBelow: {
    marginTop: -space.sm,
    paddingLeft: TOUCH + space.lg,
    paddingRight: GUTTER,
    paddingBottom: space.sm,
  },
});
