/**
 * Asks the server which chats the user has lost access to, and removes them from this device. Each
 * loss is applied once, even if the server reports it again.
 */
import { ApiError, isAbortError } from '#/base/errors';
import { forgetChat } from '#/engine/device/forgetChat';
import type { AccountWork } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { LocalStore } from '#/store/types';
import type { SyncRun } from './runState';

const APPLIED = 'goneApplied';
const running = new WeakSet<SyncRun>();

async function readApplied(store: LocalStore | undefined): Promise<Record<string, string>> {
  const applied: unknown = JSON.parse((await store?.getMeta(APPLIED)) ?? '{}');
  return typeof applied === 'object' && applied ? { ...applied } : {};
}

async function check(engine: Engine, work: AccountWork) {
  const gone = await engine.input.api.gone();
  work.check();
  if (gone.length === 0) return;
  const applied = await readApplied(work.store);
  for (const { id, at, reason } of gone) {
    work.check();
    if (applied[id] === at || engine.state.knownChats.has(id)) continue;
    await forgetChat(engine, work, id, reason === 'removed');
    engine.input.onGone?.(id, reason);
    applied[id] = at;
    await work.store?.setMeta(APPLIED, JSON.stringify(applied));
  }
}

/** Does nothing if no chat is missing. Never rejects: after a failure the next pass tries again. */
export async function applyGone(engine: Engine, run: SyncRun): Promise<void> {
  if (running.has(run)) return;
  const work = engine.captureAccountWork();
  if (!work) return;
  const { outdated } = engine.state;
  if (!outdated.take('missing')) return;
  running.add(run);
  try {
    await check(engine, work);
  } catch (error) {
    const hasNoList = error instanceof ApiError && error.status === 404;
    if (!hasNoList && !isAbortError(error)) outdated.chatsMissing();
  } finally {
    running.delete(run);
  }
}
