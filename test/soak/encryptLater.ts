import { type Soak, write } from './actions';

/**
 * The owner turns encryption on while everybody is sending. It takes several calls if the network
 * fails; once the chat is encrypted, this does nothing.
 */
export function turnOnEncryption(soak: Soak) {
  const { world, devices, chats } = soak;
  const chat = chats.find(({ isEncryptedLater }) => isEncryptedLater)!;
  const owner = devices[0]!;
  if (!owner.isRunning || world.service.state.chats.get(chat.id)?.e2ee) return;
  const running = devices.filter(({ isRunning }) => isRunning);
  for (const device of running) write(soak, device, chat);
  owner.chats.enableE2EE(chat.id).catch(() => {
    // The next step tries again.
  });
  for (const device of running) write(soak, device, chat);
}
