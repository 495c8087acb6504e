/** What a running call needs of the device besides its media. */
import type { Off } from '#/platform/appLife.types';

export type AudioOutput = 'bluetooth' | 'headset' | 'earpiece' | 'speaker';

export interface AudioConfig {
  preferredOutputList: AudioOutput[];
}

/** Owns the audio mode and the output while a call runs. Its operations can fail. */
export interface CallAudioSession {
  start(config: AudioConfig): Promise<void>;
  /** Restores the audio mode and the loudspeaker as `start` found them. */
  stop(): Promise<void>;
  outputs(): Promise<string[]>;
  select(output: string): Promise<void>;
}

/** None of these fails: a call goes on without a tone or a notification. */
export interface CallAudio {
  startRinging(): void;
  startRingback(): void;
  stopRinging(): void;
  /** Keeps the process, the microphone and (with `video`) the camera alive in the background. */
  startCallService(title: string, body: string, video: boolean): void;
  stopCallService(): void;
  /** Rounds the corners of video surfaces. Absent where that isn't possible or not needed. */
  roundVideoViews?(radius: number): void;
  /** Reports that another call took the microphone. Absent where the system doesn't tell. */
  onMicSilenced?(listener: (isSilenced: boolean) => void): Off;
}
