/**
 * Records one voice message at a time. Start, finish and cancel run in turn; one that was overtaken
 * by a later call gives up, frees the microphone and deletes what was recorded.
 */
import { createSerial } from '#/base/serial';
import { createStore } from '#/base/store';
import { discard } from '#/media/files/temporaryFiles';
import { audio } from '#/platform/audio';
import type { AudioRecorder } from '#/platform/audio.types';
import { cacheFiles } from '#/platform/cacheFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { keepAwake } from '#/platform/keepAwake';
import { hasMicrophone, noteFailure } from './microphone';
import type { VoiceClip } from './voiceClip';

const TICK_MS = 500;

export function createVoiceRecorder() {
  /** Whole seconds since the start; null while not recording. */
  const seconds = createStore<number | null>(null);
  const inTurn = createSerial();
  let generation = 0;
  let isClosed = false;
  let startedAt = 0;
  let starting: Promise<boolean> | undefined;
  let recorder: AudioRecorder | undefined;
  let stopClock: (() => void) | undefined;

  /** Overtakes earlier operations. The result tells whether this one has been overtaken since. */
  function supersede(): () => boolean {
    const mine = ++generation;
    stopClock?.();
    stopClock = undefined;
    seconds.set(null);
    return () => generation === mine;
  }

  function startClock() {
    startedAt = Date.now();
    const tick = () => seconds.set(Math.floor((Date.now() - startedAt) / 1000));
    const timer = setInterval(tick, TICK_MS);
    const allowSleep = keepAwake('qm-voice');
    stopClock = () => {
      clearInterval(timer);
      allowSleep();
    };
    tick();
  }

  /** Frees the microphone and gives its recording, unless stopping failed or `keep` is off. */
  async function stop(keep = false): Promise<LocalFile | null> {
    const running = recorder;
    if (!running) return null;
    recorder = undefined;
    try {
      const uri = await running.stop();
      return keep && uri ? await cacheFiles.move(uri, `cache/qm-voice-${Date.now()}.m4a`) : null;
    } catch {
      // A recorder refuses to stop when it has captured nothing yet.
      return null;
    } finally {
      await discard(running.uri());
    }
  }

  async function begin(isCurrent: () => boolean): Promise<boolean> {
    try {
      if (!isCurrent()) return false;
      if (!(await hasMicrophone())) throw new Error('permission');
      if (!isCurrent()) return false;
      recorder = audio.createRecorder();
      await recorder.prepare();
      if (isCurrent()) {
        recorder.record();
        startClock();
        return true;
      }
    } catch (error) {
      if (isCurrent()) noteFailure(error);
    }
    await stop();
    return false;
  }

  /** Never asks for the permission; that is `askMicrophone`. */
  function start(): Promise<boolean> {
    if (starting) return starting;
    if (isClosed || seconds.get() !== null) return Promise.resolve(false);
    const isCurrent = supersede();
    starting = inTurn(() => begin(isCurrent)).finally(() => {
      starting = undefined;
    });
    return starting;
  }

  async function cancel(): Promise<void> {
    supersede();
    await inTurn(() => stop());
  }

  async function finish(): Promise<VoiceClip | null> {
    if (seconds.get() === null) return cancel().then(() => null);
    const length = (Date.now() - startedAt) / 1000;
    const isCurrent = supersede();
    const body = await inTurn(() => stop(true));
    if (body && body.size > 0 && isCurrent()) return { body, seconds: length };
    await discard(body);
    return null;
  }

  /** Throws a running recording away and refuses to start again. */
  function close(): void {
    isClosed = true;
    void cancel();
  }

  return { seconds, start, finish, cancel, close };
}
