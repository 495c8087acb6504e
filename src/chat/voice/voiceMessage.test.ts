/*
 * Drives a voice message through starting, holding, sending, cancelling and leaving, with a fake
 * microphone, fake timers and an app that stays active. Each conversation comes from open(), whose
 * props a test may change midway, and answer() plays the user in front of a dialog. Afterwards no
 * microphone may be open and no dialog left, so every test has to end its recordings and answer
 * its questions.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { appLife } from '#/platform/appLife';
import { cacheFiles } from '#/platform/cacheFiles';
import { permissions } from '#/platform/permissions';
import { dialogs } from '#/ui/overlays/dialogs';
import { type FakeMicrophone, fakeMicrophone } from '#test/fakeMicrophone';
import { createVoiceMessage } from './voiceMessage';

vi.mock('#/platform/announce', () => ({ announce() {} }));

let microphone: FakeMicrophone;
let stopWatching: () => void;
const clips = () => cacheFiles.list('cache');
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  vi.useFakeTimers();
  microphone = fakeMicrophone();
  vi.spyOn(appLife, 'state').mockReturnValue('active');
  vi.spyOn(appLife, 'onState').mockReturnValue(() => {});
  stopWatching = dialogs.watch(() => {});
});

afterEach(async () => {
  expect(microphone.open).toBe(0);
  expect(dialogs.first()).toBeUndefined();
  stopWatching();
  vi.useRealTimers();
  await cacheFiles.remove('cache');
});

function open() {
  const props = { inCall: false, onVoice: vi.fn(() => true) };
  const voice = createVoiceMessage(() => props, { toBottom() {} });
  return { props, voice, phase: () => voice.state.get().phase };
}

/** Presses a button of the open dialog, and returns the dialog's text. */
async function answer(label: string) {
  const { id, buttons, message } = dialogs.first()!;
  dialogs.close(id);
  buttons.find(({ text }) => text === label)!.onPress?.();
  // Lets the promises that waited for the answer run before the caller checks the outcome.
  await wait(0);
  return message;
}

test('cancelling asks from three seconds on', async () => {
  const { voice, phase } = open();
  await voice.start();
  await wait(2.9);
  await voice.cancel();
  expect(phase()).toBe('idle');

  await voice.start();
  await wait(3);
  // Not awaited, because cancel settles only after the question is answered below.
  void voice.cancel();
  await answer('Cancel');
  expect(phase()).toBe('recording');
  void voice.cancel();
  await answer('Delete');
  expect(phase()).toBe('idle');
  expect(await clips()).toEqual([]);
});

test('at the limit the clip is held until it is sent, even against an open question', async () => {
  const { voice, props, phase } = open();
  await voice.start();
  await wait(299.9);
  void voice.cancel();
  expect(phase()).toBe('recording');
  await wait(0.1);
  // The limit was reached while the question was open. cancel began in the recording phase and now
  // finds the clip held, so even "Delete" leaves it alone.
  await answer('Delete');
  expect(phase()).toBe('held');
  // False means that the clip wasn't taken. It has to stay held for another try.
  props.onVoice.mockReturnValueOnce(false);
  await voice.send();
  expect(phase()).toBe('held');
  props.onVoice.mockClear();
  // The first send delivers and returns to idle before the second one looks at the state, so the
  // clip goes out once.
  await Promise.all([voice.send(), voice.send()]);
  expect(props.onVoice.mock.calls).toMatchObject([[{ seconds: 300 }]]);
});

test('a call holds the clip, and refuses a new recording', async () => {
  const { voice, props } = open();
  await voice.start();
  props.inCall = true;
  // The changed prop stops nothing by itself; hold has to be called.
  await voice.hold();
  expect(await clips()).toHaveLength(1);
  voice.close();
  expect(await clips()).toEqual([]);

  const next = open();
  next.props.inCall = true;
  await next.voice.start();
  expect(await answer('OK')).toContain('during a call');
});

test('leaving right after Send asks, and a clip that arrives after leaving is deleted', async () => {
  const { voice, props } = open();
  const onLeave = vi.fn();
  await voice.start();
  expect(voice.askBeforeLeaving(onLeave)).toBe(false);
  const sending = voice.send();
  // Send has already moved the phase to "finishing", which is worth a question at any length. Just
  // before, a recording under three seconds was not.
  expect(voice.askBeforeLeaving(onLeave)).toBe(true);
  voice.close();
  await sending;
  // The screen is closed by now, so even a confirmed question no longer calls onLeave.
  await answer('Delete');
  expect(props.onVoice).not.toHaveBeenCalled();
  expect(onLeave).not.toHaveBeenCalled();
  expect(await clips()).toEqual([]);
});

test('a failed start is tried once more and then explained, as is a refused permission', async () => {
  const { voice } = open();
  microphone.onPrepare = vi.fn(() => {
    throw new Error('busy');
  });
  // The pause before the second try runs on the fake clock. Awaiting start alone would never end.
  await Promise.all([voice.start(), wait(1)]);
  expect(microphone.onPrepare).toHaveBeenCalledTimes(2);
  expect(await answer('OK')).toContain('Details: busy');

  vi.spyOn(permissions, 'read').mockResolvedValue('denied');
  vi.spyOn(permissions, 'ask').mockResolvedValue('denied');
  await voice.start();
  expect(dialogs.first()?.message).toContain('Allow the microphone');
  // Closed without pressing a button, as the check after each test expects no open dialog.
  dialogs.close(dialogs.first()!.id);
});
