/** Ends all faults, lets the devices catch up and then checks what they show. */
import type { MessageRow } from '#/model/records';
import type { Device } from '#test/simulation/device';
import { RELIABLE } from '#test/simulation/network';
import type { World } from '#test/simulation/world';
import { expectedFailure, type Soak } from './actions';
import { findProblems } from './problems';

/** Opens the chat and loads its whole history. Returns its messages, oldest first. */
async function readAll(world: World, device: Device, chatId: string): Promise<MessageRow[]> {
  device.open(chatId);
  await world.pass(4000);
  while (await world.during(device.chats.loadOlder(chatId, 100))) await world.pass(1000);
  await world.pass(1000);
  return (device.row(chatId)?.messages ?? []).filter(({ kind }) => kind !== 'system');
}

/** A file whose upload broke off too often waits for the user's retry. */
function retryFiles({ devices, chats }: Soak) {
  for (const device of devices) {
    for (const { id } of chats) {
      for (const row of device.row(id)?.messages ?? []) {
        if (row.fileName && row.status === 'failed') device.chats.retry(id, row);
      }
    }
  }
}

/** What the device could not store is lost, and the users follow the advice to discard its message. */
function discardLost({ devices, chats, sent }: Soak) {
  for (const device of devices) {
    for (const { id } of chats) {
      for (const row of device.row(id)?.messages ?? []) {
        const isLost = row.fileName && row.status === 'failed' && !sent.get(row.id)?.mustArrive;
        if (isLost) device.chats.removeLocal(id, row.id).catch(expectedFailure);
      }
    }
  }
}

export interface Recovery {
  /** How long an outage may still last. */
  outageMs: number;
  /** How often the users return to the app, after a minute each time. */
  returns: number;
}

async function recover(soak: Soak, { outageMs, returns }: Recovery) {
  const { world, devices } = soak;
  world.network.conditions = RELIABLE;
  for (const device of devices) device.afterWrites(Number.POSITIVE_INFINITY, () => {});
  await world.pass(outageMs);
  for (const device of devices) device.start();
  // Unsent texts are resent each time the user returns to the app.
  for (let count = 0; count < returns; count++) {
    await world.pass(60_000);
    for (const device of devices) device.chats.resume();
    retryFiles(soak);
  }
  await world.pass(60_000);
  discardLost(soak);
  await world.pass(5000);
}

export async function problemsAfterRecovery(soak: Soak, recovery: Recovery): Promise<string[]> {
  await recover(soak, recovery);
  return findProblems(soak, (device, id) => readAll(soak.world, device, id));
}
