/** Work on a space that has no screen open. */
import { abortError } from '#/base/errors';
import type { SpaceType } from '#/model/records';
import type { SpaceOp } from '#/spaces/core/ops/opFormat';
import type { StateOf } from '#/spaces/core/types';
import { createSpaceController } from './spaceController';
import type { PendingOp, SpaceController, SpaceOptions, SpaceView } from './types';

/** Runs one step of a job, and fails when the account or the caller has cancelled the job. */
async function step<R>(
  { signal }: Pick<SpaceController, 'signal'>,
  work: () => Promise<R>,
): Promise<R> {
  const check = () => {
    if (signal.aborted) throw abortError('Space job cancelled');
  };
  check();
  const result = await work();
  check();
  return result;
}

/** "failed" means that the operation waits in the outbox; "sending" that the server accepted it. */
export async function sendOpToSpace(options: SpaceOptions, op: SpaceOp): Promise<PendingOp> {
  const space = createSpaceController(options);
  try {
    await step(space, space.restore);
    const sent = await step(space, () => space.send(op));
    // Behind a hold of the server the status is "sending" too, but nothing was sent.
    const isWaiting = space
      .getSnapshot()
      .pending.some(({ id, status }) => id === sent.id && status === 'sending');
    return isWaiting ? { ...sent, status: 'failed' } : sent;
  } finally {
    space.dispose();
  }
}

/**
 * Reads the space and sends what waits. `ready` is false when nothing could be loaded, and
 * `offline` is true when the view may be behind the server.
 */
export async function loadSpaceHeadless<T extends SpaceType>(
  options: SpaceOptions<T>,
): Promise<SpaceView<StateOf<T>>> {
  const space = createSpaceController(options);
  try {
    for (const work of [space.restore, space.refresh, space.flush]) await step(space, work);
    return space.getSnapshot();
  } finally {
    space.dispose();
  }
}
