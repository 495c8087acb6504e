/** expo-audio. A recording is a few bytes; every sound is three seconds long and never ends. */
import { randomUUID } from 'node:crypto';
import { SharedObject, standIn } from '../harness/standIn';
import { addFile } from './fileSystem';

export const audio = standIn({
  state: () => ({
    isRecording: false,
    failsToStop: false,
    played: [] as string[],
    /** The library keeps each player until it is removed. */
    players: new Set<object>(),
  }),
  install(host, state) {
    class AudioRecorder extends SharedObject {
      uri: string | null = null;

      async prepareToRecordAsync() {
        // The file exists from here on, so `uri` is set before recording starts.
        this.uri = addFile(host, `cache/Audio/recording-${randomUUID()}.m4a`, 'recorded sound');
      }
      record() {
        state.isRecording = true;
      }
      async stop() {
        state.isRecording = false;
        // A failed stop gives a result without `url` instead of throwing. `uri` keeps its value.
        return state.failsToStop ? {} : { url: this.uri };
      }
    }

    class AudioPlayer extends SharedObject {
      #status = { isLoaded: false, playing: false, duration: 0, currentTime: 0 };
      #uri = '';

      constructor(
        _source: unknown,
        private readonly updateIntervalMs: number,
      ) {
        super();
        state.players.add(this);
      }
      #report(change: object) {
        // The status changes at once, but the event goes out later. It copies the status only
        // then, so two reports in a row can both carry the newest values.
        const status = Object.assign(this.#status, change);
        host.later(() => this.emit('playbackStatusUpdate', { ...status, didJustFinish: false }));
      }
      replace({ uri }: { uri: string }) {
        this.#uri = uri;
        this.#report({ isLoaded: true, duration: 3 });
      }
      /** While it plays, the player reports its position at the interval that the app asked for. */
      #advance() {
        host.later(() => {
          const { playing, currentTime, duration } = this.#status;
          const next = currentTime + this.updateIntervalMs / 1000;
          // The chain ends when the player is paused, removed or about to reach the end. With an
          // interval of 500 ms it reports 0.5 to 2.5; the next would be 3, so it stops without a
          // last event and `playing` stays true. Before `replace` the duration is 0, so nothing
          // advances.
          if (!playing || next >= duration || !state.players.has(this)) return;
          this.#report({ currentTime: next });
          this.#advance();
        }, this.updateIntervalMs);
      }
      play() {
        // Each call is recorded, so a sound that is played twice is listed twice.
        state.played.push(this.#uri);
        this.#report({ playing: true });
        this.#advance();
      }
      pause() {
        this.#report({ playing: false });
      }
      async seekTo(currentTime: number) {
        this.#report({ currentTime });
      }
      setPlaybackRate() {}
      remove() {
        state.players.delete(this);
      }
    }

    return { expo: { ExpoAudio: { AudioRecorder, AudioPlayer } } };
  },
});
