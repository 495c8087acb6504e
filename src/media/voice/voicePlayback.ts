/**
 * Plays one voice message. The player and the message's plain copy are made at the first play or
 * seek, and `close` removes both.
 */
import type { Off } from '#/base/listeners';
import { createStore, patch, type Store } from '#/base/store';
import { isAppLocked, lockSeconds } from '#/lock/appLock';
import { localCopy } from '#/media/files/localCopy';
import { discard } from '#/media/files/temporaryFiles';
import { appLife } from '#/platform/appLife';
import { audio } from '#/platform/audio';
import type { AudioPlayer, PlaybackStatus } from '#/platform/audio.types';
import type { LocalFile } from '#/platform/cacheFiles.types';

export interface PlaybackState {
  phase: 'idle' | 'loading' | 'loaded' | 'failed';
  playing: boolean;
  /** From 0 to 1. */
  progress: number;
}

export interface Playback {
  state: Store<PlaybackState>;
  toggle(): void;
  /** Moves to this fraction of the message and plays from there. */
  seek(position: number): void;
  setSpeed(speed: number): void;
  close(): void;
}

export const NOT_PLAYED: PlaybackState = { phase: 'idle', playing: false, progress: 0 };

/** The player that was started last. Starting another pauses it, so two voices never overlap. */
let audible: AudioPlayer | undefined;

export const pauseVoicePlayback = () => audible?.pause();

export function createVoicePlayback(mediaId: string, name: string): Playback {
  const state = createStore(NOT_PLAYED);
  const life = new AbortController();
  let player: AudioPlayer | undefined;
  let copy: LocalFile | undefined;
  let stopWatchingApp: Off | undefined;
  let duration = 0;
  let speed = 1;
  let pendingSeek: number | undefined;

  function onStatus(status: PlaybackStatus) {
    // An event can still arrive from a player that was released.
    if (!player) return;
    duration = status.duration;
    if (status.didJustFinish) {
      player?.pause();
      player?.seekTo(0);
      patch(state, { playing: false, progress: 0 });
      return;
    }
    const progress = duration > 0 ? Math.min(status.currentTime / duration, 1) : 0;
    patch(state, { playing: status.playing, progress });
    applySeek();
  }

  function applySeek() {
    if (pendingSeek === undefined || duration <= 0 || state.get().phase !== 'loaded') return;
    const progress = pendingSeek;
    pendingSeek = undefined;
    player?.seekTo(progress * duration);
    patch(state, { progress });
  }

  function play() {
    if (audible !== player) audible?.pause();
    audible = player;
    player?.play();
  }

  function release() {
    stopWatchingApp?.();
    if (audible === player) audible = undefined;
    player?.release();
    void discard(copy);
    player = undefined;
    copy = undefined;
  }

  /**
   * Stops and remembers the position. A pause is not enough: the phone's player resumes by itself
   * when the app returns, and would be heard behind the lock screen.
   */
  function unload() {
    const { progress } = state.get();
    release();
    duration = 0;
    pendingSeek ??= progress || undefined;
    state.set({ ...NOT_PLAYED, progress });
  }

  async function load() {
    patch(state, { phase: 'loading' });
    try {
      copy = await localCopy(mediaId, name, life.signal);
      if (life.signal.aborted) return release();
      player = audio.createPlayer(onStatus);
      await player.load(copy.uri);
      if (life.signal.aborted) return;
      player.setRate(speed);
    } catch {
      // The row says that it can't play, and the next press starts over.
      release();
      state.set({ ...NOT_PLAYED, phase: 'failed' });
      return;
    }
    stopWatchingApp = appLife.onState((now) => {
      if (now === 'background' && lockSeconds() !== null) unload();
    });
    patch(state, { phase: 'loaded' });
    applySeek();
    if (appLife.state() === 'active' && !isAppLocked()) play();
  }

  function toggle() {
    const { phase, playing } = state.get();
    if (phase === 'loading' || life.signal.aborted) return;
    if (phase !== 'loaded') void load();
    else if (playing) player?.pause();
    else play();
  }

  return {
    state,
    toggle,
    seek(position) {
      pendingSeek = position;
      applySeek();
      if (!state.get().playing) toggle();
    },
    setSpeed(next) {
      speed = next;
      if (state.get().phase === 'loaded') player?.setRate(speed);
    },
    close() {
      life.abort();
      release();
    },
  };
}
