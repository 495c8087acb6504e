/*
 * Drives conversation views through their methods, without rendering a screen, and checks the view
 * state and the seen marks that remain. `open` supplies a view and its props, and a test overrides
 * only the props it is about. The marks are kept per chat outside any view, so they can be read
 * after a view has closed. Timers are advanced by hand wherever a result arrives asynchronously.
 */
import { expect, test, vi } from 'vitest';
import { patch } from '#/base/store';
import type { BubbleRow } from '#/model/messages/messageRows';
import { dialogs } from '#/ui/overlays/dialogs';
import { chat, isolateTests, message, open } from '#test/openChatView';
import { forgetSeenMarks, seenMarks } from './list/seenMarks';

isolateTests();

test('back closes the search, the selection and then the edit, asking if its text changed', async () => {
  const stop = dialogs.watch(() => {});
  const { view } = open();
  view.composing.type('Draft');
  view.composing.edit(message);
  // An empty selection still counts as selection mode, because stepBack only tests whether the
  // array exists.
  patch(view.state, { picked: [] });
  view.search.open();
  expect(view.stepBack()).toBe(true);
  expect(view.state.get()).toMatchObject({ search: undefined, picked: [] });
  expect(view.stepBack()).toBe(true);
  expect(view.state.get()).toMatchObject({ picked: undefined, editing: message });
  view.composing.type('Other');
  // The index is the button to press: 0 keeps the edit, so `editing` is still the message, and 1
  // gives it up.
  for (const [answer, editing] of [message, undefined].entries()) {
    expect(view.stepBack()).toBe(true);
    const question = dialogs.first()!;
    dialogs.close(question.id);
    question.buttons[answer]!.onPress?.();
    await vi.advanceTimersByTimeAsync(0);
    expect(view.state.get().editing).toBe(editing);
  }
  view.composing.edit(message);
  // This text doesn't count as a change, so the edit ends without a question and the draft from
  // before it returns.
  view.composing.type(' Hello ');
  expect(view.stepBack()).toBe(true);
  expect(view.state.get()).toMatchObject({ editing: undefined, text: 'Draft' });
  expect(view.stepBack()).toBe(false);
  stop();
});

test('closing records the seen mark, but not once the account has changed', () => {
  // This view takes hold of the current marks when it is created. Its late close therefore writes
  // to the forgotten ones and leaves the new ones empty.
  const { view } = open();
  open().view.close();
  expect(seenMarks().get('c')).toBe(7);
  forgetSeenMarks();
  view.close();
  expect(seenMarks().size).toBe(0);
});

test('messages that arrived while the app was hidden are not recorded as seen', () => {
  const { view, props } = open();
  const missed = { ...message, id: 'm2', from: 'sari', seq: 8 };
  view.update({ ...props, chat: { ...chat, unread: 1, messages: [message, missed] } });
  view.close();
  expect(seenMarks().has('c')).toBe(false);
});

test('what has not loaded since the last visit is not recorded as seen', () => {
  // One message lies above the read position of 7. With two unread at opening, one is still to
  // come and nothing is recorded; with one, the chat counts as shown and the mark becomes 9.
  const news = { ...message, id: 'm9', from: 'sari', seq: 9 };
  const loading = { ...chat, rev: 9, loadedSeq: 7, readSeq: 7, messages: [message, news] };
  open({ chat: loading, unreadAtOpen: 2 }).view.close();
  expect(seenMarks().has('c')).toBe(false);
  open({ chat: loading, unreadAtOpen: 1 }).view.close();
  expect(seenMarks().get('c')).toBe(9);
});

test('when two messages are being revealed, the list jumps to the one requested last', async () => {
  const loads: (() => void)[] = [];
  const onLoadUntil = () => new Promise<boolean>((done) => void loads.push(() => done(true)));
  const { view } = open({ onLoadUntil });
  const scrollToIndex = vi.fn();
  view.position.attach({ scrollToIndex, scrollToOffset: vi.fn() });
  view.position.setRows(['m1', 'm2'].map((id) => ({ m: { id } }) as BubbleRow));
  view.act.revealReply('m1');
  view.act.revealReply('m2');
  // The later request finishes first. Each step of 400 ms outlasts the wait for rendered rows, so
  // the older request would get its chance to jump last if it were still wanted.
  for (const load of loads.reverse()) {
    load();
    await vi.advanceTimersByTimeAsync(400);
  }
  expect(view.state.get().flashedId).toBe('m2');
});
