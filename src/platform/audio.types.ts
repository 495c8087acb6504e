/** Recording voice and playing sound files. */

export interface AudioRecorder {
  prepare(): Promise<void>;
  record(): void;
  /** Frees the microphone. Gives the recorded file in the cache, or null when there is none. */
  stop(): Promise<string | null>;
  /** The file being written, so that it can be removed when stopping fails. */
  uri(): string | null;
}

export interface PlaybackStatus {
  isLoaded: boolean;
  playing: boolean;
  /** Seconds; 0 while unknown. */
  duration: number;
  currentTime: number;
  didJustFinish: boolean;
}

export interface AudioPlayer {
  /** Resolves once the file can be played, and rejects when the player refuses it. */
  load(uri: string): Promise<void>;
  play(): void;
  pause(): void;
  seekTo(seconds: number): void;
  /** Keeps the pitch. */
  setRate(rate: number): void;
  release(): void;
}

export interface Audio {
  /** A recorder for one recording, as MPEG-4 audio. */
  createRecorder(): AudioRecorder;
  createPlayer(onStatus: (status: PlaybackStatus) => void): AudioPlayer;
}
