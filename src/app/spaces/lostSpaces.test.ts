/*
 * Runs the real shell against a service created in the test and checks what stays on the device
 * after spaces end. A second user seeds four spaces with the signed-in user as editor. One is
 * kept, and the others end by leaving, by deletion and by removal of the member. Cache and outbox
 * must then hold the kept space alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FEATURES } from '#/app/features/list';
import { createShell, type Shell } from '#/app/shell/shell';
import { API_URL } from '#/base/serverList';
import { auth } from '#/net/clients';
import { createTask } from '#/spaces/core/ops/builders';
import { spaceCacheKey } from '#/spaces/core/sync/spaceStorage';
import { createService, type Service } from '#server/handler';
import { signIn } from '#server/testClient';
import { serveAt } from '#test/headlessClient';
import { seedSpace } from '#test/spaceSeed';
import { spaceActionsOf } from './spaceActions';
import { spaceOutbox } from './spaceState';

let service: Service;
let shell: Shell;
let stop: () => void;

// The service has to answer at the API address before the shell starts and sends its first
// requests.
beforeEach(() => {
  service = createService();
  serveAt(API_URL, service);
  shell = createShell(FEATURES);
  stop = shell.start();
});
afterEach(() => stop());

test('a space that is left, deleted or lost leaves nothing on the device', async () => {
  await vi.waitFor(() => expect(shell.session.state.get().phase).toBe('auth'));
  await auth.requestOtp('+628111111111');
  await auth.verify('+628111111111', '123456');
  shell.session.finishSignIn('Ani');
  await vi.waitFor(() => expect(shell.account.get()?.engine.snapshot().live).toBe(true));
  const account = shell.account.get()!;
  const outbox = spaceOutbox.of(account)!;

  const owner = await signIn(service, { name: 'Budi', phone: '+628122222222' });
  const members = { [account.userId!]: 'editor' } as const;
  // The task's title is the marker that `cached` looks for in the stored logs.
  const seed = () =>
    seedSpace(owner, { type: 'notes', members, ops: [createTask({ title: 'Secret' })] });
  const ids = [await seed(), await seed(), await seed(), await seed()] as const;
  const [kept, left, deleted, lost] = ids;
  async function cached() {
    const logs = await Promise.all(ids.map((id) => account.local!.getMeta(spaceCacheKey(id))));
    return ids.filter((_, index) => logs[index]?.includes('Secret'));
  }
  // Without this wait the last check could pass for spaces that had never been cached.
  await vi.waitFor(async () => expect(await cached()).toEqual(ids));
  for (const chatId of ids) {
    // Marked as rejected, so the follower doesn't count the entry as unsent and it stays in the
    // outbox until its space is dropped.
    await outbox.add({ chatId, id: `m-${chatId}`, text: '{}', createdAt: '', rejected: true });
  }

  // Leaving drops the space through the action itself. The two requests of the owner bypass this
  // device, so `dropLostSpaces` has to notice them.
  await spaceActionsOf(account, left).leave();
  await owner.get(`DELETE /v1/spaces/${deleted}`);
  await owner.get(`DELETE /v1/spaces/${lost}/members/${account.userId}`);
  // `dropSpace` doesn't wait for the deletion to finish, hence the polling.
  await vi.waitFor(async () => {
    expect(await cached()).toEqual([kept]);
    expect(await outbox.list()).toMatchObject([{ chatId: kept }]);
  });
});
