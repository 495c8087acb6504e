/*
 * Checks the chat and calls clients at the HTTP boundary. The global `fetch` is replaced by a
 * stub, so a test sees the method, path and body that an operation produces and what it makes of a
 * scripted answer. A table pairs calls with expected requests, and one test walks through it with
 * a new client per row. The remaining tests cover what the table cannot show: headers, the
 * escaping of ids, the conversion of answers, and lists with damaged records. The stub is shared
 * global state, so it is installed before the client is created and the clients are used one after
 * another.
 */
import { expect, test, vi } from 'vitest';
import { BodyParseError } from '#/base/errors';
import type { ChatApi } from '#/net/types';
import { chat, message } from '#test/sampleRecords';
import { createCallsApi } from './callsApi';
import { createChatApi } from './chatApi';

/**
 * Has no trailing slash: recorded paths are what remains after cutting off this many characters,
 * and they are expected to begin with `/v1`. The expected integration address is also formed by
 * appending `/hooks/x` directly.
 */
const BASE = 'http://scripted.test';

/**
 * One recorded request. Method and path are joined into a single string, such as `POST /v1/bots`,
 * so that a row of the table can be compared and named by it.
 */
interface Sent {
  request: string;
  body?: unknown;
}

/** A client whose server gives one scripted answer and remembers what it was asked. */
function scripted(answer: unknown, status = 200) {
  // Returned to the test by reference, so requests made after `scripted` has returned still show
  // up in it, in the order they were sent.
  const sent: Sent[] = [];
  // There is one global `fetch`, so another call of `scripted` replaces this stub. Tests therefore
  // finish with one client before they script the next.
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    // Parsing the JSON text shows what really goes over the wire: optional fields that were
    // undefined are gone by then. Raw bytes are not a string and leave `body` undefined, which is
    // why the row for `historyPutPart` names no body.
    const body = typeof init.body === 'string' ? JSON.parse(init.body) : undefined;
    const request = `${init.method ?? 'GET'} ${url.slice(BASE.length)}`;
    sent.push(body === undefined ? { request } : { request, body });
    // Undefined stands for an empty answer and needs its own branch: a 204 response may not have a
    // body, and undefined cannot be written as JSON. `status` has no effect in that case. A
    // scripted null is different, as it would be sent as the JSON text `null`.
    return answer === undefined
      ? new Response(null, { status: 204 })
      : Response.json(answer, { status });
  });
  // Has no `deviceId`; the test of the headers builds its own connection with one.
  const account = { baseUrl: BASE, getAccessToken: async () => 'token' };
  // Nobody keeps the controller, so this signal cannot be aborted and no call is cut short by it.
  const session = { signal: new AbortController().signal, userId: 'u1' };
  return {
    sent,
    api: createChatApi(account),
    calls: createCallsApi({ ...account, session: () => session }),
  };
}

/**
 * Given in UTC, so the text expected for `sendAt` is the same in whatever time zone the tests run.
 */
const sendAt = new Date('2025-01-31T08:00:00.000Z');
/**
 * Its two options in `o` lead to `poll: { options: 2, multiple: false }` next to the body when it
 * is sent as a reply. The row that forwards the same text expects no `poll`.
 */
const poll = '\u0001qm-poll:{"q":"Lunch?","o":["yes","no"]}';
/**
 * The request does not carry this object as it is: `deviceId` is expected under the name `device`.
 */
const cipher = { userId: 'u2', deviceId: 'd2', body: 'sealed' };
/**
 * Expected unchanged in the body under `mapping`, both for the preview, which adds the payload as
 * a string, and for saving.
 */
const mapping = { eventId: '/id', fields: { f: '/f' } };

/**
 * A row without a third element states that the request has no body, which is checked too and not
 * merely left open.
 */
type Case = [call: (api: ChatApi) => Promise<unknown>, request: string, body?: unknown];

const cases: Case[] = [
  [(api) => api.list(), 'GET /v1/conversations'],
  [(api) => api.conversation('c1'), 'GET /v1/conversations/c1'],
  [
    (api) => api.create('direct', ['u2']),
    'POST /v1/conversations',
    { kind: 'direct', memberIds: ['u2'], title: '' },
  ],
  [(api) => api.subscribers('c1'), 'GET /v1/conversations/c1/subscribers?offset=0'],
  [(api) => api.addMembers('c1', ['u2']), 'POST /v1/conversations/c1/members', { userIds: ['u2'] }],
  [(api) => api.removeMember('c1'), 'DELETE /v1/conversations/c1/members/me'],
  [(api) => api.removeMember('c1', 'u2'), 'DELETE /v1/conversations/c1/members/u2'],
  [
    (api) => api.setRole('c1', 'u2', 'admin'),
    'PUT /v1/conversations/c1/members/u2',
    { role: 'admin' },
  ],
  [(api) => api.rename('c1', 'T'), 'PUT /v1/conversations/c1/title', { title: 'T' }],
  [(api) => api.setAbout('c1', 'A'), 'PUT /v1/conversations/c1/about', { about: 'A' }],
  [(api) => api.removeChatAvatar('c1'), 'DELETE /v1/conversations/c1/avatar'],
  [(api) => api.pinChat('c1', true), 'PUT /v1/conversations/c1/chat-pin', { pinned: true }],
  [(api) => api.archiveChat('c1', false), 'PUT /v1/conversations/c1/archive', { archived: false }],
  [(api) => api.hideChat('c1'), 'PUT /v1/conversations/c1/hide'],
  [(api) => api.mute('c1', true), 'PUT /v1/conversations/c1/mute', { muted: true }],
  [(api) => api.clearAll('c1'), 'POST /v1/conversations/c1/clear'],
  [(api) => api.deleteGroup('c1'), 'DELETE /v1/conversations/c1'],
  [(api) => api.exit('c1'), 'GET /v1/conversations/c1/exit'],
  [(api) => api.gone(), 'GET /v1/conversations/gone'],
  [(api) => api.setE2EE('c1'), 'PUT /v1/conversations/c1/e2ee', { on: true }],
  [(api) => api.protectConversation('c1', true), 'PUT /v1/conversations/c1/protect', { on: true }],
  [
    (api) => api.setSettings('c1', null, 'device'),
    'PUT /v1/conversations/c1/settings',
    { retention: null, storage: 'device' },
  ],
  [
    (api) => api.setHistoryShare('c1', true),
    'PUT /v1/conversations/c1/history-share',
    { on: true },
  ],
  [(api) => api.typing('c1', true), 'POST /v1/conversations/c1/typing', { on: true }],
  [(api) => api.read('c1', 7), 'POST /v1/conversations/c1/read', { seq: 7 }],
  [(api) => api.ack('c1', 7), 'POST /v1/conversations/c1/ack', { seq: 7 }],
  [(api) => api.changes('c1'), 'GET /v1/conversations/c1/changes'],
  [(api) => api.ackChanges('c1', 4), 'POST /v1/conversations/c1/ack', { changes: 4 }],
  [(api) => api.pin('c1', ''), 'PUT /v1/conversations/c1/pin', { messageId: '' }],

  [(api) => api.messages('c1'), 'GET /v1/conversations/c1/messages?before=0&limit=50'],
  [(api) => api.messages('c1', 9, 100), 'GET /v1/conversations/c1/messages?before=9&limit=100'],
  [
    (api) => api.send('c1', 'm1', 'Hi', undefined, undefined, false, []),
    'POST /v1/conversations/c1/messages',
    { id: 'm1', body: 'Hi' },
  ],
  [
    (api) => api.send('c1', 'm1', poll, 'm0', undefined, false, ['u2']),
    'POST /v1/conversations/c1/messages',
    {
      id: 'm1',
      body: poll,
      replyTo: 'm0',
      mentions: ['u2'],
      poll: { options: 2, multiple: false },
    },
  ],
  [
    (api) => api.send('c1', 'm1', poll, undefined, undefined, true),
    'POST /v1/conversations/c1/messages',
    { id: 'm1', body: poll, forwarded: true },
  ],
  [
    (api) => api.sendSealed('c1', 'm1', [cipher], undefined, undefined, true),
    'POST /v1/conversations/c1/messages',
    { id: 'm1', silent: true, ciphers: [{ userId: 'u2', device: 'd2', body: 'sealed' }] },
  ],
  [(api) => api.edit('c1', 'm1', 'B'), 'PATCH /v1/conversations/c1/messages/m1', { body: 'B' }],
  [(api) => api.deleteMessage('c1', 'm1', 0), 'DELETE /v1/conversations/c1/messages/m1'],
  [(api) => api.deleteMessage('c1', 'm1', 5), 'DELETE /v1/conversations/c1/messages/m1?seq=5'],
  [
    (api) => api.react('c1', 'm1', '👍', true, 0),
    'POST /v1/conversations/c1/messages/m1/reactions',
    { emoji: '👍', on: true },
  ],
  [(api) => api.search('a b&c'), 'GET /v1/search?q=a%20b%26c'],
  [(api) => api.scheduled('c1'), 'GET /v1/conversations/c1/scheduled'],
  [
    (api) => api.schedule('c1', 'm1', 'Hi', sendAt),
    'POST /v1/conversations/c1/scheduled',
    { id: 'm1', body: 'Hi', sendAt: '2025-01-31T08:00:00.000Z' },
  ],
  [(api) => api.reschedule('m1', { body: 'B' }), 'PATCH /v1/scheduled/m1', { body: 'B' }],
  [(api) => api.cancelScheduled('m1'), 'DELETE /v1/scheduled/m1'],
  [(api) => api.sendScheduled('m1'), 'POST /v1/scheduled/m1/send'],
  [(api) => api.polls('c1', ['a', 'b']), 'GET /v1/conversations/c1/polls?ids=a,b'],
  [
    (api) => api.votePoll('c1', 'm1', [1]),
    'PUT /v1/conversations/c1/polls/m1/vote',
    { choices: [1] },
  ],
  [(api) => api.closePoll('c1', 'm1'), 'POST /v1/conversations/c1/polls/m1/close'],

  [(api) => api.invites('c1'), 'GET /v1/conversations/c1/invites'],
  [
    (api) => api.createInvite(undefined, { expiresInHours: 24, maxUses: 1 }),
    'POST /v1/me/invites',
    { expiresInHours: 24, maxUses: 1 },
  ],
  [(api) => api.revokeInvite('i1'), 'DELETE /v1/invites/i1'],
  [(api) => api.previewInvite('t'), 'POST /v1/invites/preview', { token: 't' }],
  [(api) => api.acceptInvite('t'), 'POST /v1/invites/accept', { token: 't' }],

  [(api) => api.createSpace('S', 'notes'), 'POST /v1/spaces', { title: 'S', type: 'notes' }],
  [(api) => api.renameSpace('s1', 'S'), 'PUT /v1/spaces/s1', { title: 'S' }],
  [(api) => api.deleteSpace('s1'), 'DELETE /v1/spaces/s1'],
  [(api) => api.spaceMembers('s1'), 'GET /v1/spaces/s1/members'],
  [(api) => api.spaceRoster('s1'), 'GET /v1/spaces/s1/members'],
  [
    (api) => api.addSpaceMembers('s1', ['u2']),
    'POST /v1/spaces/s1/members',
    { userIds: ['u2'], role: 'editor' },
  ],
  [
    (api) => api.setSpaceRole('s1', 'u2', 'viewer'),
    'PUT /v1/spaces/s1/members/u2',
    { role: 'viewer' },
  ],
  [(api) => api.removeSpaceMember('s1'), 'DELETE /v1/spaces/s1/members/me'],
  [(api) => api.spaceLinks('s1'), 'GET /v1/spaces/s1/links'],
  [
    (api) => api.linkSpace('s1', 'g1', 'viewer'),
    'POST /v1/spaces/s1/links',
    { groupId: 'g1', memberRole: 'viewer' },
  ],
  [(api) => api.unlinkSpace('s1', 'g1'), 'DELETE /v1/spaces/s1/links/g1'],
  [(api) => api.followGroup('s1', 'u2'), 'DELETE /v1/spaces/s1/overrides/u2'],
  [(api) => api.groupSpaces('g1'), 'GET /v1/conversations/g1/spaces'],
  [(api) => api.spaceEntries('s1'), 'GET /v1/conversations/s1/messages?after=0&limit=100'],
  [
    (api) => api.sendEntry('s1', 'e1', '{"v":1}'),
    'POST /v1/conversations/s1/messages',
    { id: 'e1', kind: 'op', body: '{"v":1}' },
  ],
  [
    (api) => api.publishForm('s1', 'f1', { title: 'F', fields: [] }),
    'POST /v1/spaces/s1/forms/f1/public',
    { title: 'F', fields: [] },
  ],
  [(api) => api.publicForms('s1'), 'GET /v1/spaces/s1/public-forms'],
  [(api) => api.setPublicFormClosed('t', true), 'PUT /v1/public-forms/t', { closed: true }],
  [(api) => api.revokePublicForm('t'), 'DELETE /v1/public-forms/t'],
  [(api) => api.publicFormResponses('t'), 'GET /v1/public-forms/t/responses'],
  [(api) => api.groupDashboards('g1'), 'GET /v1/conversations/g1/dashboards'],
  [
    (api) => api.groupDashboards('g1', 'u1', undefined, true),
    'GET /v1/conversations/g1/dashboards?view=spaces',
  ],

  [(api) => api.spaceModules('s1').list(), 'GET /v1/spaces/s1/modules?catalog=1&businessReports=1'],
  [
    (api) => api.spaceModules('s1').get('x'),
    'GET /v1/spaces/s1/modules/x?metricTotals=1&analytics=1',
  ],
  [
    (api) => api.spaceModules('s1').install('form', 'T', 'P', undefined, 'm1'),
    'POST /v1/spaces/s1/modules',
    { kind: 'form', title: 'T', prompt: 'P', installKey: 'm1' },
  ],
  [
    (api) => api.spaceModules('s1').state('x', 'paused'),
    'PATCH /v1/spaces/s1/modules/x',
    { state: 'paused' },
  ],
  [
    (api) => api.spaceModules('s1').upgrade('x', 'k'),
    'POST /v1/spaces/s1/modules/x/upgrade',
    { catalogId: 'k' },
  ],
  [
    (api) => api.spaceModules('s1').dashboardLayout('x', { blocks: [] }),
    'PUT /v1/spaces/s1/modules/x/dashboard-layout?metricTotals=1&analytics=1',
    { blocks: [] },
  ],
  [
    (api) => api.spaceModules('s1').grant('x', 'u2', 'viewer'),
    'PUT /v1/spaces/s1/modules/x/grants/u2',
    { role: 'viewer' },
  ],
  [
    (api) => api.spaceModules('s1').setGroupView('x', 'g1'),
    'PUT /v1/spaces/s1/modules/x/group-view',
    { groupId: 'g1' },
  ],
  [
    (api) => api.spaceModules('s1').setGroupShortcut('x', 'g1', true),
    'PUT /v1/spaces/s1/modules/x/group-shortcut',
    { groupId: 'g1', visible: true },
  ],
  [
    (api) => api.spaceModules('s1').previewWebhookMapping('x', mapping, '{}'),
    'POST /v1/spaces/s1/modules/x/webhook-preview',
    { mapping, payload: '{}' },
  ],
  [
    (api) => api.spaceModules('s1').saveWebhookMapping('x', mapping),
    'PUT /v1/spaces/s1/modules/x/webhook-mapping',
    { mapping },
  ],
  [
    (api) => api.spaceModules('s1').clearWebhookMapping('x'),
    'DELETE /v1/spaces/s1/modules/x/webhook-mapping',
  ],
  [
    (api) => api.spaceModules('s1').moduleWebhookKey('x'),
    'POST /v1/spaces/s1/modules/x/webhook-key',
  ],
  [
    (api) => api.spaceModules('s1').revokeModuleWebhook('x'),
    'DELETE /v1/spaces/s1/modules/x/webhook-key',
  ],
  [
    (api) => api.spaceModules('s1').businessKey('x', 'o'),
    'POST /v1/spaces/s1/modules/x/business-key',
    { outletId: 'o' },
  ],
  [
    (api) => api.spaceModules('s1').revokeBusinessKey('x'),
    'DELETE /v1/spaces/s1/modules/x/business-key',
  ],
  [(api) => api.spaceModules('s1').purge('x'), 'DELETE /v1/spaces/s1/modules/x/entries'],
  [
    (api) => api.spaceModules('s1').submit('x', 'e1', { body: 'B' }),
    'PUT /v1/spaces/s1/modules/x/entries/e1',
    { body: 'B' },
  ],
  [
    (api) => api.spaceModules('s1').decide('x', 'e1', 'approved'),
    'PATCH /v1/spaces/s1/modules/x/entries/e1',
    { status: 'approved' },
  ],
  [(api) => api.ledgerWebhook('s1').get(), 'GET /v1/spaces/s1/ledger-webhook'],
  [
    (api) => api.ledgerWebhook('s1').save({ accountId: 'a' } as never),
    'PUT /v1/spaces/s1/ledger-webhook',
    { accountId: 'a' },
  ],
  [(api) => api.ledgerWebhook('s1').key(), 'POST /v1/spaces/s1/ledger-webhook/key'],
  [(api) => api.ledgerWebhook('s1').revoke(), 'DELETE /v1/spaces/s1/ledger-webhook/key'],

  [(api) => api.historyTransfers(), 'GET /v1/history-transfers'],
  [(api) => api.historyAsk(undefined, 'r'), 'POST /v1/history-transfers', { requestId: 'r' }],
  [(api) => api.historyAsk(), 'POST /v1/history-transfers'],
  [(api) => api.historyTake('h1'), 'POST /v1/history-transfers/h1/take'],
  [(api) => api.historyReady('h1', 3), 'POST /v1/history-transfers/h1/ready', { parts: 3 }],
  [(api) => api.historyEnd('h1'), 'DELETE /v1/history-transfers/h1'],
  [(api) => api.historyEnd('h1', { done: true }), 'DELETE /v1/history-transfers/h1?done=1'],
  [
    (api) => api.historyEnd('h1', { signOut: true, done: true }),
    'DELETE /v1/history-transfers/h1?signOut=1',
  ],
  [(api) => api.historyPutPart('h1', 0, new Uint8Array(3)), 'PUT /v1/history-transfers/h1/parts/0'],
  [(api) => api.historyPart('h1', 2), 'GET /v1/history-transfers/h1/parts/2'],
  [(api) => api.historyCandidates('c1'), 'GET /v1/conversations/c1/history-candidates'],
  [
    (api) => api.shareHistory('c1', { to: 'u2', count: 1, payload: 'p', keys: [] }),
    'POST /v1/conversations/c1/history-shares',
    { to: 'u2', count: 1, payload: 'p', keys: [] },
  ],
  [(api) => api.historyShares(), 'GET /v1/history-shares'],
  [(api) => api.historyShare('h1'), 'GET /v1/history-shares/h1'],
  [(api) => api.dropHistoryShare('h1'), 'DELETE /v1/history-shares/h1'],

  [
    (api) => api.publishKeys({ identityDH: 'k' } as never),
    'PUT /v1/keys/device',
    { identityDH: 'k' },
  ],
  [(api) => api.deleteKeys(), 'DELETE /v1/keys/device'],
  [(api) => api.keyCount(), 'GET /v1/keys/count'],
  [(api) => api.userKeys('u2'), 'GET /v1/users/u2/keys'],

  [(api) => api.integrations('c1'), 'GET /v1/conversations/c1/integrations'],
  [
    (api) => api.createIntegration('c1', 'N'),
    'POST /v1/conversations/c1/integrations',
    { name: 'N' },
  ],
  [(api) => api.revokeIntegration('i1'), 'DELETE /v1/integrations/i1'],
  [(api) => api.outgoingHooks('c1'), 'GET /v1/conversations/c1/webhooks'],
  [
    (api) => api.createOutgoingHook('c1', 'N', 'https://x', 'b1'),
    'POST /v1/conversations/c1/webhooks',
    { name: 'N', url: 'https://x', relayBotId: 'b1' },
  ],
  [(api) => api.deleteOutgoingHook('w1'), 'DELETE /v1/webhooks/w1'],
  [(api) => api.bots(), 'GET /v1/bots'],
  [(api) => api.createBot('N'), 'POST /v1/bots', { name: 'N' }],
  [(api) => api.botToken('b1'), 'POST /v1/bots/b1/token'],
  [(api) => api.addBotToChat('b1', 'c1'), 'POST /v1/bots/b1/chats', { conversationId: 'c1' }],
  [(api) => api.deleteBot('b1'), 'DELETE /v1/bots/b1'],

  [(api) => api.matchContacts(['+62']), 'POST /v1/users/match', { phones: ['+62'] }],
  [(api) => api.lookup('@ani'), 'GET /v1/users/lookup?username=%40ani'],
  [(api) => api.lookup('a@b.c'), 'GET /v1/users/lookup?email=a%40b.c'],
  [(api) => api.lookup('+62 81'), 'GET /v1/users/lookup?phone=%2B62%2081'],
  [(api) => api.getPrivacy(), 'GET /v1/me/privacy'],
  [(api) => api.setPrivacy({ find: 'nobody' }), 'PUT /v1/me/privacy', { find: 'nobody' }],
  [(api) => api.blocked(), 'GET /v1/me/blocks'],
  [(api) => api.block('u2'), 'PUT /v1/me/blocks/u2'],
  [(api) => api.unblock('u2'), 'DELETE /v1/me/blocks/u2'],
  [(api) => api.exportData(), 'GET /v1/me/export'],
  [(api) => api.announcements(), 'GET /v1/announcements'],
];

/** Contains every field that any operation reads from its response. */
const everything = {
  id: 'x1',
  seq: 1,
  invites: [],
  devices: [],
  blocked: [],
  oneTimePrekeys: 0,
  integration: {},
  path: '/hooks/x',
  webhook: {},
  token: 't',
};

test('every operation sends the request that the server expects', async () => {
  // Runs the rows in sequence, because each one installs its own stub in the same global.
  for (const [call, request, body] of cases) {
    // A new client per row keeps `sent` down to the requests of that row, and nothing remembered
    // from an earlier answer can influence it. The same answer serves all rows, so an operation
    // that starts to read another required field needs that field in `everything`.
    const { api, sent } = scripted(everything);
    // An operation that rejects ends the test here, before its request is compared.
    await call(api);
    // Compares the whole list, so a second request or a missing one fails as well. The request
    // text is passed as the message because it tells which row failed.
    expect(sent, request).toEqual([body === undefined ? { request } : { request, body }]);
  }
});

// Sends everything through one client and compares the log once at the end, so the expected list
// has to follow the order of the calls. The leading `'me'` appears in none of the requests.
test('calls', async () => {
  const { calls, sent } = scripted({});
  // The options are merged into the body beside the callees and the mode, together with a
  // `requestId` that the client makes up itself.
  await calls.start('me', ['u2'], 'voice', { p2p: true });
  await calls.accept('me', 'k1');
  // The same call as before but with options: these alone decide whether the request has a body.
  await calls.accept('me', 'k1', { p2p: true });
  await calls.decline('me', 'k1');
  await calls.invite('me', 'k1', 'u3');
  // With both flags set, the first one wins: the query is `all=true` and no reason is sent. The
  // next call clears the first flag, and the second then yields `reason=connect_failed`.
  await calls.end('me', 'k1', true, true);
  await calls.end('me', 'k1', false, true);
  await calls.signal('me', 'k1', 'ice-done');
  await calls.signals('me', 'k1', 4);
  await calls.ping('me', 'k1', { connectMs: 5 });
  // Unlike the options of `start` and `accept`, `resume` travels in the query and leaves the
  // request without a body.
  await calls.token('me', 'k1', undefined, { resume: true });
  await calls.forget('me', 'k1');
  // The id differs from run to run, so only its form is checked: 24 lowercase hexadecimal digits.
  // `toEqual` applies such a matcher inside the nested body as well.
  const requestId = expect.stringMatching(/^[0-9a-f]{24}$/);
  expect(sent).toEqual([
    { request: 'POST /v1/calls', body: { calleeIds: ['u2'], mode: 'voice', p2p: true, requestId } },
    { request: 'POST /v1/calls/k1/accept' },
    { request: 'POST /v1/calls/k1/accept', body: { p2p: true } },
    { request: 'POST /v1/calls/k1/decline' },
    { request: 'POST /v1/calls/k1/invite', body: { userId: 'u3' } },
    { request: 'POST /v1/calls/k1/end?all=true' },
    { request: 'POST /v1/calls/k1/end?reason=connect_failed' },
    { request: 'POST /v1/calls/k1/signal', body: { kind: 'ice-done' } },
    { request: 'GET /v1/calls/k1/signals?after=4' },
    { request: 'POST /v1/calls/k1/ping', body: { connectMs: 5 } },
    { request: 'POST /v1/calls/k1/token?resume=1' },
    { request: 'DELETE /v1/calls/history/k1' },
  ]);
});

// Records headers instead of paths, which the table of requests leaves out. A changed row here
// means that an operation has begun or ceased to tell the server which device it comes from.
test('only some requests name the device, and each says what it carries', async () => {
  // Expected for `list` and `hideChat` too, although neither sends a body, so the header does not
  // depend on there being one.
  const JSON_TYPE = 'application/json';
  // Goes with the bytes of a history part and of an upload, whereas an avatar names the image type
  // that its caller passed.
  const RAW = 'application/octet-stream';
  const bytes = new Uint8Array(3);
  // A device of null means that the header must be absent. Leaving out the type says the same
  // about `Content-Type`.
  const requests: [
    call: (api: ChatApi) => Promise<unknown>,
    device: string | null,
    type?: string,
  ][] = [
    [(api) => api.list(), 'd1', JSON_TYPE],
    [(api) => api.hideChat('c1'), 'd1', JSON_TYPE],
    [(api) => api.historyPutPart('h1', 0, bytes), 'd1', RAW],
    [(api) => api.historyPart('h1', 0), 'd1'],
    [(api) => api.exportData(), 'd1'],
    [(api) => api.setChatAvatar('c1', bytes, 'image/png'), null, 'image/png'],
    [(api) => api.upload('c1', bytes, 'a'), null, RAW],
    [(api) => api.mediaRaw('x1'), null],
    [(api) => api.stream(() => {}), null],
  ];
  // `Headers.get` answers null for a missing header, so an omitted type is turned into null to
  // compare equal.
  for (const [call, device, type = null] of requests) {
    // Starts empty for each row. An operation that sends nothing would leave `Authorization` null
    // and fail, rather than pass on the headers of the row before it.
    let sent = new Headers();
    vi.stubGlobal('fetch', async (_url: string, init: RequestInit) => {
      sent = new Headers(init.headers);
      // `avatar` is there for `setChatAvatar`, which rejects an answer without it.
      return Response.json({ avatar: 'a', id: 'x1' });
    });
    const connection = { baseUrl: BASE, getAccessToken: async () => 'token' };
    // Every row has a device id at hand, so a missing `X-Device` is the choice of the operation
    // and not the result of having none.
    await call(createChatApi({ ...connection, deviceId: async () => 'd1' }));
    // The order of these names has to match the array expected below.
    const named = ['Authorization', 'X-Device', 'Content-Type'].map((name) => sent.get(name));
    // The rows have no names, so the source text of the arrow function serves as the message.
    expect(named, String(call)).toEqual(['Bearer token', device, type]);
  }
});

test('an id stays one segment of its path', async () => {
  const { api, sent } = scripted({});
  await api.mute('a/../b?c', true);
  // Unescaped, the slashes would split the id, `a/..` would be resolved away, and `?c` would begin
  // a query. The dots may stay, since between encoded slashes they are just part of a longer
  // segment.
  expect(sent[0]?.request).toBe('PUT /v1/conversations/a%2F..%2Fb%3Fc/mute');
  // Escaping cannot help with these. An empty id leaves an empty segment, `.` and `..` pass
  // through encoding unchanged and are then resolved as path steps, and half of a surrogate pair
  // cannot be encoded at all.
  for (const id of ['', '.', '..', '\ud83d']) {
    await expect(api.mute(id, true)).rejects.toMatchObject({ code: 'invalid_request' });
  }
  // Still just the request from above: the four bad ids were refused before anything was sent.
  expect(sent).toHaveLength(1);
});

// Shows which flawed answers are tolerated and which are errors. The difference matters to
// callers, who would otherwise take a broken answer for an empty result.
test('responses are converted to results', async () => {
  // Both operations read the same kind of answer but keep opposite parts: `messages` leaves out
  // the `op` record, and `spaceEntries` returns nothing else.
  const messages = [message({ kind: 'text' }), message({ kind: 'op' })];
  expect(await scripted({ messages }).api.messages('c')).toEqual([messages[0]]);
  expect(await scripted({ messages }).api.spaceEntries('c')).toEqual([messages[1]]);
  // The server gives a path, and the client makes a full address of it with its own base. The path
  // itself is not part of the result.
  expect(
    await scripted({ path: '/hooks/x', integration: {} }).api.createIntegration('c', 'N'),
  ).toEqual({ integration: {}, url: `${BASE}/hooks/x` });
  // Missing fields get defaults here: no changes, and a position of 0.
  expect(await scripted({}).api.changes('c')).toEqual({ changes: [], upto: 0 });
  // An empty 204 answer counts as nothing gone. `list` and `getPrivacy` reject the same answer
  // further down.
  expect(await scripted(undefined).api.gone()).toEqual([]);
  // A value of the wrong type is an error, while null in the same place, as in the next check,
  // means no hits.
  await expect(scripted({ hits: 'none' }).api.search('a')).rejects.toThrow(BodyParseError);
  expect(await scripted({ hits: null }).api.search('a')).toEqual([]);
  await expect(scripted(undefined).api.list()).rejects.toThrow(BodyParseError);
  await expect(scripted(undefined).api.getPrivacy()).rejects.toThrow(BodyParseError);
  // Not found is an ordinary result for this operation and becomes null. Another failure, such as
  // the 500 below, still rejects with its status.
  expect(await scripted({}, 404).api.conversation('c')).toBeNull();
  await expect(scripted({}, 500).api.conversation('c')).rejects.toMatchObject({ status: 500 });
  // The answer succeeds but lacks `avatar`, so there is nothing to return and the call rejects.
  await expect(
    scripted({}).api.setChatAvatar('c', new Uint8Array(1), 'image/png'),
  ).rejects.toMatchObject({ code: 'error' });
});

// A reader that gets fewer messages than it asked for may conclude that there are no older ones.
// Dropping a damaged message must therefore not shorten a page unnoticed.
test('messages that cannot be used never make a page look like the start of the history', async () => {
  // Without its id the message with seq 4 is unusable to the client, yet it still takes up a place
  // in the pages of the server.
  const { id: _, ...withoutId } = message({ seq: 4 });
  const history = [1, 2, 3].map((seq) => message({ id: `m${seq}`, seq }));
  // The stored seqs are 1, 2, 3, 4 and 5, in ascending order, which the `slice` in the stub relies
  // on.
  const stored: { seq: number }[] = [...history, withoutId, message({ id: 'm5', seq: 5 })];
  vi.stubGlobal('fetch', async (url: string) => {
    const asked = new URL(url).searchParams;
    // A `before` of 0 is falsy and turns into infinity, so the page begins at the newest message.
    const before = Number(asked.get('before')) || Number.POSITIVE_INFINITY;
    // Takes the newest messages below `before`, oldest first. With `before` 3 and a limit of 2
    // these are seqs 1 and 2.
    const messages = stored.filter(({ seq }) => seq < before).slice(-Number(asked.get('limit')));
    return Response.json({ messages });
  });
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 'token' });
  const seqs = async (before: number) =>
    (await api.messages('c1', before, 2)).map(({ seq }) => seq);
  // The first page arrives as 4 and 5. Seq 4 is dropped, and the client fills the gap with an
  // older message, giving 3 and 5. The second page has no damage and stays as it came.
  expect([await seqs(0), await seqs(3)]).toEqual([
    [3, 5],
    [1, 2],
  ]);
  // This page consists of seq 4 alone. With nothing usable in it, the call rejects, because an
  // empty page would read as the start of the history.
  await expect(api.messages('c1', 5, 1)).rejects.toThrow(BodyParseError);
});

// Callers may treat a conversation that is missing from the list as lost, so one unreadable record
// must not make it vanish.
test('a conversation that comes without its id does not look lost', async () => {
  const [kept, damaged, gone] = ['c1', 'c2', 'c3'].map((id) => chat({ id }));
  // In the second answer c2 has no id and c3 is absent. Since the nameless record could be either,
  // both are kept from the first answer. The third answer is fully readable, so the absence of c3
  // counts and it disappears.
  const answers = [
    [kept, damaged, gone],
    [kept, { ...damaged, id: null }],
    [kept, damaged],
  ];
  // Each request takes the next answer, so the client must send exactly one request per `list`.
  vi.stubGlobal('fetch', async () => Response.json({ conversations: answers.shift() }));
  // One client makes all three calls, because the earlier list that fills the gap is remembered
  // inside it.
  const api = createChatApi({ baseUrl: BASE, getAccessToken: async () => 'token' });
  const ids = async () => (await api.list()).map(({ id }) => id);
  // The awaits inside the array run from left to right, which keeps the calls in the order of the
  // answers.
  expect([await ids(), await ids(), await ids()]).toEqual([
    ['c1', 'c2', 'c3'],
    ['c1', 'c2', 'c3'],
    ['c1', 'c2'],
  ]);
});
