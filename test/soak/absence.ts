/**
 * Weeks in which only one phone is used, and that only now and then. It writes to another encrypted
 * chat each week, so that a device which opened the last one first would skip too many keys.
 */
import { type Soak, write } from './actions';

const WEEKS = 3;
const WEEK_MS = 7 * 86_400_000;
const TEXTS_A_WEEK = 600;
const WRITING_GAP_MS = 100;

export async function spendWeeks(soak: Soak) {
  const { world, devices, chats, sent } = soak;
  const phone = devices[0]!;
  for (const device of devices) device.kill();
  // A scheduled text that is weeks overdue is not sent by itself any more.
  for (const one of sent.values()) if (!one.isOrdered) one.mustArrive = false;
  for (let week = 0; week < WEEKS; week++) {
    await world.pass(WEEK_MS);
    phone.start();
    await world.pass(10_000);
    const encrypted = chats.filter(({ id }) => phone.row(id)?.e2ee);
    const chat = encrypted[week % encrypted.length]!;
    for (let count = 0; count < TEXTS_A_WEEK; count++) {
      // A planned fault may have killed it.
      phone.start();
      write(soak, phone, chat);
      await world.pass(WRITING_GAP_MS);
    }
    await world.pass(60_000);
    phone.kill();
  }
  for (const device of devices) device.start();
  await world.pass(60_000);
}
