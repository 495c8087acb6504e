import type { TrackHandle } from './webrtc.types';

/** A video view fills its parent. */
export interface VideoViewProps {
  track: TrackHandle;
  fit?: 'cover' | 'contain';
  mirror?: boolean;
  /** Lies above another video. The phone's video surfaces ignore the order of the views. */
  isOnTop?: boolean;
}
