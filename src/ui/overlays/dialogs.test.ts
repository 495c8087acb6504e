/*
 * Runs the dialog queue without a host: a watcher registered before each test stands in for it, so
 * alerts are queued instead of going to the system. The tests then press buttons by index or call
 * `onDismiss`, and check the queue, the promised answers and the layout. The queue is shared by
 * the whole module, so each test has to leave it empty.
 */
import type { AlertButton } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initAppLock, openApp } from '#/lock/appLock';
import { loadFiles } from '#/platform/files.web';
import { loadSecrets } from '#/platform/secureStore.web';
import { dialogLayout, isCancelable } from './dialogLayout';
import { Alert, confirmAsk, dialogs } from './dialogs';

let off = () => {};
const watcher = vi.fn();
beforeEach(() => {
  off = dialogs.watch(watcher);
});
afterEach(() => {
  // Closing only removes a dialog and runs none of its handlers. The mock is reset last, because
  // every close here still notifies the watcher.
  for (let open = dialogs.first(); open; open = dialogs.first()) dialogs.close(open.id);
  off();
  vi.unstubAllGlobals();
  watcher.mockReset();
});

/** As the host does it: the dialog leaves the queue, then the button acts. */
function press(index: number): void {
  const dialog = dialogs.first()!;
  // Closing comes first, so a dialog that the handler raises finds this one already gone.
  dialogs.close(dialog.id);
  dialog.buttons[index]!.onPress?.();
}

test('dialogs wait in order; one raised by a button goes behind those that wait', () => {
  Alert.alert('first', 'text', [{ text: 'more', onPress: () => Alert.alert('from first') }]);
  Alert.alert('second');
  expect(dialogs.first()).toMatchObject({ title: 'first', message: 'text' });
  press(0);
  expect(dialogs.first()).toMatchObject({ title: 'second', buttons: [{ text: 'OK' }] });
  press(0);
  expect(dialogs.first()?.title).toBe('from first');
  // Three alerts queued and two dialogs closed make five changes.
  expect(watcher).toHaveBeenCalledTimes(5);
});

test('without a host on screen the system shows the dialog', () => {
  const alert = vi.fn();
  vi.stubGlobal('window', { alert });
  off();
  // Unsubscribing twice must not remove a second watcher from the count.
  off();
  // The count of watchers must be exactly 0 here. At -1 the alert would be queued and the stub
  // never called.
  Alert.alert('early', 'text');
  expect(alert).toHaveBeenCalledWith('early\n\ntext');
  expect(dialogs.first()).toBeUndefined();
});

test('a double tap asks its question once', async () => {
  // The second call finds the same title and body in the queue and resolves to false at once, so
  // one press settles both.
  const answers = [confirmAsk('Leave?', 'Hiking'), confirmAsk('Leave?', 'Hiking')];
  press(1);
  expect(dialogs.first()).toBeUndefined();
  expect(await Promise.all(answers)).toEqual([true, false]);
});

test('a question is answered by its buttons and by dismissing it', async () => {
  const asked = () => confirmAsk('Delete?', 'Gone for good.', 'Delete', { destructive: true });
  const yes = asked();
  expect(dialogs.first()!.buttons.map(({ style }) => style)).toEqual(['cancel', 'destructive']);
  // Two buttons alone would make it not cancelable; `confirmAsk` passes `cancelable: true`.
  expect(isCancelable(dialogs.first()!)).toBe(true);
  press(1);
  expect(await yes).toBe(true);

  const no = asked();
  press(0);
  expect(await no).toBe(false);

  const dismissed = asked();
  // This answers the question but leaves it in the queue, which the cleanup then empties.
  dialogs.first()!.options!.onDismiss!();
  expect(await dismissed).toBe(false);
});

test('a yes given after the app was locked in between counts as no', async () => {
  await Promise.all([loadFiles(), loadSecrets()]);
  const answer = confirmAsk('Open?', 'text');
  // The question took its lock stamp when it was asked, so the lock has to start after it for the
  // stamps to differ.
  await initAppLock();
  openApp();
  press(1);
  expect(await answer).toBe(false);
});

test('arranges and colours the buttons by their number, length and style', () => {
  const plain = (text: string): AlertButton => ({ text });
  const cancel: AlertButton = { text: 'Cancel', style: 'cancel' };
  const remove: AlertButton = { text: 'Delete', style: 'destructive' };
  // Each case holds the buttons given, whether they stack, and the label and look of each in the
  // order shown.
  const cases: [AlertButton[], boolean, string[]][] = [
    [[plain('OK')], false, ['OK primary']],
    [[plain('No'), plain('Yes')], false, ['No neutral', 'Yes primary']],
    [[plain('Yes'), cancel], false, ['Yes primary', 'Cancel neutral']],
    [[cancel, remove], false, ['Cancel neutral', 'Delete destructive']],
    [[remove, plain('Keep')], false, ['Delete destructive', 'Keep primary']],
    [[cancel, plain('Fourteen chars')], false, ['Cancel neutral', 'Fourteen chars primary']],
    [[cancel, plain('Fifteen letters')], true, ['Fifteen letters primary', 'Cancel neutral']],
    [[plain('a'), plain('b'), plain('c')], true, ['a soft', 'b soft', 'c soft']],
    [[cancel, remove, plain('a')], true, ['Delete destructive', 'a soft', 'Cancel neutral']],
  ];
  for (const [given, stacked, looks] of cases) {
    const layout = dialogLayout(given);
    // The first expected look names the failing case.
    expect(layout.stacked, looks[0]).toBe(stacked);
    expect(layout.buttons.map(({ button, look }) => `${button.text} ${look}`)).toEqual(looks);
  }
  expect(isCancelable({ buttons: [plain('OK')] })).toBe(true);
  expect(isCancelable({ buttons: [cancel, remove] })).toBe(false);
});
