/** Audio in the browser: `MediaRecorder` and an audio element. */
import type { Audio, AudioPlayer, AudioRecorder, PlaybackStatus } from './audio.types';
import { adoptBlob } from './cacheFiles.web';

const MIME_TYPE = 'audio/mp4';
const STATUS_EVENTS = ['loadedmetadata', 'durationchange', 'play', 'pause', 'timeupdate', 'ended'];

function createRecorder(): AudioRecorder {
  let stream: MediaStream | undefined;
  let recorder: MediaRecorder | undefined;
  let uri: string | null = null;
  return {
    async prepare() {
      // Rejects when the user refuses the microphone. `recorder` then stays undefined, so `record`
      // does nothing and `stop` gives null.
      stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      recorder = new MediaRecorder(stream, { mimeType: MIME_TYPE, audioBitsPerSecond: 64_000 });
    },
    record: () => recorder?.start(),
    async stop() {
      const running = recorder;
      if (running?.state === 'recording') {
        // `start` was called without a time slice, so the whole recording arrives in a single
        // event after `stop`. The handler is set before stopping so that it can't miss that event.
        const recorded = await new Promise<Blob>((resolve) => {
          running.ondataavailable = ({ data }) => resolve(data);
          running.stop();
        });
        uri = adoptBlob('Audio', recorded).uri;
      }
      // The browser keeps the microphone open until its tracks are stopped. This also runs when
      // `prepare` succeeded but nothing was recorded.
      for (const track of stream?.getTracks() ?? []) track.stop();
      return uri;
    },
    uri: () => uri,
  };
}

function createPlayer(onStatus: (status: PlaybackStatus) => void): AudioPlayer {
  const element = document.createElement('audio');
  // The duration is NaN before the metadata is there and can be infinite for a file that doesn't
  // state its length; both are reported as 0.
  const report = ({ type }: Event) =>
    onStatus({
      isLoaded: element.readyState > 0,
      playing: !element.paused && !element.ended,
      duration: Number.isFinite(element.duration) ? element.duration : 0,
      currentTime: element.currentTime,
      didJustFinish: type === 'ended',
    });
  for (const name of STATUS_EVENTS) element.addEventListener(name, report);
  return {
    load: (uri) =>
      new Promise((resolve, reject) => {
        // The event fires again later, for example after a seek, but a promise settles only once.
        // The handlers are in place before `src` is set, which starts the loading.
        element.oncanplay = () => resolve();
        element.onerror = () => reject(new Error(element.error?.message || 'unplayable audio'));
        element.src = uri;
      }),
    // Playing is refused when a pause overtakes it; the status then says that it is paused.
    play: () => void element.play().catch(() => {}),
    pause: () => element.pause(),
    seekTo(seconds) {
      element.currentTime = seconds;
    },
    // Media elements preserve the pitch by default, so the rate is all there is to set.
    setRate(rate) {
      element.playbackRate = rate;
    },
    release() {
      // The listeners go first, so that resetting the element reports no further status. Removing
      // `src` alone doesn't unload the file; the call of `load` makes the element drop it.
      for (const name of STATUS_EVENTS) element.removeEventListener(name, report);
      element.removeAttribute('src');
      element.load();
    },
  };
}

export const audio: Audio = { createRecorder, createPlayer };
