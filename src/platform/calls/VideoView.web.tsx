/** Draws a call's video track in the browser. The sound plays elsewhere. */
import { useCallback } from 'react';
import type { VideoViewProps } from './VideoView.types';

const FILL = { position: 'absolute', inset: 0, width: '100%', height: '100%' } as const;

export function VideoView({ track: { mediaStream }, fit = 'cover', mirror }: VideoViewProps) {
  // The callback changes only with mediaStream, so other renders leave the playing video attached.
  // A new stream runs the returned cleanup first and then attaches again; unmounting runs the
  // cleanup alone.
  const attach = useCallback(
    (video: HTMLVideoElement) => {
      video.srcObject = mediaStream;
      return () => {
        video.srcObject = null;
      };
    },
    [mediaStream],
  );
  const style = { ...FILL, objectFit: fit, transform: mirror ? 'scaleX(-1)' : undefined };
  return <video ref={attach} autoPlay muted playsInline style={style} />;
}
