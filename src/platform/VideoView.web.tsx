/** The browser's video view. A video element sends no headers, so a server's video is fetched first. */
import { type CSSProperties, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react';
import type { RemoteSource } from './cacheFiles.types';
import type { VideoViewProps } from './VideoView.types';

const FILL: CSSProperties = { position: 'absolute', width: '100%', height: '100%' };

async function fetchVideo({ uri, headers }: RemoteSource, signal: AbortSignal): Promise<Blob> {
  // The no-store mode keeps the video out of the browser's HTTP cache.
  const response = await fetch(uri, { headers, signal, cache: 'no-store' });
  // A fetch resolves even for a 404, so without this check an error page would be handed to the
  // video element.
  if (!response.ok) throw new Error(`video: ${response.status}`);
  return response.blob();
}

export function VideoView({ source, autoPlay, ref, onStatus, onPlaying, onEnd }: VideoViewProps) {
  const video = useRef<HTMLVideoElement>(null);
  // Playing is refused when a pause overtakes it; the events then say that it is paused.
  const play = () => void video.current?.play().catch(() => {});

  // As an effect event it can read the current `source` and `onStatus` without making them
  // dependencies that restart the download.
  const load = useEffectEvent(() => {
    const element = video.current!;
    const loading = new AbortController();
    let address: string | undefined;
    fetchVideo(source, loading.signal).then(
      (blob) => {
        // The view may unmount just as the blob arrives. An address created after the cleanup
        // would never be revoked and would keep the video in memory.
        if (loading.signal.aborted) return;
        address = URL.createObjectURL(blob);
        element.src = address;
      },
      () => loading.signal.aborted || onStatus?.('error'),
    );
    // Aborting comes with revoking because either may apply: the download is still running, or its
    // address is already in use.
    return () => {
      loading.abort();
      if (address) URL.revokeObjectURL(address);
    };
  });
  // Loads once for each mount, which is why another source needs a new key.
  useEffect(() => load(), []);

  useImperativeHandle(ref, () => ({
    play,
    pause() {
      if (!video.current) return;
      // Autoplay would otherwise still start the video once enough has loaded, if the pause came
      // before that.
      video.current.autoplay = false;
      video.current.pause();
    },
    replay() {
      if (video.current) video.current.currentTime = 0;
      play();
    },
    // Without an element the comparison is with undefined, so the answer is false.
    isPlaying: () => video.current?.paused === false,
    secondsLeft: () => (video.current ? video.current.duration - video.current.currentTime : 0),
  }));

  return (
    // biome-ignore lint/a11y/useMediaCaption: videos that people send come without caption tracks
    <video
      ref={video}
      style={FILL}
      autoPlay={autoPlay}
      controls
      controlsList="nofullscreen nodownload noremoteplayback"
      disablePictureInPicture
      playsInline
      onCanPlay={() => onStatus?.('readyToPlay')}
      onWaiting={() => onStatus?.('loading')}
      onError={() => onStatus?.('error')}
      onPlaying={() => onPlaying?.(true)}
      onPause={() => onPlaying?.(false)}
      onEnded={onEnd}
    />
  );
}
