/** Deletes an account's database, its keys and the media cache. It needs no running account. */
import { chatApi } from '#/net/clients';
import type { LocalStore } from '#/store/types';

/** Tries both steps, and rejects when either has failed. */
export async function eraseStored(local: LocalStore): Promise<void> {
  const steps = [local.wipe(), chatApi.clearMediaCache()];
  await Promise.allSettled(steps);
  await Promise.all(steps);
}
