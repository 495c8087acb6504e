/*
 * Checks where a forwarded text or file ends up, for a live chat and for a demo chat. `setUp`
 * gives a store with one chat of each sort, mocks for the two send operations, and a media source
 * that has every file at hand as five bytes. What goes to the live chat is read from the mocks,
 * and what goes to the demo chat from the store.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from '#/base/store';
import { initialChats } from '#/model/demo/demoChats';
import type { ChatRow, MessageRow } from '#/model/records';
import { forwardMessage } from './forward';

const chat = (id: string, live?: true): ChatRow => ({
  ...initialChats[0]!,
  id,
  live,
  messages: [],
});
const text: MessageRow = {
  id: 'm1',
  from: 'ani',
  kind: 'text',
  text: 'Read this',
  day: '',
  time: '',
};
/**
 * Has no file name, and its text is a single blank, which the test expects to go out as an empty
 * caption.
 */
const file: MessageRow = { ...text, kind: 'file', text: ' ', mediaId: 'f1' };

function setUp() {
  const chats = createStore([chat('live', true), chat('demo')]);
  // Without a connection a message is on its way for minutes; the next one must not wait for it.
  const send = vi.fn(() => new Promise<void>(() => {}));
  const operations = { send, sendFile: vi.fn(() => true) };
  const media = {
    isKept: async () => true,
    isLoading: () => false,
    mediaBytes: async () => new Uint8Array(5),
    mediaSource: vi.fn(),
  };
  const forward = (message: MessageRow, to: string) =>
    forwardMessage({ chats, operations, media }, message, to);
  return { chats, forward, ...operations };
}

test('a text goes out as forwarded, in the demo too', async () => {
  const { chats, forward, send } = setUp();
  await forward(text, 'live');
  expect(send).toHaveBeenCalledWith('live', 'Read this', undefined, { forwarded: true });
  await forward(text, 'demo');
  expect(chats.get()[1]!.messages).toMatchObject([{ text: 'Read this', forwarded: true }]);
});

test('a file without a name goes out anew; where no file can go, the caller learns it', async () => {
  const { forward, sendFile } = setUp();
  await forward(file, 'live');
  // The name is the translated fallback. It has no extension to tell a type from, hence the
  // general binary type.
  const sent = { name: 'file', type: 'application/octet-stream', size: 5 };
  expect(sendFile).toHaveBeenCalledWith('live', expect.objectContaining(sent), '', {
    forwarded: true,
  });
  // The demo target fails before the file is copied or handed to the engine.
  await expect(forward(file, 'demo')).rejects.toThrow('text_only');
  // Plays an engine that refuses this one file; the mock otherwise accepts.
  sendFile.mockReturnValueOnce(false);
  await expect(forward(file, 'live')).rejects.toThrow('refused');
});
