/**
 * Recording a voice message in the open conversation. A recording that has to stop by itself (the
 * length limit, a call, the app leaving the foreground) is held until the user sends or discards it.
 */
import { sleep } from '#/base/retry';
import { createStore, patch } from '#/base/store';
import type { ListPosition } from '#/chat/list/listPosition';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import { failed, needSettings } from '#/media/attach/alerts';
import { askMicrophone, voiceFailure } from '#/media/voice/microphone';
import {
  askBeforeCancel,
  discardVoice,
  MAX_VOICE_SECONDS,
  type VoiceClip,
} from '#/media/voice/voiceClip';
import { pauseVoicePlayback } from '#/media/voice/voicePlayback';
import { createVoiceRecorder } from '#/media/voice/voiceRecorder';
import { announce } from '#/platform/announce';
import { appLife } from '#/platform/appLife';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';

const ACTIVE_POLL_MS = 100;
const ACTIVE_POLLS = 30;
const RETRY_AFTER_MS = 150;

type VoiceState =
  | { phase: 'idle' }
  /** "finishing": the recorder has stopped and its file isn't ready yet. */
  | { phase: 'recording' | 'finishing'; seconds: number }
  | { phase: 'held'; clip: VoiceClip };

export type VoiceMessage = ReturnType<typeof createVoiceMessage>;

type Props = Pick<ChatScreenProps, 'inCall' | 'onVoice' | 'onBack'>;

const IDLE: VoiceState = { phase: 'idle' };
const isActive = () => appLife.state() === 'active';

/** The system's permission dialog takes the app out of the foreground for a moment. */
async function waitUntilActive() {
  for (let poll = 0; poll < ACTIVE_POLLS && !isActive(); poll++) await sleep(ACTIVE_POLL_MS);
}

function reportNotStarted() {
  const reason = voiceFailure();
  const detail = reason && `\n\n${t('mob.voice.detail', { reason })}`;
  Alert.alert(t('mob.voice.denied'), t('mob.voice.failedHelp') + detail);
}

export function createVoiceMessage(props: () => Props, position: Pick<ListPosition, 'toBottom'>) {
  const isInCall = () => Boolean(props().inCall);
  const recorder = createVoiceRecorder(isInCall);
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

  async function startRecorder(): Promise<boolean> {
    await waitUntilActive();
    pauseVoicePlayback();
    return !isInCall() && recorder.start();
  }

  async function start() {
    if (isInCall()) return Alert.alert(t('mob.voice.denied'), t('mob.voice.inCall'));
    // A permission that can't be read counts as refused.
    const isAllowed = await askMicrophone().catch(() => false);
    if (!isAllowed) return needSettings(t('mob.voice.deniedHelp'));
    const isStarted = (await startRecorder()) || (await sleep(RETRY_AFTER_MS).then(startRecorder));
    // Starting takes a while, in which the user may have left or a call may have begun.
    if (isClosed || isInCall() || !isActive()) await recorder.cancel();
    else if (!isStarted) reportNotStarted();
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
    const { onVoice } = props();
    state.set(onVoice ? IDLE : { phase: 'held', clip });
    position.toBottom();
    onVoice?.(clip);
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
        await start();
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
    /** True when leaving would lose a recording; it then leaves only after a question. */
    askBeforeLeaving(): boolean {
      if (!isWorthAsking()) return false;
      void askDiscard().then((isConfirmed) => isConfirmed && props().onBack());
      return true;
    },
    close() {
      isClosed = true;
      discardHeld();
      recorder.close();
    },
  };
}
