/** The bars above the text field: the message being answered or edited, and the character counter. */

import { StyleSheet, View } from 'react-native';
import { abilitiesIn } from '#/chat/abilities';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { MAX_BODY } from '#/model/chats/limits';
import { authorOf, previewOf } from '#/model/messages/previewOf';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { shownLength } from './composerSending';

/**
 * Shows at most one target. Both values come from the chat state, and closing the bar calls the
 * matching action in composing, which changes that state and so removes the bar.
 */
export function TargetBar() {
  const { composing } = useChatView();
  const { chat } = useChatProps();
  const t = useT();
  const editing = useChatState((now) => now.editing);
  const replyTo = useChatState((now) => now.replyTo);
  // The edit is checked first, in step with startEditing, which clears replyTo. A file without a
  // caption has an empty text, so the bar shows its file name, or a blank line if it has none.
  if (editing) {
    return (
      <Bar
        icon="edit"
        heading={t('mob.chat.editMessage')}
        line={editing.text || (editing.fileName ?? '')}
        closeLabel={t('mob.chat.cancelEdit')}
        onClose={composing.stopEditing}
      />
    );
  }
  if (!replyTo) return null;
  // The user's own messages carry 'me' as their sender and get a translated word in place of a
  // name.
  const name = replyTo.from === 'me' ? t('mob.chat.yourself') : authorOf(replyTo, chat);
  return (
    <Bar
      icon="reply"
      heading={t('mob.chat.replyingTo', { name })}
      line={previewOf(replyTo)}
      closeLabel={t('mob.chat.cancelReply')}
      onClose={composing.cancelReply}
    />
  );
}

interface BarProps {
  icon: IconName;
  heading: string;
  /**
   * May contain line breaks; Bar flattens them.
   */
  line: string;
  closeLabel: string;
  onClose(): void;
}

/**
 * Runs of white space become one space before the text is cut to one line. Without that, a message
 * such as "Hi", a blank line and "there" would show just "Hi", where it now shows "Hi there".
 */
function Bar({ icon, heading, line, closeLabel, onClose }: BarProps) {
  const { c } = useTheme();
  return (
    <View style={styles.bar}>
      <Icon name={icon} size={18} color={c.accent} />
      <View style={styles.lines}>
        <AppText size="small" tone="accent" weight="600">
          {heading}
        </AppText>
        <AppText size="small" tone="fg-2" numberOfLines={1}>
          {line.replace(/\s+/g, ' ')}
        </AppText>
      </View>
      <IconButton icon="close" size={18} label={closeLabel} onPress={onClose} />
    </View>
  );
}

/** Appears near the length limit, and beyond it offers to send the text as a file. */
export function LengthRow() {
  const view = useChatView();
  const can = abilitiesIn(useChatProps().chat);
  const t = useT();
  // Undefined up to 200 characters below the limit. With a limit of 4000, a text of 3800
  // characters shows no counter and one of 3801 does. Characters are code points, so an emoji such
  // as 😀 counts once although it takes two places in the string.
  const length = useChatState(({ text }) => shownLength(text));
  // Compared with undefined to get a plain boolean. The file button is left out during an edit,
  // because sendAsFile sends a new message and doesn't save the one being edited.
  const isEditing = useChatState(({ editing }) => editing !== undefined);
  if (length === undefined) return null;
  // Exactly MAX_BODY characters still fit: 4000/4000 is shown in the normal tone, 4001/4000 in the
  // danger tone.
  const isTooLong = length > MAX_BODY;
  return (
    <View style={styles.length}>
      {isTooLong && !isEditing && can.attach && (
        <TextButton
          size="small"
          label={t('shared.preview.asFile')}
          onPress={view.composing.sendAsFile}
        />
      )}
      <AppText
        size="small"
        tone={isTooLong ? 'danger' : 'fg-2'}
        aria-live="polite"
        aria-label={
          isTooLong
            ? t('shared.message.tooLong', { max: MAX_BODY })
            : t('mob.chat.charCount', { n: length, max: MAX_BODY })
        }
        style={styles.count}
      >
        {`${length}/${MAX_BODY}`}
      </AppText>
    </View>
  );
}

/**
 * Digits of equal width keep the counter from shifting sideways while the user types.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingLeft: space.lg,
    paddingRight: space.xxs,
    paddingTop: space.xs,
  },
  lines: { flex: 1, minWidth: 0 },
  length: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: space.sm,
    minHeight: 28,
    paddingHorizontal: space.md,
  },
  count: { fontVariant: ['tabular-nums'] },
});
