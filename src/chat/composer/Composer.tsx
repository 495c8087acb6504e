/** The text field with its buttons. Typing renders only this part of the screen again. */

import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { patch } from '#/base/store';
import { abilitiesIn } from '#/chat/abilities';
import { AttachButton, useCanAttach } from '#/chat/attach/attachControls';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import { ComposerPreview } from '#/chat/linkPreview/ComposerPreview';
import { ScheduleButton } from '#/chat/schedule/scheduleControls';
import { useT } from '#/i18n/t';
import { bodyTooLong, MAX_BODY } from '#/model/chats/limits';
import { GrowingField } from '#/ui/fields/GrowingField';
import { useHasRoomForFieldOnly } from '#/ui/frame/KeyboardSafe';
import { isTabbing } from '#/ui/keyboard/tabKey';
import { useTheme } from '#/ui/theme/theme';
import { FONT_CAP, fontSize, radius, space, TOUCH } from '#/ui/theme/tokens';
import { TargetBar } from './ComposerBars';
import { canSend } from './composerSending';
import { FormatBar } from './FormatBar';
import { MainButton } from './MainButton';
import { MentionList } from './MentionList';

/**
 * The field's vertical padding is derived from this, half of what TOUCH leaves over, so one line
 * of text plus its padding is exactly TOUCH high. Change the line height here and not in the
 * styles, or a single line no longer matches the field's minimum height.
 */
const LINE_HEIGHT = 22;
const MAX_HEIGHT = 120;
/** Two lines, which leave room for the message that is being answered. */
const MAX_HEIGHT_WHEN_LOW = TOUCH + LINE_HEIGHT;

/**
 * The field is controlled: a keystroke goes to composing.type, which stores the text, and it comes
 * back here as the value. Enter first tries to complete a mention and sends only if complete()
 * returns false, so picking a name with the keyboard doesn't send a half-typed message.
 */
export function Composer() {
  const t = useT();
  const { c, name } = useTheme();
  const { composing, state } = useChatView();
  const text = useChatState((now) => now.text);
  // Set when code moves the cursor, after a mention or a format. The next selection that the field
  // reports clears it through composing.select, which gives control of the cursor back to the
  // user.
  const forced = useChatState((now) => now.forced);
  // Local state is enough, because the focus changes nothing but the border colour.
  const [isFocused, setFocused] = useState(false);
  const canAttach = useCanAttach();
  const isLow = useHasRoomForFieldOnly();
  const placeholder = t('mob.chat.placeholder');
  return (
    <>
      <MentionList />
      <View
        style={[
          styles.card,
          { backgroundColor: c.surface, borderColor: isFocused ? c.accent : c['line-strong'] },
        ]}
      >
        <TargetBar />
        <ComposerPreview />
        <View style={styles.row}>
          {canAttach && <AttachButton />}
          <GrowingField
            ref={composing.attach}
            value={text}
            selection={forced}
            onChangeText={composing.type}
            onSelectionChange={({ nativeEvent }) => composing.select(nativeEvent.selection)}
            onEnter={() => composing.complete() || composing.send()}
            onTab={composing.complete}
            onEscape={composing.dismiss}
            onFocus={() => {
              setFocused(true);
              // Replying and editing reset this flag too, so whichever way the user starts to
              // write, it ends up false.
              patch(state, { isSearchLatest: false });
            }}
            onBlur={() => {
              // Deselecting hides the format bar, since that bar is drawn from the stored
              // selection.
              setFocused(false);
              // The Tab key is the way to the format bar, which needs the selection.
              if (!isTabbing()) composing.deselect();
            }}
            placeholder={placeholder}
            aria-label={placeholder}
            placeholderTextColor={c['fg-3']}
            selectionColor={c.accent}
            keyboardAppearance={name}
            maxFontSizeMultiplier={FONT_CAP.ui}
            minHeight={TOUCH}
            maxHeight={isLow ? MAX_HEIGHT_WHEN_LOW : MAX_HEIGHT}
            style={[styles.field, canAttach && styles.afterButton, { color: c.fg }]}
          />
          <ScheduleButton />
          <SendButton />
        </View>
        <FormatBar />
      </View>
    </>
  );
}

/** While there is nothing to send, it records a voice message instead. */
function SendButton() {
  // The same place holds one of two buttons. An empty field offers recording, and anything else
  // offers sending, which is disabled until canSend agrees.
  const { composing, voice } = useChatView();
  const can = abilitiesIn(useChatProps().chat);
  const t = useT();
  const isReady = useChatState(canSend);
  const isTooLong = useChatState((now) => bodyTooLong(now.text));
  // An edit never counts as empty. With "  " in the field and no edit, the microphone appears;
  // while a photo's caption is being edited, the same text keeps the send button, and canSend
  // accepts it because of the mediaId.
  const isEmpty = useChatState(({ text, editing }) => !editing && !text.trim());
  // Without the attach ability an empty field falls through to the send button, which is then
  // disabled.
  if (isEmpty && can.attach) {
    return (
      <MainButton meaning="record" icon="mic" label={t('mob.voice.record')} onPress={voice.start} />
    );
  }
  const send = t('mob.chat.send');
  // A text that is too long disables the button, so its label also gives the reason to people who
  // use a screen reader.
  const label = isTooLong ? `${send}, ${t('shared.message.tooLong', { max: MAX_BODY })}` : send;
  return (
    <MainButton
      meaning="send"
      icon="arrowUp"
      label={label}
      disabled={!isReady}
      onPress={composing.send}
    />
  );
}

/**
 * The afterButton style comes later in the field's style array, so its zero replaces the left
 * padding when the attach button already fills that space.
 */
const styles = StyleSheet.create({
  card: { borderWidth: 1, borderRadius: radius.xl },
  row: { flexDirection: 'row', alignItems: 'flex-end' },
  field: {
    flex: 1,
    minWidth: 0,
    paddingLeft: space.lg,
    paddingRight: space.sm,
    paddingVertical: (TOUCH - LINE_HEIGHT) / 2,
    fontSize: fontSize.lead,
    lineHeight: LINE_HEIGHT,
  },
  afterButton: { paddingLeft: 0 },
});
