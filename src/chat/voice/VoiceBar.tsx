/** Takes the composer's place while a voice message is being recorded or waits to be sent. */
import { Animated, StyleSheet, View } from 'react-native';
import { useStore } from '#/base/store';
import { useChatView } from '#/chat/chatContext';
import { MainButton } from '#/chat/composer/MainButton';
import { useT } from '#/i18n/t';
import { MAX_VOICE_SECONDS } from '#/media/voice/voiceClip';
import { clock } from '#/model/bodies/voiceName';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { usePulse } from '#/ui/feedback/Skeleton';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * With a limit of 300 seconds the countdown appears from second 270 on, as 30 seconds are then
 * left.
 */
const WARN_WITHIN_SECONDS = 30;
const DOT = 10;

export function VoiceBar() {
  const t = useT();
  const { c } = useTheme();
  const { voice } = useChatView();
  const now = useStore(voice.state);
  // The hooks above have to run first, so that their order is the same whether the bar shows or
  // not.
  if (now.phase === 'idle') return null;
  const isHeld = now.phase === 'held';
  // A held clip's length is rounded down, so 12.8 seconds shows as 12.
  const seconds = isHeld ? Math.floor(now.clip.seconds) : now.seconds;
  // Held at 0, so a count that runs past the limit never shows a negative time.
  const remaining = Math.max(MAX_VOICE_SECONDS - seconds, 0);
  const isEnding = !isHeld && remaining <= WARN_WITHIN_SECONDS;
  // A held clip has its own note and never a countdown. Otherwise this is false until the end is
  // near, and only the clock is shown.
  const note = isHeld
    ? t('mob.voice.kept')
    : isEnding && t('mob.voice.remaining', { time: clock(remaining) });
  return (
    <View style={[styles.bar, { backgroundColor: c.surface, borderColor: c['line-strong'] }]}>
      <IconButton danger icon="close" label={t('mob.voice.cancel')} onPress={voice.cancel} />
      {now.phase === 'recording' ? (
        <RecordingDot />
      ) : (
        <View style={[styles.dot, { backgroundColor: c['fg-3'] }]} />
      )}
      <AppText role="timer" size="lead" tone={isEnding ? 'danger' : 'fg'} style={styles.time}>
        {note ? `${clock(seconds)} · ${note}` : clock(seconds)}
      </AppText>
      <MainButton
        meaning="sendVoice"
        icon="arrowUp"
        label={t('mob.voice.send')}
        onPress={voice.send}
      />
    </View>
  );
}

/**
 * A component of its own, so that usePulse runs only while the recording does. VoiceBar couldn't
 * call the hook under a condition.
 */
function RecordingDot() {
  const { c } = useTheme();
  return <Animated.View style={[styles.dot, { backgroundColor: c.danger, opacity: usePulse() }]} />;
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    borderWidth: 1,
    borderRadius: radius.xl,
  },
  dot: { width: DOT, height: DOT, borderRadius: radius.pill },
  time: { flex: 1, fontVariant: ['tabular-nums'] },
});
