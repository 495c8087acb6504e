/** A video that fills its parent without cropping, with the platform's own controls. */
import type { Ref } from 'react';
import type { RemoteSource } from './cacheFiles.types';

export type VideoStatus = 'idle' | 'loading' | 'readyToPlay' | 'error';

export interface VideoControls {
  play(): void;
  pause(): void;
  replay(): void;
  isPlaying(): boolean;
  secondsLeft(): number;
}

export interface VideoViewProps {
  /** A local file has no headers. Give the view a new key for another source. */
  source: RemoteSource;
  autoPlay?: boolean;
  /** Leaves out the platform's play, pause and skip buttons where it can. */
  seekOnly?: boolean;
  onStatus?(status: VideoStatus): void;
  onPlaying?(isPlaying: boolean): void;
  onEnd?(): void;
  ref?: Ref<VideoControls>;
}
