/** What people do in the scenarios beyond the random actions of the soak. */
import { elapsedMs } from '#test/simulation/clock';
import { type Action, dropStream, expectedFailure, schedule, write } from '../actions';

const OUTAGE_MS = 15_000;
const SCHEDULED_IN_MS = 61_000;

export const scheduleSoon: Action = (soak, device, chat) =>
  schedule(soak, device, chat, SCHEDULED_IN_MS);

export const goOffline: Action = (soak, device) => {
  soak.world.network.offlineUntil.set(device.id, elapsedMs() + OUTAGE_MS);
  dropStream(soak, device);
};

/** The system ends the app while the user looks at another one. */
export const leaveAndReturn: Action = (_, device) => {
  device.chats.pause();
  setTimeout(() => {
    device.kill();
    device.start();
  }, 1000);
};

/** The next text that reaches the server is refused, but may be sent again. */
export const refuseNextText: Action = ({ world }) => {
  const fault = { method: 'POST', path: '*/messages', status: 403 };
  void world.service.control('/fault', fault);
};

export const retryUnsent: Action = (_, device, chat) => {
  const unsent = device.row(chat.id)?.messages.find(({ status }) => status === 'failed');
  if (unsent) device.chats.retry(chat.id, unsent);
};

export const discardUnsent: Action = ({ sent }, device, chat) => {
  const unsent = device.row(chat.id)?.messages.find(({ status }) => status === 'failed');
  const known = unsent && sent.get(unsent.id);
  if (!unsent || !known) return;
  Object.assign(known, { mustArrive: false, isDiscarded: true });
  device.chats.removeLocal(chat.id, unsent.id).catch(expectedFailure);
};

/** Ani doesn't know of it yet when she writes. */
export const removeAniWhileSheWrites: Action = (soak, budi, chat) => {
  const [ani] = soak.devices;
  budi.chats.removeMember(chat.id, ani!.userId).catch(expectedFailure);
  setTimeout(() => {
    if (ani!.isRunning) write(soak, ani!, chat);
  }, 30);
};

/** What the server refused in between must keep its order, too. */
export const bringAniBack: Action = ({ world, devices: [ani] }, budi, chat) => {
  world.network.refusedMessages.clear();
  budi.chats.addMembers(chat.id, [ani!.userId]).catch(expectedFailure);
};

export const encrypt: Action = (_, device, chat) => {
  device.chats.enableE2EE(chat.id).catch(expectedFailure);
};

/** The app was installed anew: the same device has other keys and no history. */
export const reinstall: Action = ({ world, removed }, device, chat) => {
  const { messages } = world.service.state.chats.get(chat.id)!;
  removed.set(device.name, new Set(messages.map(({ id }) => id)));
  device.kill();
  device.store.wipe().then(device.start, expectedFailure);
};

/** The user accepts what the safety screen shows as changed. */
export const acceptKeys: Action = ({ devices }, device) => {
  const { chats, e2ee } = device;
  const other = devices.find(({ userId }) => userId !== device.userId)!;
  e2ee
    .safety(other.userId)
    .then((shown) => (shown.state === 'changed' ? chats.acceptKeys(shown.changed) : undefined))
    .catch(expectedFailure);
};

type Choice = 'setMuted' | 'setPinned' | 'setArchived';

export const choose =
  (choice: Choice, on = true): Action =>
  (_, device, { id }) =>
    void device.chats[choice](id, on).catch(expectedFailure);

export const block =
  (on: boolean): Action =>
  ({ devices }, device, { id }) => {
    const other = devices.find(({ userId }) => userId !== device.userId)!;
    device.chats.setBlocked(id, other.userId, on).catch(expectedFailure);
  };
