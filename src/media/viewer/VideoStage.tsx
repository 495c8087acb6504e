/**
 * Plays a video message. A video that the server can't stream as it is plays from a temporary copy,
 * which is deleted when the stage goes away.
 */
import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { isLocalMedia, localCopy } from '#/media/files/localCopy';
import { discard } from '#/media/files/temporaryFiles';
import { ON_MEDIA } from '#/media/onMedia';
import type { MessageRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { MediaSource } from '#/net/types';
import { VideoView } from '#/platform/VideoView';
import type { VideoControls, VideoStatus } from '#/platform/VideoView.types';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { radius } from '#/ui/theme/tokens';
import { StageFailure, StageLoading } from './StageMessage';

/** The height at the bottom that belongs to the player's own controls. */
export const VIDEO_CONTROLS = 96;
const REPLAY_WITHIN_SECONDS = 0.5;
const PLAY_SIGN = 72;

async function findSource(id: string, name: string, signal: AbortSignal): Promise<MediaSource> {
  if (!(await isLocalMedia(id))) return chatApi.mediaSource(id, signal);
  return { uri: (await localCopy(id, name, signal)).uri, headers: {} };
}

export function VideoStage({ m }: { m: MessageRow }) {
  const [attempt, setAttempt] = useState(0);
  const retry = () => setAttempt(attempt + 1);
  return <Attempt key={attempt} m={m} isFirst={attempt === 0} onRetry={retry} />;
}

interface AttemptProps {
  m: MessageRow;
  isFirst: boolean;
  onRetry(): void;
}

function Attempt({ m, isFirst, onRetry }: AttemptProps) {
  const t = useT();
  // The id changes when the message is sent, which must not start the video again.
  const [{ mediaId, fileName }] = useState(m);
  const [source, setSource] = useState<MediaSource | 'failed'>();
  useEffect(() => {
    if (!mediaId) return;
    const search = new AbortController();
    // Any failure shows as "failed", with a retry button.
    const found = findSource(mediaId, fileName || 'video.mp4', search.signal).catch(() => null);
    void found.then((result) => search.signal.aborted || setSource(result ?? 'failed'));
    return () => {
      search.abort();
      // Does nothing for a server's address.
      void found.then(discard);
    };
  }, [mediaId, fileName]);
  // Only once by itself, because each attempt may download many megabytes.
  useRetryOnResume(source === 'failed' && isFirst ? onRetry : undefined);
  if (!source) return <StageLoading />;
  if (source === 'failed') return <StageFailure text={t('mob.video.failed')} onRetry={onRetry} />;
  return <Player key={source.uri} source={source} onError={() => setSource('failed')} />;
}

function Player({ source, onError }: { source: MediaSource; onError(): void }) {
  const t = useT();
  const video = useRef<VideoControls>(null);
  const [status, setStatus] = useState<VideoStatus>('loading');
  // Status and playing events can arrive together, before a render.
  const latestStatus = useRef(status);
  const [isPlaying, setPlaying] = useState(false);
  const [ended, setEnded] = useState(false);
  const [wantsPlay, setWantsPlay] = useState(true);
  const isStarting = status === 'loading' && wantsPlay && !ended;

  function onStatus(next: VideoStatus) {
    latestStatus.current = next;
    setStatus(next);
    if (next === 'error') onError();
  }

  function onPlaying(playing: boolean) {
    setPlaying(playing);
    if (playing) setEnded(false);
    // A stop for buffering is not a pause.
    if (playing || latestStatus.current !== 'loading') setWantsPlay(playing);
  }

  function toggle() {
    const controls = video.current;
    if (!controls) return;
    const isRunning = controls.isPlaying() || isStarting;
    setWantsPlay(!isRunning);
    if (isRunning) controls.pause();
    else if (ended && controls.secondsLeft() <= REPLAY_WITHIN_SECONDS) controls.replay();
    else controls.play();
  }

  return (
    <>
      <VideoView
        ref={video}
        source={source}
        autoPlay
        seekOnly
        onStatus={onStatus}
        onPlaying={onPlaying}
        onEnd={() => setEnded(true)}
      />
      {!isPlaying && (status === 'readyToPlay' || ended || !wantsPlay) && (
        <View aria-hidden style={styles.centre}>
          <View style={styles.sign}>
            <Icon name="play" size={32} color={ON_MEDIA.ink} />
          </View>
        </View>
      )}
      <Tap
        feedback="none"
        role="button"
        aria-label={t(isPlaying || isStarting ? 'shared.video.pause' : 'shared.video.play')}
        onPress={toggle}
        style={styles.toggle}
      />
    </>
  );
}

const styles = StyleSheet.create({
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  sign: {
    width: PLAY_SIGN,
    height: PLAY_SIGN,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: ON_MEDIA.shade,
  },
  toggle: { ...StyleSheet.absoluteFill, bottom: VIDEO_CONTROLS },
});
