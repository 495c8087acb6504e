/*
 * Runs the sharing of group history from both ends: which messages are gathered, how they are
 * sealed and taken, and how the kept blocks behave. The gathering tests use a fake list of server
 * messages, while the sharing tests sign two people in to a real service in memory, each with
 * their own store and keys. There, `share` leaves a share on the server, `offer` fetches it for
 * the recipient, and `kept` reads what was stored. Stores and keys last for the whole test, so
 * later steps often build on rows or sessions from earlier ones.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { GroupHistoryAccess } from '#/backup/types';
import { toB64, utf8 } from '#/crypto/bytes';
import { CONTROL_MARKER } from '#/crypto/controls';
import { apiDirectory } from '#/crypto/directory';
import { E2EE } from '#/crypto/E2EE';
import { encodeFilePayload, FILE_MARKER } from '#/crypto/filePayload';
import { sealFile } from '#/crypto/sealedFile';
import {
  dropSharedHistory,
  keepGroupHistory,
  readGroupHistory,
} from '#/engine/history/sharedHistory';
import { storedText } from '#/i18n/t';
import { PREVIEW_MARKER } from '#/model/bodies/linkPreview';
import type { KeptMessage } from '#/model/records';
import { openLocalStore } from '#/store/openLocalStore';
import { createService } from '#server/handler';
import { headlessClient, serveAt } from '#test/headlessClient';
import { memoryMeta } from '#test/memoryMeta';
import { memoryStore } from '#test/memoryStore';
import { chat, message, NOW } from '#test/sampleRecords';
import { gatherForShare, wordsOf } from './gatherForShare';
import { shareGroupHistory } from './shareGroupHistory';
import { takeGroupHistory } from './takeGroupHistory';
import { createGroupHistory } from './useGroupHistory';

const row = (seq: number, more: Partial<KeptMessage> = {}) =>
  message({ id: `m${seq}`, seq, body: `text ${seq}`, ...more });
/**
 * The line expected for `row(seq)` once it was shared, so the two helpers have to change together.
 */
const line = (seq: number) => ({
  seq,
  senderId: 'u1',
  name: 'Ani',
  createdAt: row(seq).createdAt,
  text: `text ${seq}`,
});
const upTo = (count: number) => Array.from({ length: count }, (_, at) => at + 1);
const nameOf = () => 'Ani';

describe('what is shared', () => {
  // The key is there to be missed: the exact comparison below fails if it shows up in the words of
  // a message.
  const file = { id: 'f', key: 'secret', name: 'a.pdf', mime: 'x/y', size: 1, caption: 'look' };
  it.each([
    [{ body: `hi${PREVIEW_MARKER}{}` }, { text: 'hi' }],
    [
      { body: '', media: file },
      { text: '', file: 'a.pdf' },
    ],
    [{ body: encodeFilePayload(file) }, { text: 'look', file: 'a.pdf' }],
    [{ body: `${FILE_MARKER}{` }, undefined],
    [{ body: `${CONTROL_MARKER}{}` }, undefined],
    [{ body: '\u0001qm-poll:{}' }, { text: storedText('shared.historyGroup.otherContent') }],
  ])('reduces a message to its words (%#)', (more, words) => {
    expect(wordsOf(row(1, more))).toEqual(words);
  });

  // The fake server returns the newest `limit` messages below `before`, and a `before` of 0 means
  // no upper bound, which is how `gatherForShare` asks for its first page. The join time is NOW,
  // and `more` overrides fields of the chat.
  const gather = (stored: KeptMessage[], onServer: KeptMessage[], more: object, count = 25) => {
    const messages = vi.fn(async (_: string, before = 0, limit = 0) =>
      onServer.filter(({ seq }) => !before || seq < before).slice(-limit),
    );
    const options = { before: NOW.toISOString(), count, serverNow: NOW.getTime(), nameOf };
    const lines = gatherForShare(
      { messages },
      memoryStore(stored),
      { ...chat(), ...more },
      options,
    );
    return lines.then((found) => ({ seqs: found.map(({ seq }) => seq), messages }));
  };

  it('leaves out what was cleared, deleted, unreadable, later than the join or planted', async () => {
    const stored = [
      ...[1, 2, 3].map((seq) => row(seq)),
      row(5, { kind: 'system' }),
      row(6, { enc: true }),
      row(7, { enc: true, secure: true }),
      row(9, { createdAt: NOW.toISOString() }),
    ];
    const onServer = [row(3, { deleted: true }), row(4), row(7, { enc: true }), row(8)];
    const { seqs } = await gather(stored, onServer, { clearedSeq: 1, e2eeSince: 5 });
    // Seq 1 was cleared, 3 is deleted on the server, 5 is a system message, 6 is encrypted without
    // being secure, and 9 has exactly the join time. 8 is plain although the chat is encrypted
    // since 5, while 4 is plain from before that. 7 stays because the stored copy is readable and
    // the server's encrypted one is passed over.
    expect(seqs).toEqual([2, 4, 7]);
  });

  it('stops paging once the newest messages are certain', async () => {
    const onServer = upTo(500).map((seq) => row(seq, seq > 420 ? { kind: 'system' } : {}));
    const { seqs, messages } = await gather([], onServer, {});
    // The first page holds 401 to 500, of which only 401 to 420 count: 20 lines, fewer than the 25
    // wanted. The second page goes down to 301 and brings the total to 120, so there is no third
    // request.
    expect(seqs).toEqual(upTo(420).slice(-25));
    expect(messages).toHaveBeenCalledTimes(2);
  });
});

/**
 * Both counters run across all tests of the file, so no two groups share an address and no
 * reinstall opens an earlier store again.
 */
let lastAddress = 0;
let reinstalls = 0;

/** Ani's group, which Budi joined later. */
async function startGroup() {
  const address = `http://group${++lastAddress}.test`;
  const service = createService();
  onTestFinished(service.close);
  serveAt(address, service);
  async function signIn(phone: string) {
    const client = headlessClient(address);
    await client.signIn(phone);
    // A Map keeps insertion order, so the last account is the one that has just signed in. This
    // holds only while the sign-ins run one after another.
    const { id: meId, devices } = [...service.state.accounts.values()].at(-1)!;
    const api = client.chat;
    await api.keyCount();
    const device = { userId: meId, deviceId: [...devices.keys()][0]! };
    async function register(storeName: string) {
      const store = openLocalStore(storeName);
      const e2ee = new E2EE({ ...device, kv: store.kv, directory: apiDirectory(api, meId) });
      await e2ee.ensureRegistered();
      return { e2ee, store };
    }
    const person = { api, meId, device, ...(await register(meId)) };
    /** The same device with new keys, as after its data was lost. */
    const reinstall = async () =>
      void Object.assign(person, await register(`${meId}-${++reinstalls}`));
    return Object.assign(person, { reinstall });
  }
  const ani = await signIn('+628111111111');
  const budi = await signIn('+628122222222');
  const group = await ani.api.create('group', [], 'Team');
  await ani.api.setHistoryShare(group.id, true);
  await ani.api.addMembers(group.id, [budi.meId]);
  // Loaded once and then reused, so a test can change the recipient's keys afterwards and share
  // with an outdated list of devices.
  const to = (await ani.api.historyCandidates(group.id))[0]!;
  const here = { chat: group, serverNow: Date.now() };
  return {
    ani,
    budi,
    group,
    to,
    service,
    // The rows stay in Ani's store, so a later `share([])` sends the earlier rows again, unless
    // Ani was reinstalled in between.
    async share(rows: KeptMessage[]) {
      await ani.store.put(group.id, rows);
      return shareGroupHistory({ ...ani, ...here, to, count: 100, nameOf });
    },
    offer: async () => ({ ...budi, ...here, share: (await budi.api.historyShares())[0]! }),
    kept: async () => (await readGroupHistory(budi.store, group, 0)).flatMap(({ msgs }) => msgs),
  };
}

async function acceptKeys(e2ee: E2EE, userId: string) {
  const check = await e2ee.safety(userId);
  // Fails when no change was noticed, so a test can't pass by accepting keys that were never in
  // question.
  if (check.state !== 'changed') throw new Error(`the keys are ${check.state}`);
  await e2ee.acceptKeys(check.changed);
}

describe('sharing and taking', () => {
  it('can be taken again after the store failed, although a sealed copy opens only once', async () => {
    const { budi, group, share, offer, kept } = await startGroup();
    expect(await budi.api.historyCandidates(group.id)).toEqual([]);
    expect(await share([row(1), row(2)])).toBe(2);
    const taking = await offer();
    // The failure comes after the envelope was opened. The second take succeeds only because
    // `takeGroupHistory` remembers the opened text by share id.
    vi.spyOn(budi.store, 'setMeta').mockRejectedValueOnce(new Error('disk full'));
    await expect(takeGroupHistory(taking)).rejects.toThrow('disk full');
    expect(await takeGroupHistory(taking)).toBe(2);
    expect(await kept()).toEqual([line(1), line(2)]);
    // A successful take drops the share from the server, so fetching it again gives a 404,
    // reported as `gone`.
    await expect(takeGroupHistory(taking)).rejects.toMatchObject({ code: 'gone' });
  });

  it('cuts an oversized share to its newest lines, which replace an earlier block', async () => {
    const { share, offer, kept } = await startGroup();
    await share([row(1)]);
    await takeGroupHistory(await offer());
    // Each é takes two bytes in UTF-8, so 100 lines of 6000 come to about 1.2 million bytes, above
    // the limit of 1,048,576. Dropping the oldest quarter leaves 75 lines with about 900,000
    // bytes, which fit.
    expect(await share(upTo(100).map((seq) => row(seq, { body: 'é'.repeat(6000) })))).toBe(75);
    await takeGroupHistory(await offer());
    expect((await kept()).map(({ seq }) => seq)).toEqual(upTo(100).slice(25));
  });

  it("names the server's refusals", async () => {
    const { ani, group, service, share } = await startGroup();
    await expect(share([])).rejects.toMatchObject({ code: 'nothing' });
    service.state.limits.historySharesPerDay = 0;
    await expect(share([row(1)])).rejects.toMatchObject({ code: 'limit' });
    await ani.api.protectConversation(group.id, true);
    // The row from the previous call is still in the store, so this gets as far as the server's
    // refusal. With an empty store it would end with `nothing`.
    await expect(share([])).rejects.toMatchObject({ code: 'refused' });
  });

  it('sends nothing to a member without keys', async () => {
    const { budi, to, share } = await startGroup();
    // The keys were withdrawn after the list of candidates was loaded.
    await budi.api.keySession(budi.meId).deleteKeys!();
    // `to` still lists the device, so the error comes from sealing, and `asShareError` turns it
    // into `no_keys`.
    await expect(share([row(1)])).rejects.toMatchObject({ code: 'no_keys' });
    // Now the check at the top of `shareGroupHistory` answers, before anything is gathered.
    to.devices = [];
    await expect(share([])).rejects.toMatchObject({ code: 'no_keys' });
    expect(await budi.api.historyShares()).toEqual([]);
  });

  it("sends nothing to a member's changed key until it is accepted", async () => {
    const { ani, budi, share, offer } = await startGroup();
    await share([row(1)]);
    await takeGroupHistory(await offer());
    // A key is compared with the trusted one when a session starts, and accepting ends the old one.
    await budi.reinstall();
    await acceptKeys(ani.e2ee, budi.meId);
    // The second reinstall brings a key that Ani hasn't accepted, and as accepting the first one
    // ended the old session, the next share has to compare it.
    await budi.reinstall();
    await expect(share([row(1)])).rejects.toMatchObject({ code: 'key_changed' });
    expect(await budi.api.historyShares()).toEqual([]);
    await acceptKeys(ani.e2ee, budi.meId);
    await share([]);
    expect(await takeGroupHistory(await offer())).toBe(1);
  });

  it("takes nothing from a sharer's changed key until it is accepted", async () => {
    const { ani, budi, share, offer, kept } = await startGroup();
    await share([row(1)]);
    await takeGroupHistory(await offer());
    await ani.reinstall();
    await share([row(2)]);
    await expect(takeGroupHistory(await offer())).rejects.toMatchObject({ code: 'key_changed' });
    expect(await kept()).toEqual([line(1)]);
    await acceptKeys(budi.e2ee, ani.meId);
    // The refused take left the share on the server, so the same one can be taken once the key is
    // accepted. Its block then replaces the earlier one from Ani.
    await takeGroupHistory(await offer());
    expect(await kept()).toEqual([line(2)]);
  });

  it('refuses an envelope for anything else, and checks every line', async () => {
    const { ani, budi, group, to, offer, kept } = await startGroup();
    // Seals and uploads as `shareGroupHistory` does, but lets `change` override fields of the
    // envelope and sends `lines` unchecked.
    async function forge(change: object, lines: unknown) {
      const { data, key } = sealFile(utf8(JSON.stringify(lines)));
      const envelope = { v: 1, key, chat: group.id, from: ani.meId, to: to.userId, ...change };
      const keys = await ani.e2ee.seal(JSON.stringify(envelope), [budi.meId], [budi.device]);
      await ani.api.shareHistory(group.id, { to: budi.meId, count: 1, payload: toB64(data), keys });
      return takeGroupHistory(await offer());
    }
    // The first four fail the comparison in `openLines`. The numeric key passes it and fails when
    // the file is opened, which is reported as `unreadable` as well.
    for (const change of [{ v: 2 }, { chat: 'c9' }, { from: 'u9' }, { to: 'u9' }, { key: 7 }]) {
      await expect(forge(change, [line(1)])).rejects.toMatchObject({ code: 'unreadable' });
    }
    expect(await kept()).toEqual([]);
    const invalid = [null, { ...line(1), createdAt: '2025-13-01T00:00:00Z' }, line(0)];
    await forge({}, [...upTo(150).map(line), ...invalid]);
    expect(await kept()).toEqual(upTo(150).slice(-97).map(line));
  });
});

describe('kept history', () => {
  it('stays deleted when a prune was under way', async () => {
    const store = memoryMeta();
    await keepGroupHistory(store, 'c1', { from: 'u1', at: '', msgs: [line(1), line(2)] });
    // Deliberately not awaited, so that the drop below overlaps with it. The read may still return
    // its pruned lines, but must not write them back.
    const prune = readGroupHistory(store, chat({ clearedSeq: 1 }), 0);
    await dropSharedHistory(store, 'c1');
    expect((await prune)[0]!.msgs).toEqual([line(2)]);
    expect(await store.getMeta('shared:c1')).toBeNull();
  });

  it("looks for this group's offers at once, then at most every ten seconds", async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const historyShares = vi.fn(async () => [{ conversationId: 'c1' }, { conversationId: 'c2' }]);
    const context = () => ({ chats: [chat()], serverNow: null });
    const access = { api: { historyShares }, store: memoryMeta(), context };
    const { state, refreshSoon } = createGroupHistory(
      access as unknown as GroupHistoryAccess,
      'c1',
    );
    for (let second = 0; second < 9; second++) {
      refreshSoon();
      await vi.advanceTimersByTimeAsync(1000);
    }
    expect(state.get().waiting).toEqual([{ conversationId: 'c1' }]);
    expect(historyShares).toHaveBeenCalledTimes(1);
    // The calls above leave one refresh pending for the end of the ten seconds. Nothing arms the
    // ticker after that, so 30 more seconds add exactly one request.
    await vi.advanceTimersByTimeAsync(30_000);
    expect(historyShares).toHaveBeenCalledTimes(2);
  });
});
