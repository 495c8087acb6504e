/**
 * Audio on the phone. The package loads with the first recording or playback. Never call its
 * `setAudioModeAsync`, which turns the loudspeaker on.
 */
import type * as ExpoAudio from 'expo-audio';
import type { Audio, AudioPlayer, AudioRecorder, PlaybackStatus } from './audio.types';

const load = () => import('expo-audio');

/** The low-quality preset as AAC in MPEG-4, flattened the way the native recorder takes it. */
const VOICE_RECORDING = {
  extension: '.m4a',
  outputFormat: 'mpeg4',
  audioEncoder: 'aac',
  sampleRate: 44100,
  numberOfChannels: 2,
  bitRate: 64000,
  isMeteringEnabled: false,
};
/** Each report renders the bars of a voice message. Seeking, pausing and the end report at once. */
const STATUS_INTERVAL_MS = 250;
/** The player reports no error for some broken files; it just never gets ready. */
const LOAD_LIMIT_MS = 10_000;

function createRecorder(): AudioRecorder {
  let recorder: ExpoAudio.AudioRecorder | undefined;
  let uri: string | null = null;
  return {
    async prepare() {
      recorder = new (await load()).AudioModule.AudioRecorder(VOICE_RECORDING);
      await recorder.prepareToRecordAsync();
      uri = recorder.uri;
    },
    record: () => recorder?.record(),
    async stop() {
      const running = recorder;
      recorder = undefined;
      try {
        // A failed stop doesn't reject. It answers without `url`, and its file can't be played.
        const status = (await running?.stop()) as { url?: string } | undefined;
        return status && !status.url ? null : uri;
      } finally {
        running?.release();
      }
    },
    uri: () => uri,
  };
}

function whenLoaded(player: ExpoAudio.AudioPlayer): Promise<void> {
  return new Promise((resolve, reject) => {
    const settle = (error?: Error) => {
      clearTimeout(limit);
      subscription.remove();
      if (error) reject(error);
      else resolve();
    };
    const limit = setTimeout(() => settle(new Error('the audio did not load')), LOAD_LIMIT_MS);
    const subscription = player.addListener('playbackStatusUpdate', ({ isLoaded, error }) => {
      if (error) settle(new Error(error));
      else if (isLoaded) settle();
    });
  });
}

function createPlayer(onStatus: (status: PlaybackStatus) => void): AudioPlayer {
  let player: ExpoAudio.AudioPlayer | undefined;
  let isReleased = false;
  return {
    async load(uri) {
      const { createAudioPlayer } = await load();
      if (isReleased) return;
      if (!player) {
        player = createAudioPlayer(null, { updateInterval: STATUS_INTERVAL_MS });
        player.addListener('playbackStatusUpdate', onStatus);
      }
      player.replace({ uri });
      await whenLoaded(player);
    },
    play: () => player?.play(),
    pause: () => player?.pause(),
    // A seek fails only when the player was released in the meantime.
    seekTo: (seconds) => void player?.seekTo(seconds).catch(() => {}),
    setRate(rate) {
      if (!player) return;
      player.shouldCorrectPitch = true;
      player.setPlaybackRate(rate);
    },
    release() {
      isReleased = true;
      player?.remove();
      player?.release();
      player = undefined;
    },
  };
}

export const audio: Audio = { createRecorder, createPlayer };
