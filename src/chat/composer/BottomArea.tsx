/** Below the messages: the composer, or the reason why the user can't write. */

import { type ReactNode, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isAbortError } from '#/base/errors';
import { useStorePart } from '#/base/store';
import { abilitiesIn, readOnlyReason } from '#/chat/abilities';
import { ClipboardChip } from '#/chat/attach/ClipboardChip';
import { useChatProps, useChatState, useChatView } from '#/chat/chatContext';
import { focusFallback, restoreFocus } from '#/chat/restoreFocus';
import { ScheduledBar } from '#/chat/schedule/scheduleControls';
import { useGivesWay } from '#/chat/useGivesWay';
import { useHasRoomForBars } from '#/chat/useHasRoomForBars';
import { VoiceBar } from '#/chat/voice/VoiceBar';
import { setBlocked } from '#/chatSettings/blocking';
import { t, useT } from '#/i18n/t';
import { isChannelReader } from '#/model/chats/channels';
import { saveFailedText } from '#/model/chats/saveFailedText';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { Alert } from '#/ui/overlays/dialogs';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { Composer } from './Composer';
import { LengthRow } from './ComposerBars';

export function BottomArea() {
  const inputs = useChatProps();
  const { bottom } = useSafeAreaInsets();
  const isPicking = useChatState((now) => now.picked !== undefined);
  // Ending a selection, blocking and unblocking each remove the control that had the focus.
  useEffect(() => (isPicking ? () => restoreFocus() : undefined), [isPicking]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the clean-up must run on each change.
  useEffect(() => () => restoreFocus(), [inputs.chat.blocked]);
  const hasRoomForBars = useHasRoomForBars();
  const notice = noticeFor(inputs.chat);
  const { voice } = useChatView();
  // Any phase but 'idle' counts, so a recording that is on hold keeps its bar too.
  const hasVoice = useStorePart(voice.state, ({ phase }) => phase !== 'idle');
  // A recording stays in view.
  const isHidden = useGivesWay() === 'composer' && !hasVoice;
  // A call needs the microphone, and behind a notice a recording would go on unseen.
  const mustStopRecording = Boolean(inputs.inCall || notice);
  // The condition is reduced to a boolean because the notice is a new element on each render and
  // would run the effect every time. As it is, the recording is held once when a call or a notice
  // begins.
  useEffect(() => {
    if (mustStopRecording) void voice.hold();
  }, [mustStopRecording, voice]);
  // The bottom padding is the larger of the safe area and the normal gap, not their sum. Hiding
  // uses `display: 'none'`, so the composer stays mounted and keeps its local state.
  return (
    <View style={[styles.area, { paddingBottom: Math.max(bottom, space.md) }]}>
      <View {...focusFallback} style={[styles.column, isHidden && styles.hidden]}>
        {hasRoomForBars && <ScheduledBar />}
        {notice ?? <Writing hasVoice={hasVoice} />}
      </View>
    </View>
  );
}

/**
 * The voice bar and the composer replace each other, which unmounts the control that had the
 * focus; the clean-up then restores it. The clipboard chip is hidden by a prop instead, so it
 * stays mounted while a recording runs.
 */
function Writing({ hasVoice }: { hasVoice: boolean }) {
  const can = abilitiesIn(useChatProps().chat);
  const hasRoomForBars = useHasRoomForBars();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the clean-up must run on each change.
  useEffect(() => () => restoreFocus(), [hasVoice]);
  return (
    <>
      <LengthRow />
      {can.attach && <ClipboardChip hidden={hasVoice || !hasRoomForBars} />}
      {hasVoice ? <VoiceBar /> : <Composer />}
    </>
  );
}

/** The card that replaces the composer, or undefined when the user can write. */
function noticeFor(chat: ChatRow): ReactNode {
  // The order decides which card wins when several conditions hold: a removed chat offers deletion
  // even if it is a channel or blocked. The remaining reasons have no button, and only their card
  // is announced. BottomArea relies on undefined, since it falls back to the writing controls with
  // `??`.
  const reason = readOnlyReason(chat);
  if (!reason) return undefined;
  const text = t(reason);
  if (chat.removed) return <RemovedCard text={text} />;
  if (isChannelReader(chat)) return <ChannelCard text={text} />;
  return chat.blocked ? <BlockedCard text={text} /> : <NoticeCard text={text} isAnnounced />;
}

function RemovedCard({ text }: { text: string }) {
  const { onForget } = useChatProps();
  const t = useT();
  const action = { label: t('mob.removed.delete'), onPress: onForget, danger: true };
  return <NoticeCard text={text} action={action} />;
}

/**
 * Nothing changes here on a press. Once `chat.blocked` turns false, noticeFor stops returning this
 * card, and the effect in BottomArea restores the focus that its button had.
 */
function BlockedCard({ text }: { text: string }) {
  const inputs = useChatProps();
  const t = useT();
  const unblock = () => void setBlocked(inputs, false);
  return <NoticeCard text={text} action={{ label: t('shared.block.undo'), onPress: unblock }} />;
}

/**
 * The label follows `chat.muted` from the props and not a local guess, so after a failed save it
 * still tells the real state. Without `settings` the card shows its text alone, with no button.
 */
function ChannelCard({ text }: { text: string }) {
  const { chat, settings } = useChatProps();
  const t = useT();
  async function toggleMute() {
    try {
      await settings?.onMute(!chat.muted);
    } catch (error) {
      // An aborted request is not a failure to report, so it ends without an alert.
      if (isAbortError(error)) return;
      const body = saveFailedText(error, t('mob.rowMenu.failedBody'));
      Alert.alert(t('mob.rowMenu.failedTitle'), body);
    }
  }
  const label = t(chat.muted ? 'mob.rowMenu.unmute' : 'mob.rowMenu.mute');
  return (
    <NoticeCard text={text} action={settings && { label, onPress: () => void toggleMute() }} />
  );
}

interface NoticeCardProps {
  text: string;
  action?: { label: string; onPress(): void; danger?: boolean };
  isAnnounced?: boolean;
}

/**
 * With `isAnnounced` the card is a polite live region: a screen reader reads it out when it has
 * finished speaking. Cards with a button don't set it.
 */
function NoticeCard({ text, action, isAnnounced }: NoticeCardProps) {
  const { c } = useTheme();
  return (
    <View
      aria-live={isAnnounced ? 'polite' : undefined}
      style={[
        styles.card,
        { backgroundColor: c.surface, borderColor: c.divider },
        action && styles.withAction,
      ]}
    >
      <AppText size="small" tone="fg-2" style={styles.text}>
        {text}
      </AppText>
      {action && (
        <TextButton
          label={action.label}
          tone={action.danger ? 'danger' : 'accent'}
          onPress={action.onPress}
        />
      )}
    </View>
  );
}

/**
 * Both `area` and `column` need `flexShrink`, or the lack of height would not reach the content
 * inside. On wide screens the column stops at 896 and `area` centres it.
 */
const styles = StyleSheet.create({
  // Lets the list of mentions shrink where it would push the field under the keyboard.
  area: { flexShrink: 1, alignItems: 'center', paddingHorizontal: space.md, paddingTop: space.xs },
  column: { flexShrink: 1, width: '100%', maxWidth: 896 },
  hidden: { display: 'none' },
  card: {
    alignItems: 'center',
    gap: space.xxs,
    padding: space.lg,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: radius.lg,
  },
  withAction: { paddingBottom: space.xs },
  text: { textAlign: 'center' },
});
