/*
 * Runs whole transfers between three signed-in devices of one account and an in-process service,
 * then the polling on its own with scripted answers. `startTransfer` builds the devices, the
 * receive sheet and the helpers that inject faults, and each transfer test drives the sheet and
 * the sender against that world. Time is faked, so waits of minutes pass quickly, but work on real
 * promises needs `timed` or `until` to move the clock while it runs. Awaiting such work directly
 * would hang as soon as it waits for a timer.
 */
import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { newBackupCode } from '#/backup/file/backupCode';
import type { BackupAccess } from '#/backup/types';
import { ApiError, NetworkError } from '#/base/errors';
import { msLeft, NO_WAIT } from '#/base/wait';
import { removeOnDevice } from '#/engine/device/goneHere';
import type { HistorySession, HistoryTransfer } from '#/net/types';
import type { LocalStore } from '#/store/types';
import { createService } from '#server/handler';
import { headlessClient, serveAt } from '#test/headlessClient';
import { memoryMeta } from '#test/memoryMeta';
import { memoryStore } from '#test/memoryStore';
import { chat, message } from '#test/sampleRecords';
import { sentInThisRun } from './historyCalls';
import { historyNotices } from './historyNotices';
import { createHistoryRequest, type RequestState } from './historyRequest';
import { pollHistoryStatus } from './pollHistoryStatus';
import { flushHistoryReceipt } from './receipt';
import { type SendOptions, sendHistory } from './sendHistory';
import { watchHistoryOffers } from './watchHistoryOffers';

// `setImmediate` stays real, because `until` needs it to let pending work proceed between its
// steps of fake time.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/**
 * Each turn advances the clock by 100 ms, so the limit is reached after about 1,000 seconds of
 * fake time. That leaves room for the 180 seconds of `HISTORY_PATIENCE`.
 */
async function until(isReached: () => unknown) {
  for (let turns = 0; !isReached(); turns++) {
    if (turns > 10_000) throw new Error('not reached');
    await setImmediate();
    await vi.advanceTimersByTimeAsync(100);
  }
}

/** Lets time pass until the work has ended. */
async function timed<Result>(work: Promise<Result>) {
  // `allSettled` handles a rejection while the clock is still being moved. Returning `work` itself
  // then passes the result or the error on to the test.
  let hasEnded = false;
  void Promise.allSettled([work]).then(() => {
    hasEnded = true;
  });
  await until(() => hasEnded);
  return work;
}

/**
 * Ids run from m0 to m449 and `seq` from 1 to 450, which matches the `lastSeq` of the chat in
 * `startTransfer`.
 */
const ROWS = Array.from({ length: 450 }, (_, at) => message({ id: `m${at}`, seq: at + 1 }));
const ADDRESS = 'http://transfer.test';

/** Three devices of one account. The new one shows its code. */
async function startTransfer() {
  const service = createService();
  onTestFinished(service.close);
  serveAt(ADDRESS, service);
  const devices = [0, 1, 2].map(() => headlessClient(ADDRESS));
  for (const device of devices) await timed(device.signIn('+628111111111'));
  // All three devices sign in with the same number, so the service has one account and its first
  // key is the user.
  const [userId = ''] = service.state.accounts.keys();
  const [old, fresh, third] = devices.map(({ chat }) => chat.historySession(userId));
  const store = memoryStore();
  const reload = vi.fn();
  const context = () => ({ chats: [chat({ lastSeq: 450 })], serverNow: Date.now() });
  const access: BackupAccess = {
    userId,
    store: store as unknown as LocalStore,
    ready: true,
    context,
    reload,
  };
  // The fresh device owns the sheet, so its session asks for the history and downloads it.
  const request = createHistoryRequest(fresh!, access);
  onTestFinished(request.close);
  const transfers = () => [...service.state.history.transfers.values()];

  // Waits for a step of the sheet and returns the state narrowed to it, so that tests can read
  // fields such as `code` or `retry`.
  async function reach<Step extends RequestState['step']>(step: Step) {
    await until(() => request.state.get().step === step);
    return request.state.get() as Extract<RequestState, { step: Step }>;
  }
  // A fault hits one matching call unless `how` brings its own `times`, which wins because it is
  // spread last.
  const fault = (method: string, path: string, how: object) =>
    service.control('/fault', { method, path: `/v1/history-transfers${path}`, times: 1, ...how });
  // Answers the newest request, which matters in tests that ask twice. Parts of 15,000 bytes make
  // the 450 rows span several uploads, so that faults can strike in the middle of a transfer.
  const send = (code: string, more: Partial<SendOptions> = {}, from = old!) => {
    const content = { id: transfers().at(-1)!.id, userId, chatIds: ['c1'], partSize: 15_000 };
    return timed(sendHistory(from, memoryStore(ROWS), { ...content, code, ...more }));
  };
  async function ask() {
    await timed(request.ask());
    return (await reach('waiting')).code;
  }
  const states = () => transfers().map(({ state }) => state);
  /** A device whose app is open looks for requests. */
  function startWatch(calls: HistorySession) {
    // The watch gets a store of its own and ignores offers and notices, since these tests look
    // only at what it does to transfers on the server.
    const watch = watchHistoryOffers({
      calls,
      store: memoryMeta(),
      isVisible: () => true,
      isLocked: () => false,
      onOffer: () => {},
      onNotice: () => {},
    });
    onTestFinished(watch.stop);
  }
  const calls = { old: old!, fresh: fresh!, third: third! };
  return {
    ...calls,
    access,
    service,
    store,
    reload,
    request,
    transfers,
    states,
    reach,
    fault,
    send,
    ask,
    startWatch,
  };
}

describe('a transfer', () => {
  it('arrives whole although an answer is lost at every repeatable step', async () => {
    const world = await startTransfer();
    await world.fault('POST', '', { lose: true });
    // The server has stored the request although its answer is lost. The sheet goes back to the
    // form but keeps the request id, so the second ask finds the same request. The single entry in
    // `states` at the end proves it.
    await timed(world.request.ask());
    expect((await world.reach('form')).error).toBeTruthy();
    const code = await world.ask();
    await world.fault('PUT', '/*/parts/1', { lose: true });
    await world.fault('POST', '/*/ready', { lose: true });
    // Three failures in a row stay within what `persist` bridges, so the sheet never has to offer
    // a retry.
    await world.fault('GET', '/*/parts/2', { status: 503, times: 3 });
    // The code is sent in lower case to show that its letter case doesn't matter.
    expect(await world.send(code.toLowerCase())).toMatchObject({ messages: 450 });
    const sizes = world.transfers()[0]!.parts.map(({ length }) => length);
    // The last part is left out, because it holds only the remainder.
    expect(sizes.slice(0, -1)).toEqual([15_000, 15_000, 15_000]);

    expect((await world.reach('done')).result).toMatchObject({ restored: 450, complete: true });
    expect(world.store.rowsOf('c1')).toEqual(ROWS);
    expect(world.reload).toHaveBeenCalledWith(['c1']);
    expect(world.states()).toEqual(['done']);
    const noticesOf = async (calls: HistorySession) =>
      historyNotices(memoryMeta(), await timed(calls.historyTransfers()));
    // Only the third device gets a notice, as the transfer is `mine` for the device that asked or
    // `sending` for the one that sent.
    expect(await noticesOf(world.third)).toHaveLength(1);
    expect([...(await noticesOf(world.old)), ...(await noticesOf(world.fresh))]).toEqual([]);
  });

  it('is left alone by a device that comes too late to take it', async () => {
    const world = await startTransfer();
    const code = await world.ask();
    await world.send(code);
    const historyEnd = vi.fn(world.third.historyEnd);
    // The take is refused with a 404, which `sendHistory` reads as another sender's transfer.
    // Calling `historyEnd` here would end a transfer that isn't this device's.
    await expect(world.send(code, {}, { ...world.third, historyEnd })).rejects.toThrow('gone');
    expect(historyEnd).not.toHaveBeenCalled();
  });

  // In the third row the error depends on whether the last 503 or the deadline comes first, hence
  // the pattern. In the fourth the server asks for 181 seconds, one more than the 180 that a call
  // may take with its retries.
  it.each([
    ['there is nothing to send', { chatIds: ['none'] }, undefined, 'history: nothing'],
    ['a part is too large', {}, { code: 'too_large' }, 'history: limit'],
    ['a part fails for three minutes', {}, { status: 503, times: 999 }, /unavailable|timed out/],
    ['the wait is too long', {}, { status: 429, retryAfter: 181 }, 'unavailable'],
  ])('is ended by the sender when %s', async (_, options, fault, error) => {
    const world = await startTransfer();
    const code = await world.ask();
    if (fault) await world.fault('PUT', '/*/parts/0', fault);
    await expect(world.send(code, options)).rejects.toThrow(error);
    expect(world.states()).toEqual(['cancelled']);
    // The receiving side learns of the end through its status poll and returns to the form with an
    // error.
    expect((await world.reach('form')).error).toBeTruthy();
  });

  it('is ended when the sender stops during an upload, and when the new device closes', async () => {
    const world = await startTransfer();
    const code = await world.ask();
    await world.fault('PUT', '/*/parts/0', { delayMs: 100_000 });
    const stop = new AbortController();
    // This timer runs on the fake clock, so it fires while `send` is moving time, long before the
    // delayed upload would finish.
    setTimeout(() => stop.abort(), 10_000);
    await expect(world.send(code, { signal: stop.signal })).rejects.toThrow('backup: cancelled');
    await world.reach('form');
    await world.ask();
    world.request.close();
    // Closing sends its request without waiting for it, so the test has to wait until the server
    // shows both transfers as cancelled.
    await until(() => world.states().join() === 'cancelled,cancelled');
  });

  it('is ended when the app that was sending it is opened again', async () => {
    const world = await startTransfer();
    await world.ask();
    // Taking the request directly keeps its id out of `sentInThisRun`, just as if the app had been
    // stopped during the upload.
    await timed(world.old.historyTake(world.transfers()[0]!.id));
    world.startWatch(world.third);
    await vi.advanceTimersByTimeAsync(60_000);
    // A device that isn't the sender must leave the upload alone, even after a minute of looking.
    expect(world.states()).toEqual(['uploading']);
    world.startWatch(world.old);
    expect((await world.reach('form')).error).toBeTruthy();
    await world.send(await world.ask());
    await world.reach('done');
    expect(world.states()).toEqual(['cancelled', 'done']);
  });

  it('is ended later when the sender has lost the connection for good', async () => {
    const world = await startTransfer();
    const code = await world.ask();
    await world.fault('PUT', '/*/parts/0', { status: 503, times: 999 });
    // The first attempt to end the request fails as well, so it stays in "uploading". The fault is
    // then used up, and the watch of the old device can end it.
    await world.fault('DELETE', '/*', { status: 503 });
    await expect(world.send(code)).rejects.toThrow();
    expect(world.states()).toEqual(['uploading']);
    world.startWatch(world.old);
    await world.reach('form');
  });

  it('can still be fetched when the app that has sent it is opened again', async () => {
    const world = await startTransfer();
    const code = await world.ask();
    // The slow second part keeps the download going while the sender's watch starts.
    await world.fault('GET', '/*/parts/1', { delayMs: 60_000 });
    await world.send(code);
    // Emptying the set imitates a restart of the sending app. A transfer whose upload is complete
    // must survive that, unlike one that was cut off during the upload.
    sentInThisRun.clear();
    world.startWatch(world.old);
    await world.reach('done');
  });

  it('goes on while its sender looks for other requests', async () => {
    const world = await startTransfer();
    world.startWatch(world.old);
    const code = await world.ask();
    // The upload stalls for 90 seconds while the sender's own watch keeps polling. The id in
    // `sentInThisRun` tells that watch that the upload is still alive.
    await world.fault('PUT', '/*/parts/1', { delayMs: 90_000 });
    await world.send(code);
    await world.reach('done');
  });

  it('ends the old request when the user asks again after a wrong code', async () => {
    const world = await startTransfer();
    const first = await world.ask();
    // A fresh code stands for a mistyped one: the stream can't be decrypted, so nothing is stored
    // and the sheet returns to the form.
    await world.send(newBackupCode());
    await world.reach('form');
    expect(world.store.rowsOf('c1')).toEqual([]);
    expect(await world.ask()).not.toBe(first);
    // The failed request was still open on the server. The second ask ends it before it creates a
    // new one.
    expect(world.states()).toEqual(['cancelled', 'asked']);
  });

  it('continues after an interruption, and confirms its receipt after a restart', async () => {
    const world = await startTransfer();
    // Both were removed before, so the transfer brings them back, but only once.
    for (const { id } of [ROWS[0]!, ROWS.at(-1)!]) {
      await removeOnDevice(world.access.store, 'c1', id);
    }
    const code = await world.ask();
    // A wait of 200 seconds exceeds the 180 of `persist`, so the download stops at the fourth part
    // after the first three have arrived.
    await world.fault('GET', '/*/parts/3', { status: 429, retryAfter: 200 });
    // Confirming the receipt fails once, which leaves it in the store for the restart below.
    await world.fault('DELETE', '/*', { status: 503 });
    await world.send(code);
    const { retry } = await world.reach('interrupted');
    expect(world.reload).toHaveBeenCalledWith(['c1']);
    const removed = world.store.rowsOf('c1').at(-1)!;
    // This message is removed after the transfer has begun. `mayReturn` was captured at the first
    // attempt and is reused by the retry, so the message must not come back, while the two removed
    // earlier do.
    await removeOnDevice(world.access.store, 'c1', removed.id);
    retry();
    expect((await world.reach('done')).result.complete).toBe(true);
    expect(world.store.rowsOf('c1')).toEqual(ROWS.filter(({ id }) => id !== removed.id));
    world.request.close();

    // Receipts in memory are keyed by store, so a new store holding only the saved value behaves
    // like a restarted app. The id must then come from `getMeta`.
    const restarted = memoryMeta({ historyReceipt: await world.store.getMeta('historyReceipt') });
    await timed(flushHistoryReceipt(world.fresh, restarted));
    expect(world.states()).toEqual(['done']);
    expect(await restarted.getMeta('historyReceipt')).toBeNull();
  });

  it('signs the asking device out when another device refuses', async () => {
    const world = await startTransfer();
    await world.ask();
    await timed(world.old.historyEnd(world.transfers()[0]!.id, { signOut: true }));
    expect(world.states()).toEqual(['cancelled']);
    // Three devices signed in, so two sessions are left once the asking one has been signed out.
    expect(world.service.state.sessions.size).toBe(2);
  });
});

/**
 * With `mine` and `sending` both false, the listing looks like a transfer between other devices,
 * which is what offers and notices are about.
 */
const transfer = (id: string, state: HistoryTransfer['state']): HistoryTransfer => ({
  id,
  state,
  mine: false,
  sending: false,
  parts: 0,
  device: '',
});

describe('polling', () => {
  it("gives up on the request's status at the fifth failure in a row, and keeps the server's wait", async () => {
    const limited = new ApiError(429, 'rate_limited', '', 60);
    const failures = (count: number) => Array.from({ length: count }, () => new NetworkError());
    // Four failures and a success come first, so the count starts again at zero. Four more and the
    // 429 then make five in a row, and only that last error reaches `onError`.
    const answers = [...failures(4), undefined, ...failures(4), limited];
    const historyTransfers = async () => {
      const error = answers.shift();
      if (error) throw error;
      return [];
    };
    const state = { wait: NO_WAIT };
    // The server's wait of 60 seconds must already be in the shared state when `onError` runs, so
    // that a retry started from there honours it.
    const onError = vi.fn(() => expect(msLeft(state.wait)).toBe(60_000));
    const { signal } = new AbortController();
    const poll = { id: 't', state, signal, onError, onTransfer: async () => true };
    await timed(pollHistoryStatus({ ...poll, api: { historyTransfers } }));
    expect(onError).toHaveBeenCalledExactlyOnceWith(limited);
  });

  // Tests change the flags in `app` while the watch is running, and the callbacks read them afresh
  // on each call. `passes` counts how often the list was fetched.
  function watch(answer: () => HistoryTransfer[]) {
    const app = { isVisible: true, isLocked: false };
    const [onOffer, onNotice] = [vi.fn(), vi.fn()];
    const historyTransfers = vi.fn(async () => answer());
    const { wake, stop } = watchHistoryOffers({
      calls: { signal: new AbortController().signal, historyTransfers, historyEnd: vi.fn() },
      store: memoryMeta(),
      isVisible: () => app.isVisible,
      isLocked: () => app.isLocked,
      onOffer,
      onNotice,
    });
    onTestFinished(stop);
    return { app, wake, onOffer, onNotice, passes: () => historyTransfers.mock.calls.length };
  }

  it('offers requests while locked, but holds notices back, and rests in the background', async () => {
    const poll = watch(() => [transfer('a', 'asked'), transfer('b', 'done')]);
    poll.app.isLocked = true;
    await vi.advanceTimersByTimeAsync(0);
    expect(poll.onOffer).toHaveBeenCalledOnce();
    expect(poll.onNotice).not.toHaveBeenCalled();
    Object.assign(poll.app, { isLocked: false, isVisible: false });
    await vi.advanceTimersByTimeAsync(100_000);
    // Nothing is fetched during 100 seconds in the background, so the count stays at the first
    // pass.
    expect(poll.passes()).toBe(1);
    poll.app.isVisible = true;
    poll.wake();
    await vi.advanceTimersByTimeAsync(41_000);
    expect(poll.passes()).toBe(4);
    // The three passes since the wake all list the same finished transfer, but its notice shows
    // once, because `historyNotices` remembers the id.
    expect(poll.onNotice).toHaveBeenCalledExactlyOnceWith(transfer('b', 'done'));
  });

  it.each([
    ['slows down after five failures', new NetworkError(), 5],
    ['ends at a permanent refusal', new ApiError(403, 'forbidden', ''), 1],
  ])('%s', async (_, error, passes) => {
    const poll = watch(() => {
      throw error;
    });
    await vi.advanceTimersByTimeAsync(100_000);
    // Waking must not reset the slower pace or revive a watch that was refused for good. The
    // expected counts cover the whole 370 seconds.
    poll.wake();
    await vi.advanceTimersByTimeAsync(270_000);
    expect(poll.passes()).toBe(passes);
  });

  it('remembers the last 30 notices across restarts', async () => {
    const ids = Array.from({ length: 30 }, (_, at) => `t${at}`);
    const store = memoryMeta({ historySeen: ids });
    const listed = [transfer('t5', 'done'), transfer('new', 'done')];
    expect(await historyNotices(store, listed)).toEqual([listed[1]]);
    // Adding the new id makes 31, so the oldest, t0, drops out. t5 was seen before and keeps its
    // place instead of moving to the end.
    expect(store.json('historySeen')).toEqual([...ids.slice(1), 'new']);
  });
});
