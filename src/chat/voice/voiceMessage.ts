/**
 * Recording a voice message in the open conversation. A recording that has to stop by itself (the
 * length limit, a call, the app leaving the foreground) is held until the user sends or discards it.
 */
import { createStore, patch } from '#/base/store';
import type { ListPosition } from '#/chat/list/listPosition';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { failed } from '#/media/attach/alerts';
import {
  askBeforeCancel,
  discardVoice,
  MAX_VOICE_SECONDS,
  type VoiceClip,
} from '#/media/voice/voiceClip';
import { createVoiceRecorder } from '#/media/voice/voiceRecorder';
import { announce } from '#/platform/announce';
import { appLife } from '#/platform/appLife';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { startRecording } from './startRecording';

type VoiceState =
  | { phase: 'idle' }
  /** "finishing": the recorder has stopped and its file isn't ready yet. */
  | { phase: 'recording' | 'finishing'; seconds: number }
  | { phase: 'held'; clip: VoiceClip };

export type VoiceMessage = ReturnType<typeof createVoiceMessage>;

type Props = Pick<ChatScreenProps, 'inCall' | 'onVoice'>;

const IDLE: VoiceState = { phase: 'idle' };

export function createVoiceMessage(props: () => Props, position: Pick<ListPosition, 'toBottom'>) {
  const isInCall = () => Boolean(props().inCall);
  const recorder = createVoiceRecorder();
  const state = createStore<VoiceState>(IDLE);
  let isStarting = false;
  let isAsking = false;
  let isClosed = false;
  let stopWatchingApp: (() => void) | undefined;

  recorder.seconds.subscribe(() => {
    const seconds = recorder.seconds.get();
    if (seconds === null) return onStopped();
    if (state.get().phase === 'idle') onStarted();
    state.set({ phase: 'recording', seconds });
    if (seconds >= MAX_VOICE_SECONDS) void hold(t('mob.voice.limitReached'));
  });

  function onStarted() {
    announce(t('mob.voice.started'));
    stopWatchingApp = appLife.onState((now) => now !== 'active' && void hold());
  }

  function onStopped() {
    stopWatchingApp?.();
    announce(t('mob.voice.stopped'));
    if (state.get().phase === 'recording') state.set(IDLE);
  }

  /** Stops a running recording. `use` gets its clip, unless the screen has closed meanwhile. */
  async function finish(use: (clip: VoiceClip) => void) {
    if (state.get().phase !== 'recording') return;
    patch(state, { phase: 'finishing' });
    const clip = await recorder.finish();
    state.set(IDLE);
    if (isClosed) {
      if (clip) await discardVoice(clip);
    } else if (clip) use(clip);
    else failed();
  }

  const hold = (notice?: string) =>
    finish((clip) => {
      state.set({ phase: 'held', clip });
      if (notice) toast(notice);
    });

  function deliver(clip: VoiceClip) {
    const isTaken = props().onVoice(clip);
    state.set(isTaken ? IDLE : { phase: 'held', clip });
    if (isTaken) position.toBottom();
  }

  function isWorthAsking(now = state.get()): boolean {
    return now.phase === 'recording' ? askBeforeCancel(now.seconds) : now.phase !== 'idle';
  }

  /** False without a question while another one is open. */
  async function askDiscard(): Promise<boolean> {
    if (isAsking) return false;
    isAsking = true;
    const [title, body] = [t('mob.voice.cancel'), t('shared.delete.unsentVoice')];
    const isConfirmed = await confirmAsk(title, body, t('shared.delete.confirm'), {
      destructive: true,
    });
    isAsking = false;
    return isConfirmed && !isClosed;
  }

  function discardHeld() {
    const now = state.get();
    if (now.phase !== 'held') return;
    state.set(IDLE);
    void discardVoice(now.clip);
  }

  return {
    state,
    async start() {
      if (isStarting || state.get().phase !== 'idle') return;
      isStarting = true;
      try {
        await startRecording({ recorder, isInCall, isClosed: () => isClosed });
      } finally {
        isStarting = false;
      }
    },
    /** Stops a running recording and keeps it unsent. */
    hold: () => hold(),
    async send() {
      const now = state.get();
      if (now.phase === 'held') deliver(now.clip);
      else await finish(deliver);
    },
    async cancel() {
      const { phase } = state.get();
      if (phase === 'finishing' || (isWorthAsking() && !(await askDiscard()))) return;
      // A recording that was held while the question was open stays held.
      if (phase === 'held') discardHeld();
      else if (state.get().phase === 'recording') await recorder.cancel();
    },
    /** True when leaving would lose a recording; `leave` is then called only after a question. */
    askBeforeLeaving(leave: () => void): boolean {
      if (!isWorthAsking()) return false;
      void askDiscard().then((isConfirmed) => isConfirmed && leave());
      return true;
    },
    close() {
      isClosed = true;
      discardHeld();
      recorder.close();
    },
  };
}
