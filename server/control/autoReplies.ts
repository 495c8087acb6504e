/** Lets simulated users read and answer the messages of real users by themselves. */
import { serverId } from '../core/ids';
import type { Account, Chat, State } from '../types';
import type { Ask } from './scriptedRequests';

/**
 * Waits for conversation events and makes people with the auto flag answer. Such an event leads to
 * attend, which schedules a read on the state's clock, and the read schedules the reply. Both
 * steps go through ask like requests from a client, so they can be refused. The attending set
 * allows one such round at a time for a person and chat.
 */
const readAfterMs = 700;
const typeForMs = 1000;

const answers = [
  'Halo! Senang dengar kabar darimu 😊',
  'Good point, let me think about it.',
  'Siap, nanti aku kabari ya.',
  'Haha, that made my day!',
  'Oke 👍',
  'Tell me more?',
];

export function startAutoReplies(state: State, ask: Ask): void {
  const attending = new Set<string>();
  let answered = 0;

  /** Marks the chat as read, types for a second, then replies. */
  function attend(person: Account, chat: Chat): void {
    const key = `${person.id} ${chat.id}`;
    const isWaiting = () => {
      const last = chat.messages.at(-1);
      const author = state.accounts.get(last?.authorId ?? '');
      // Somebody who is no longer a member has no read mark, so the message is compared with
      // itself and doesn't count as new.
      const isNew = last && last.seq > (chat.members.get(person.id)?.lastReadSeq ?? last.seq);
      // Ignoring scripted authors keeps two automatic people from answering each other forever.
      return isNew && author && !author.script && last.kind !== 'system' && !chat.e2ee;
    };
    if (attending.has(key) || !isWaiting()) return;
    attending.add(key);
    const path = `/v1/conversations/${chat.id}`;
    // A refusal, for example after a block, only means that this message gets no reply.
    const quietly = (work: () => Promise<unknown>) => () =>
      work().catch(() => attending.delete(key));

    const answer = quietly(async () => {
      await ask(person, `POST ${path}/typing`, { on: false });
      // The counter is shared by all chats, so the seventh reply anywhere uses the first answer
      // again.
      const body = answers[answered++ % answers.length];
      await ask(person, `POST ${path}/messages`, { id: serverId('m'), body });
      // Events are ignored while the key is held, so it must go before attend looks at the chat
      // again.
      attending.delete(key);
      attend(person, chat);
    });
    const read = quietly(async () => {
      await ask(person, `POST ${path}/read`, { seq: chat.messages.length });
      await ask(person, `POST ${path}/typing`, { on: true });
      state.clock.at(state.clock.now() + typeForMs, answer);
    });
    state.clock.at(state.clock.now() + readAfterMs, read);
  }

  state.onEvent = (userIds, event) => {
    if (event.name !== 'conv') return;
    const chat = state.chats.get(event.data.c);
    for (const id of userIds) {
      const person = state.accounts.get(id);
      if (chat && person?.script?.auto) attend(person, chat);
    }
  };
}
