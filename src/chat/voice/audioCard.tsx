/** The card of a voice message: play button, waveform, duration and speed. */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from '#/base/store';
import type { BubbleLook } from '#/chat/bubble/bubbleLook';
import type { CardProps, MessageCard } from '#/chat/cards/messageCard';
import { t as translate, useT } from '#/i18n/t';
import { createVoicePlayback, type PlaybackState } from '#/media/voice/voicePlayback';
import { markVoicePlayed, useVoiceUnplayed } from '#/model/marks/voicePlayed';
import { nextVoiceSpeed, useVoiceSpeed } from '#/model/marks/voiceSpeed';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { createDemoPlayback } from './demoPlayback';
import { Waveform } from './Waveform';

const PLAY_BUTTON = 40;

/**
 * Keeps one playback per media id and file name, and lets it outlive a change of the row's id
 * while it is loading or loaded.
 */
function usePlayback(m: MessageRow, speed: number) {
  const { fileName } = m;
  const [mediaId, setMediaId] = useState(m.mediaId);
  // Without a media id there is nothing to load, so the demo playback stands in. It has the same
  // methods, and the row needn't know which one it got.
  const playback = useMemo(
    () => (mediaId ? createVoicePlayback(mediaId, fileName || 'voice.m4a') : createDemoPlayback()),
    [mediaId, fileName],
  );
  const now = useStore(playback.state);
  // The id changes when the message is sent, and what the user is listening to must not stop.
  const isInUse = mediaId && (now.phase === 'loading' || now.phase === 'loaded');
  // Setting state while rendering makes React render again at once, and as both ids are then equal
  // it doesn't loop. A switch put off here happens on a later render, once the phase is neither
  // loading nor loaded. A demo playback has no id of its own and is replaced immediately, even
  // while it plays.
  if (m.mediaId !== mediaId && !isInUse) setMediaId(m.mediaId);
  // The effect itself does nothing. It hands over close as the cleanup, which runs when another
  // playback takes over or the row unmounts.
  useEffect(() => playback.close, [playback]);
  // Depends on the playback too, because a new one hasn't been told the chosen speed.
  useEffect(() => playback.setSpeed(speed), [playback, speed]);
  // Runs again for a new row object during playback, so one message can be marked several times. A
  // row without a media id is never marked.
  useEffect(() => {
    if (now.playing && m.mediaId) markVoicePlayed(m);
  }, [now.playing, m]);
  return { playback, now };
}

function AudioRow({ bubble: { m }, look, onMenu, primary }: CardProps) {
  const speed = useVoiceSpeed();
  const { playback, now } = usePlayback(m, speed);
  // A file name without a media id means the upload is still running, and play and seek are off. A
  // row with neither is a demo message and stays playable.
  const isUploading = !m.mediaId && Boolean(m.fileName);
  const toggle = isUploading ? undefined : playback.toggle;
  // Renewed on every render, since the toggle changes with the playback. While uploading it is
  // undefined, and a call through the slot does nothing.
  primary.current = toggle;
  return (
    <View style={styles.row}>
      <PlayButton now={now} look={look} onPress={toggle} />
      <View style={styles.track}>
        <Waveform
          id={m.id}
          progress={now.progress}
          color={look.accent}
          onSeek={isUploading ? undefined : playback.seek}
          onLongPress={onMenu}
        />
        <Footer m={m} look={look} hasFailed={now.phase === 'failed'} />
      </View>
      {now.phase === 'loaded' && <SpeedChip speed={speed} look={look} />}
    </View>
  );
}

interface PlayButtonProps {
  now: PlaybackState;
  look: BubbleLook;
  onPress?(): void;
}

/**
 * Loading dims the button but leaves it pressable, so a second press still reaches toggle. Only a
 * missing onPress disables it.
 */
function PlayButton({ now: { phase, playing }, look, onPress }: PlayButtonProps) {
  const t = useT();
  const isLoading = phase === 'loading';
  return (
    <Tap
      role="button"
      feedback="onFill"
      aria-label={t(playing ? 'mob.bubble.pauseVoice' : 'mob.bubble.playVoice')}
      aria-busy={isLoading}
      aria-disabled={!onPress}
      disabled={!onPress}
      hitSlop={space.xxs}
      onPress={onPress}
      style={[
        styles.play,
        { backgroundColor: look.accent },
        (isLoading || !onPress) && styles.dimmed,
      ]}
    >
      {isLoading ? (
        <Spinner size={18} color={look.onAccent} />
      ) : (
        <Icon name={playing ? 'pause' : 'play'} size={20} color={look.onAccent} />
      )}
    </Tap>
  );
}

function Footer({ m, look, hasFailed }: { m: MessageRow; look: BubbleLook; hasFailed: boolean }) {
  const t = useT();
  const { c } = useTheme();
  const isUnplayed = useVoiceUnplayed(m);
  // In the user's own bubble a failure keeps the normal ink, and only the words and the heavier
  // weight set it apart.
  const failedInk = m.from === 'me' ? look.ink : c.danger;
  return (
    <View style={styles.footer}>
      <AppText
        size="caption"
        cap="chrome"
        weight={hasFailed ? '600' : undefined}
        style={{ color: hasFailed ? failedInk : look.metaInk }}
      >
        {hasFailed ? t('mob.bubble.voiceFailed') : m.duration}
      </AppText>
      {isUnplayed && (
        <View
          role="img"
          aria-label={t('shared.voice.unplayed')}
          style={[styles.unplayed, { backgroundColor: c.accent }]}
        />
      )}
    </View>
  );
}

/**
 * Doesn't touch the playback itself. The new speed comes back through useVoiceSpeed in AudioRow,
 * and the effect in usePlayback passes it on.
 */
function SpeedChip({ speed, look }: { speed: number; look: BubbleLook }) {
  const t = useT();
  return (
    <Tap
      role="button"
      feedback={look.feedback}
      aria-label={t('shared.voice.speed', { speed })}
      hitSlop={10}
      onPress={nextVoiceSpeed}
      style={[styles.speed, { backgroundColor: look.tint }]}
    >
      <AppText size="caption" cap="chrome" weight="700" style={{ color: look.accent }}>
        {`${speed}×`}
      </AppText>
    </Tap>
  );
}

export const audioCard: MessageCard = {
  Content: AudioRow,
  hasCaption: true,
  // Called outside of rendering, where the useT hook isn't allowed, hence the plain translate.
  primaryAction: (_bubble, slot) => ({
    label: translate('mob.bubble.playVoice'),
    // Reads the slot when run, not when the action is built, and so gets the toggle of the latest
    // render.
    run: () => slot.current?.(),
  }),
};

/**
 * Without "as const" the values would widen to string, and the styles that spread this would no
 * longer type-check.
 */
const round = {
  alignItems: 'center',
  justifyContent: 'center',
  borderRadius: radius.pill,
  overflow: 'hidden',
} as const;
const styles = StyleSheet.create({
  row: {
    width: 220,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    marginTop: space.xs,
  },
  play: { ...round, width: PLAY_BUTTON, height: PLAY_BUTTON },
  dimmed: { opacity: 0.6 },
  track: { flex: 1, minWidth: 0 },
  footer: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  unplayed: { ...round, width: space.sm, height: space.sm },
  speed: { ...round, minWidth: 40, minHeight: 24 },
});
