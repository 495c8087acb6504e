/**
 * Starts the recording of a voice message: asks for the microphone, tries twice, and tells the user
 * why it didn't work.
 */
import { sleep } from '#/base/retry';
import { t } from '#/i18n/t';
import { needSettings } from '#/media/attach/alerts';
import { askMicrophone, voiceFailure } from '#/media/voice/microphone';
import { pauseVoicePlayback } from '#/media/voice/voicePlayback';
import type { createVoiceRecorder } from '#/media/voice/voiceRecorder';
import { appLife } from '#/platform/appLife';
import { Alert } from '#/ui/overlays/dialogs';

const ACTIVE_POLL_MS = 100;
const ACTIVE_POLLS = 30;
const RETRY_AFTER_MS = 150;

export interface RecordingStart {
  recorder: Pick<ReturnType<typeof createVoiceRecorder>, 'start' | 'cancel'>;
  isInCall(): boolean;
  /** The user has left the conversation. */
  isClosed(): boolean;
}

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

export async function startRecording({ recorder, isInCall, isClosed }: RecordingStart) {
  async function startRecorder(): Promise<boolean> {
    await waitUntilActive();
    pauseVoicePlayback();
    return !isInCall() && recorder.start();
  }

  if (isInCall()) return Alert.alert(t('mob.voice.denied'), t('mob.voice.inCall'));
  // A permission that can't be read counts as refused.
  const isAllowed = await askMicrophone().catch(() => false);
  if (!isAllowed) return needSettings(t('mob.voice.deniedHelp'));
  const isStarted = (await startRecorder()) || (await sleep(RETRY_AFTER_MS).then(startRecorder));
  // Starting takes a while, in which the user may have left or a call may have begun.
  if (isClosed() || isInCall() || !isActive()) await recorder.cancel();
  else if (!isStarted) reportNotStarted();
}
