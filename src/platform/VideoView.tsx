/** The phone's video view. Import it only from screens that load on first use. */
import { useEventListener } from 'expo';
import { VideoView as NativeVideoView, useVideoPlayer } from 'expo-video';
import { useImperativeHandle } from 'react';
import { StyleSheet } from 'react-native';
import type { VideoViewProps } from './VideoView.types';

/**
 * Seeking itself has no entry here, so the seek bar stays.
 */
const SEEK_ONLY = {
  showPlayPause: false,
  showNext: false,
  showPrevious: false,
  showSeekForward: false,
  showSeekBackward: false,
};

export function VideoView({ source, autoPlay, seekOnly, ref, ...events }: VideoViewProps) {
  // The setup callback runs when the player is created, so a later change of `autoPlay` alone
  // neither starts nor stops the video.
  const player = useVideoPlayer(source, (created) => autoPlay && created.play());
  useEventListener(player, 'statusChange', ({ status }) => events.onStatus?.(status));
  useEventListener(player, 'playingChange', ({ isPlaying }) => events.onPlaying?.(isPlaying));
  useEventListener(player, 'playToEnd', () => events.onEnd?.());
  // Without a dependency list the handle is rebuilt after each render and so refers to the current
  // player.
  useImperativeHandle(ref, () => ({
    play: () => player.play(),
    pause: () => player.pause(),
    replay() {
      // Replaying only seeks to the beginning; a paused or finished video needs the play call as
      // well.
      player.replay();
      player.play();
    },
    isPlaying: () => player.playing,
    // In seconds: a 30-second video at 12 gives 18.
    secondsLeft: () => player.duration - player.currentTime,
  }));
  return (
    <NativeVideoView
      player={player}
      style={StyleSheet.absoluteFill}
      contentFit="contain"
      nativeControls
      buttonOptions={seekOnly ? SEEK_ONLY : undefined}
      fullscreenOptions={{ enable: false }}
      allowsPictureInPicture={false}
    />
  );
}
