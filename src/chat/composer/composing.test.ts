/*
 * Runs the composer through an opened chat view and checks three things after its actions: the
 * chat state, the stored drafts and the calls to the screen's props. Most actions are synchronous,
 * so the expectations follow them directly; scheduling, sending a file and answering a dialog have
 * to be awaited. The draft of chat 'c' outlives a view, which lets a test open a second view on
 * it. Order matters within a test, since later steps build on the text, target or draft that
 * earlier ones left.
 */
import { expect, test, vi } from 'vitest';
import type { ScheduleApi } from '#/engine/liveChats.types';
import { drafts } from '#/model/chats/drafts';
import type { MessageRow } from '#/model/records';
import { dialogs } from '#/ui/overlays/dialogs';
import { group, isolateTests, message, open } from '#test/openChatView';
import { suggestionsFor } from './composerField';
import { shownLength } from './composerSending';

isolateTests();

test('typed text is kept as a draft, and is sent with its reply target', () => {
  const { view, props } = open();
  view.act.reply(message);
  view.composing.type('  Yes ');
  expect(drafts.get('c')).toBe('  Yes ');
  // A second view of the same chat starts with the draft, spaces included. Trimming happens only
  // when the message is sent.
  expect(open().view.state.get().text).toBe('  Yes ');
  view.composing.send();
  expect(props.onSend).toHaveBeenCalledWith('Yes', 'm1');
  expect(view.state.get()).toMatchObject({ text: '', replyTo: undefined });
  expect(drafts.any()).toBe(false);
  // White space is stored as text but can't be sent. It also counts as having stopped typing,
  // which makes the second onStopTyping call; the first came from clearing the field after the
  // send.
  view.composing.type('   ');
  view.composing.send();
  expect(props.onSend).toHaveBeenCalledTimes(1);
  expect(props.onTyping).toHaveBeenCalledTimes(1);
  expect(props.onStopTyping).toHaveBeenCalledTimes(2);
});

test('an edit leaves the draft alone and is saved only when the text changed', () => {
  const { view, props } = open();
  view.composing.type('Draft');
  view.composing.edit(message);
  // Nothing was changed, so saveEdit skips onEdit but still ends the edit and puts the draft back.
  // That is why the next edit opens without a question.
  view.composing.send();
  expect(props.onEdit).not.toHaveBeenCalled();
  view.composing.edit(message);
  view.composing.type('Hello!');
  expect(drafts.get('c')).toBe('Draft');
  view.composing.send();
  expect(props.onEdit).toHaveBeenCalledWith('m1', 'Hello!', expect.any(Function));
  expect(view.state.get()).toMatchObject({ text: 'Draft', editing: undefined });
  expect(props.onSend).not.toHaveBeenCalled();
});

// The first value is what the user types after the edit was sent, where undefined means nothing.
// The field then holds "Draft", which equals the saved draft and so doesn't count as writing;
// neither does an empty field.
test.each([
  [undefined, { editing: message, text: 'Hello!' }],
  ['', { editing: message, text: 'Hello!' }],
  ['Something else', { editing: undefined, text: 'Something else' }],
])(
  'a failed edit reopens over the draft, but not over what is being typed: %j',
  (typed, expected) => {
    const onEdit = vi.fn();
    const { view } = open({ onEdit });
    view.composing.type('Draft');
    view.composing.edit(message);
    view.composing.type('Hello!');
    view.composing.send();
    if (typed !== undefined) view.composing.type(typed);
    // The third argument of onEdit is the callback for a failed edit. Calling it by hand plays the
    // failure after the user has had time to type.
    onEdit.mock.lastCall![2]();
    expect(view.state.get()).toMatchObject(expected);
  },
);

// Deleting the message that is answered removes just the target and keeps the typed text. Deleting
// the one that is edited ends the edit, so the text comes back from the draft.
test('the reply and edit targets follow their message', () => {
  const { composing, state } = open().view;
  const deleted: MessageRow[] = [{ ...message, text: '', deleted: true }];
  composing.reply(message);
  composing.type('Draft');
  composing.followMessages([{ ...message, text: 'Edited' }]);
  expect(state.get().replyTo?.text).toBe('Edited');
  composing.followMessages(deleted);
  expect(state.get()).toMatchObject({ replyTo: undefined, text: 'Draft' });
  composing.edit(message);
  composing.followMessages(deleted);
  expect(state.get()).toMatchObject({ editing: undefined, text: 'Draft' });
});

test('scheduling again reuses the id only for the same content, and keeps newer text', async () => {
  const schedule = vi.fn().mockRejectedValue(new Error('offline'));
  const { composing, state } = open({ scheduleApi: { schedule } as unknown as ScheduleApi }).view;
  composing.type('Later');
  // The first two attempts have the same text and time and must share an id, so that a repeat can
  // be recognised as the same request. The third has another time and needs a new id.
  for (const at of [1, 1, 2]) await expect(composing.schedule(new Date(at))).rejects.toThrow();
  const [first, repeated, moved] = schedule.mock.calls.map(([, id]) => id);
  expect([repeated === first, moved === first]).toEqual([true, false]);

  schedule.mockResolvedValue({});
  // Not awaited yet: schedule has already read "Later" when the new text is typed. On completion
  // clear compares "Later" with both the field and the draft, finds neither equal and leaves them
  // alone.
  const pending = composing.schedule(new Date(2));
  composing.type('Typed meanwhile');
  await pending;
  expect([state.get().text, drafts.get('c')]).toEqual(['Typed meanwhile', 'Typed meanwhile']);
  await composing.schedule(new Date(2));
  expect([state.get().text, drafts.get('c')]).toEqual(['', '']);
});

test('only a caption can be emptied', () => {
  const { view, props } = open();
  view.composing.edit(message);
  view.composing.type(' ');
  view.composing.send();
  expect(view.state.get().editing).toBe(message);
  // Needed before the next edit, because the blank text differs from the message and leaving that
  // edit would open a question.
  view.composing.stopEditing();
  view.composing.edit({ ...message, kind: 'image', mediaId: 'p' });
  view.composing.type('');
  view.composing.send();
  expect(props.onEdit).toHaveBeenCalledWith('m1', '', expect.any(Function));
});

// Covers both sides of the limit: the counter and the refusal to send, and then the file route
// with its choice of name.
test('a text of more than 4000 characters can only be sent as a file', async () => {
  const accepts = vi.fn(async () => true);
  const { view, props } = open({ onSendText: accepts });
  const emoji = '😀';
  // Each emoji takes two UTF-16 units, so 3800 of them have a string length of 7600. The undefined
  // result proves that code points are counted.
  expect([3800, 3801, 4001].map((length) => shownLength(emoji.repeat(length)))).toEqual([
    undefined,
    3801,
    4001,
  ]);
  view.composing.type(emoji.repeat(4001));
  view.composing.send();
  expect(props.onSend).not.toHaveBeenCalled();
  // One refusal keeps the text in the field. The later calls show that a refusal doesn't block the
  // next attempt.
  accepts.mockResolvedValueOnce(false);
  await view.composing.sendAsFile();
  expect(view.state.get().text).not.toBe('');
  // The outer spaces are trimmed before the check for JSON, so this valid array becomes
  // message.json.
  view.composing.type(` ["${'x'.repeat(5000)}"] `);
  await view.composing.sendAsFile();
  // Starts with a bracket but doesn't parse, which shows that the first character alone isn't
  // enough to choose the JSON name.
  view.composing.type(`[${'x'.repeat(5000)}`);
  await view.composing.sendAsFile();
  expect(accepts.mock.calls.map((call: unknown[]) => call[1])).toEqual([
    'message.txt',
    'message.json',
    'message.txt',
  ]);
  expect(view.state.get().text).toBe('');
});

test('a reply, another edit and another chat ask before they discard a changed edit', async () => {
  const stop = dialogs.watch(() => {});
  const { view } = open();
  const other = { ...message, id: 'm2', text: 'Other' };
  // Button 0 keeps the edit and button 1 discards it. The edit is left in a promise callback, so
  // advancing the timers by 0 ms lets that callback run before the expectations.
  async function answer(button: number) {
    const question = dialogs.first()!;
    dialogs.close(question.id);
    question.buttons[button]!.onPress?.();
    await vi.advanceTimersByTimeAsync(0);
  }
  view.composing.edit(message);
  view.composing.type('Hello, everybody');
  for (const go of [view.act.reply, view.composing.edit]) {
    go(other);
    await answer(0);
    expect(view.state.get()).toMatchObject({ editing: message, text: 'Hello, everybody' });
  }
  // The text ends up empty because typing during an edit never reached the draft, and no draft
  // existed before.
  view.act.reply(other);
  await answer(1);
  expect(view.state.get()).toMatchObject({ editing: undefined, replyTo: other, text: '' });

  const openAnother = vi.fn();
  view.composing.edit(message);
  view.composing.type('Hello, everybody');
  // Leaving the chat goes through the same question. The callback must wait for the confirmation,
  // so it hasn't been called after button 0.
  view.leave(openAnother);
  await answer(0);
  expect([view.state.get().text, openAnother.mock.calls]).toEqual(['Hello, everybody', []]);
  view.leave(openAnother);
  await answer(1);
  expect(openAnother).toHaveBeenCalledTimes(1);
  stop();
});

// A bare @ has an empty query and already brings up "all". With live removed, the same group and
// text give no suggestions.
test('only live groups suggest names', () => {
  const typed = { text: 'Hi @', cursor: 4 };
  const admin = { ...group, admins: ['me'] };
  expect(suggestionsFor(admin, typed).map(({ name }) => name)).toEqual(['all']);
  expect(suggestionsFor({ ...admin, live: undefined }, typed)).toEqual([]);
});

test('Tab completes a mention; Escape closes the suggestions first, then the reply', () => {
  const { view } = open({ chat: { ...group, admins: ['me'] } });
  const { composing, state, act } = view;
  act.reply(message);
  composing.type('Hi @a');
  // The array is evaluated from left to right: Escape closes the suggestions, and Tab then finds
  // nothing to complete. Text and reply stay as they were.
  expect([composing.dismiss(), composing.complete()]).toEqual([true, false]);
  expect(state.get()).toMatchObject({ text: 'Hi @a', replyTo: message });
  composing.type('Hi @al');
  expect(composing.complete()).toBe(true);
  expect(state.get().text).toBe('Hi @all ');
  // With no suggestions open, the first Escape cancels the reply. The second has nothing left to
  // close and returns false.
  expect([composing.dismiss(), composing.dismiss()]).toEqual([true, false]);
  expect(state.get().replyTo).toBeUndefined();
});
