/** expo-video. A player gets ready at once and never advances. */
import { SharedObject, standIn } from '../harness/standIn';

interface Source {
  uri: string;
  headers?: Record<string, string>;
}

export const video = standIn({
  // `sources` collects the source of each player in the order of creation. `fails` is read when
  // the status is sent, so it can still be set just after a player is created.
  state: () => ({ sources: [] as Source[], fails: false }),
  install(host, state) {
    class VideoPlayer extends SharedObject {
      playing = false;
      duration = 3;
      currentTime = 0;

      constructor(source: Source) {
        super();
        state.sources.push(source);
        // Sent later, because nobody can listen to the player before its constructor has returned.
        host.later(() =>
          this.emit('statusChange', { status: state.fails ? 'error' : 'readyToPlay' }),
        );
      }
      /**
       * The property changes at once and the event follows. A second `play()` sends the event
       * again.
       */
      #setPlaying(isPlaying: boolean) {
        this.playing = isPlaying;
        host.later(() => this.emit('playingChange', { isPlaying }));
      }
      play() {
        this.#setPlaying(true);
      }
      pause() {
        this.#setPlaying(false);
      }
      replay() {}
    }
    return { expo: { ExpoVideo: { VideoPlayer } } };
  },
});
