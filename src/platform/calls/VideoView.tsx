/** Draws a call's video track on the phone. */
import { StyleSheet } from 'react-native';
import { rtc } from './callKit';
import type { VideoViewProps } from './VideoView.types';

/**
 * The native view takes its stream as an address, so the handle's stream is cast to the library's
 * own type to reach toURL.
 */
export function VideoView({ track, fit = 'cover', mirror = false, isOnTop }: VideoViewProps) {
  return (
    <rtc.RTCView
      streamURL={(track.mediaStream as unknown as rtc.MediaStream).toURL()}
      objectFit={fit}
      mirror={mirror}
      zOrder={isOnTop ? 1 : 0}
      style={StyleSheet.absoluteFill}
    />
  );
}
