/*
 * Checks that damaged conversation records can't break the inbox or a chat. Sound samples are
 * damaged at random, sent through JSON as if received, then checked, merged into rows, listed and
 * rendered. Each run must still yield one row and throw nowhere.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MessageItem } from '#/chat/list/MessageItem';
import type { MessageCallbacks, RowSummary } from '#/chat/types';
import { mergeChats } from '#/engine/sync/mergeChats';
import { checkedConversations } from '#/model/checks/conversations';
import { messageRows } from '#/model/messages/messageRows';
import type { ChatRow, Conversation } from '#/model/records';
import { chat, member, message } from '#test/sampleRecords';
import { pick, type Random, seeded } from '#test/simulation/random';
import { ConversationRow } from './ConversationRow';
import { listedChats } from './chatLists';

const media = { id: 'f1', mime: 'image/png', name: 'a.png', size: 9 };
const people = [
  member('u0'),
  member('u1', { username: 'budi', avatar: 'a1', unseen: [[3, 4]], lastSeen: '2025-05-01' }),
];
const settings = {
  retention: null,
  storage: null,
  ownRetention: 0,
  effective: { retention: 0, storage: 'device' as const },
};
/**
 * Between them the samples hold reactions, a reply, media, a system line, settings and a space
 * type, so that damage can reach all of these.
 */
const SOUND: Conversation[] = [
  chat({
    last: message({ reactions: { '👍': ['u0'] }, replyTo: 'm0' }),
    members: people,
    settings,
  }),
  chat({ kind: 'direct', last: message({ kind: 'image', media }), members: people }),
  chat({ kind: 'channel', last: message({ kind: 'system', body: 'title:New' }), members: people }),
  chat({ kind: 'space', spaceType: 'notes', role: 'owner', members: people }),
];

/**
 * JSON drops an undefined member of an object and turns one in an array into null, so this entry
 * also covers missing fields.
 */
const ODD = [undefined, null, -1, 1.5, '', 'odd', true, [], [null], {}, { id: 'x' }];

/** Replaces one member, at any depth. */
function damage(value: unknown, random: Random): unknown {
  // Stops at a plain value, or at an object one time in ten, which replaces a whole branch.
  // Otherwise it descends, for example from the chat to members, to one member and to its name.
  if (typeof value !== 'object' || value === null || random() < 0.1) return pick(random, ODD);
  // Copies each level on the way down, so the shared samples stay sound for later runs.
  const copy = Array.isArray(value) ? [...value] : { ...value };
  const name = pick(random, Object.keys(copy));
  if (name !== undefined) Reflect.set(copy, name, damage(Reflect.get(copy, name), random));
  return copy;
}

/**
 * The surroundings of a message stay sound, so a failure points to the record itself.
 */
const summary: RowSummary = {
  type: 'group',
  name: 'Team',
  memberIds: [],
  locked: false,
  canProfile: false,
};
const can = { write: true, retry: true, loadHistory: true };
const nothing = () => {};

function render(row: ChatRow) {
  const items = messageRows(row.messages).map((item) => (
    <MessageItem
      key={item.m.id}
      row={item}
      chat={summary}
      can={can}
      act={{} as MessageCallbacks}
      unreadCount={0}
      isStarred={false}
      isFlashed={false}
    />
  ));
  const line = <ConversationRow chat={row} draft="" height={70} isOpen={false} onOpen={nothing} />;
  return renderToStaticMarkup(
    <>
      {line}
      {items}
    </>,
  );
}

test('sound records stay the same objects, and damaged ones can still be shown', () => {
  expect(checkedConversations(SOUND)).toBe(SOUND);
  // A fixed seed repeats the same 800 cases on each run of the test.
  const random = seeded(1);
  for (let run = 0; run < 800; run++) {
    // Damage may replace the whole record, and spreading null or a number gives an empty object.
    // The id is set last, so one row can be expected whatever was hit.
    const damaged = { ...(damage(pick(random, SOUND), random) as object), id: 'c1' };
    // Also serves as the message of a failed check, to show which record caused it.
    const received = JSON.stringify(damaged);
    const rows = mergeChats([], checkedConversations([JSON.parse(received)]), 'u0');
    expect(rows, received).toHaveLength(1);
    expect(() => listedChats(rows, 'all', 'a'), received).not.toThrow();
    expect(() => rows.map(render), received).not.toThrow();
  }
});
