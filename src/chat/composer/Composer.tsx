/** The text field with its buttons. Typing renders only this part of the screen again. */

import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AttachButton, useCanAttach } from '#/chat/attach/attachControls';
import { useChatState, useChatView } from '#/chat/chatContext';
import { ComposerPreview } from '#/chat/linkPreview/ComposerPreview';
import { ScheduleButton } from '#/chat/schedule/scheduleControls';
import { useT } from '#/i18n/t';
import { bodyTooLong, MAX_BODY } from '#/model/chats/limits';
import { Icon } from '#/ui/controls/Icon';
import { keepFocus } from '#/ui/controls/keepFocus';
import { Tap } from '#/ui/controls/Tap';
import { GrowingField } from '#/ui/fields/GrowingField';
import { useTheme } from '#/ui/theme/theme';
import { FONT_CAP, fontSize, radius, space, TOUCH } from '#/ui/theme/tokens';
import { TargetBar } from './ComposerBars';
import { canSend } from './composerSending';
import { FormatBar } from './FormatBar';
import { MentionList } from './MentionList';

const LINE_HEIGHT = 22;

export function Composer() {
  const t = useT();
  const { c, name } = useTheme();
  const { composing } = useChatView();
  const text = useChatState((now) => now.text);
  const forced = useChatState((now) => now.forced);
  const [isFocused, setFocused] = useState(false);
  const canAttach = useCanAttach();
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
            onFocus={() => setFocused(true)}
            onBlur={() => {
              setFocused(false);
              composing.deselect();
            }}
            placeholder={placeholder}
            aria-label={placeholder}
            placeholderTextColor={c['fg-3']}
            selectionColor={c.accent}
            keyboardAppearance={name}
            maxFontSizeMultiplier={FONT_CAP.ui}
            minHeight={TOUCH}
            maxHeight={120}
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

function SendButton() {
  const { composing } = useChatView();
  const t = useT();
  const { c } = useTheme();
  const isReady = useChatState(canSend);
  const isTooLong = useChatState((now) => bodyTooLong(now.text));
  const label = t('mob.chat.send');
  return (
    <Tap
      {...keepFocus}
      feedback="onFill"
      role="button"
      aria-label={isTooLong ? `${label}, ${t('shared.message.tooLong', { max: MAX_BODY })}` : label}
      aria-disabled={!isReady}
      disabled={!isReady}
      onPress={composing.send}
      hitSlop={4}
      style={[styles.send, { backgroundColor: isReady ? c.accent : c.control }]}
    >
      <Icon name="arrowUp" size={20} stroke={2.2} color={isReady ? c['accent-fg'] : c['fg-3']} />
    </Tap>
  );
}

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
  send: {
    width: 36,
    height: 36,
    margin: space.xs,
    borderRadius: radius.pill,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
});
