/** Where every journey begins: a local server, phones that run the app, and other people. */

import { onTestFinished } from 'vitest';
import { createAccount } from '#server/account/accounts';
import { withKeys } from '#server/account/keys';
import { createService, type ServiceOptions } from '#server/handler';
import { ask, type Json, messageId, signIn } from '#server/testClient';
import { withLag } from '#test/lag';
import { watchFaults } from './harness/faults';
import { createPhone, type Phone } from './harness/phone';

export interface User {
  id: string;
  name: string;
  phoneNumber: string;
  /** A request in this user's name: `request('PUT /v1/…', body)`. A refusal fails the test. */
  request(address: string, body?: unknown): Promise<Json>;
}

export type SignedInPhone = Phone & User;
export type World = ReturnType<typeof createWorld>;

export interface PhoneOptions {
  /** Runs before the app starts, to prepare the stand-ins. */
  prepare?(phone: Phone): void;
}

/** Call it inside a test. Everything ends with the test, which fails if the app reported a fault. */
export function createWorld(options?: ServiceOptions) {
  const service = createService(options);
  const faults = watchFaults();
  onTestFinished(() => {
    faults.stop();
    service.close();
    faults.throwIfAny();
  });
  let numbersUsed = 0;
  const nextPhoneNumber = () => `+62812${String(++numbersUsed).padStart(7, '0')}`;

  /** A phone that shows the sign-in screen. */
  async function startPhone({ prepare }: PhoneOptions = {}) {
    const credentials: Record<string, string> = {};
    const fetch = (request: Request) => {
      for (const name of ['Authorization', 'X-Device']) {
        const value = request.headers.get(name);
        if (value) credentials[name] = value;
      }
      return service.handle(request);
    };
    const phone = await createPhone('app', withLag(fetch), faults);
    prepare?.(phone);
    phone.start();
    // Borrows the app's session, because a second one would count as another device.
    const request: User['request'] = async (address, body) => {
      const reply = await ask(service, address, body, credentials);
      if (reply.status < 300) return reply.body;
      throw new Error(`${address}: ${reply.status} ${JSON.stringify(reply.body)}`);
    };
    return { ...phone, request };
  }

  /** A phone with a new account, showing the chat list. */
  async function signUp(name: string, phoneOptions?: PhoneOptions): Promise<SignedInPhone> {
    return signUpOn(await startPhone(phoneOptions), name);
  }

  /** The same, on a phone that shows the sign-in screen. */
  async function signUpOn(
    phone: Omit<SignedInPhone, 'id' | 'name' | 'phoneNumber'>,
    name: string,
  ): Promise<SignedInPhone> {
    const phoneNumber = nextPhoneNumber();
    await phone.type('Phone number', phoneNumber);
    await phone.press('Send code');
    await phone.type('Verification code', service.state.code);
    await phone.type('Full name', name);
    await phone.press(/^(Continue|Start|Save|Get started)/);
    await phone.see('Contacts');
    const account = [...service.state.accounts.values()].find((one) => one.phone === phoneNumber)!;
    // The keys are published in the background, and no chat can be encrypted without them.
    await phone.waitFor(() => withKeys(account).length > 0, 'published keys');
    return { ...phone, id: account.id, name, phoneNumber };
  }

  /** Somebody without a phone, who acts through requests. They have no encryption keys. */
  async function addUser(name: string): Promise<User> {
    const phoneNumber = nextPhoneNumber();
    const { id, get } = await signIn(service, { name, phone: phoneNumber });
    return { id, name, phoneNumber, request: get };
  }

  /** Somebody played by the server, who reads and answers every message. */
  function addScriptedPerson(name: string): Omit<User, 'request'> {
    const phoneNumber = nextPhoneNumber();
    const script = { auto: true };
    const { id } = createAccount(service.state, { name, phone: phoneNumber, script });
    return { id, name, phoneNumber };
  }

  /** Creates the chat if needed. */
  const directChat = (from: User, to: Pick<User, 'id'>) =>
    from.request('POST /v1/conversations', { kind: 'direct', memberIds: [to.id] });

  /** Sends a plain message in the direct chat of the two. */
  async function say(from: User, to: Pick<User, 'id'>, text: string) {
    const chatId: string = (await directChat(from, to)).id;
    const message = { id: messageId(), body: text };
    await from.request(`POST /v1/conversations/${chatId}/messages`, message);
    return { chatId, messageId: message.id };
  }

  /** Starts a call in the direct chat of the two, without a media room. Returns the call's id. */
  async function ring(from: User, to: Pick<User, 'id'>, mode: 'voice' | 'video'): Promise<string> {
    const { id: conversationId } = await directChat(from, to);
    const call = { calleeIds: [to.id], mode, p2p: true, conversationId };
    return (await from.request('POST /v1/calls', call)).id;
  }

  /** Ends the user's sign-in on the server, and makes their app notice it. */
  async function endSignIn({ id: user }: Pick<User, 'id'>) {
    await service.control('/tokens', { user, expire: 'refresh' });
    await service.control('/tokens', { user, expire: 'access' });
    await service.control('/stream', { user, do: 'bye' });
  }

  /** Like `say`, but returns when the phone has the only copy. */
  async function sayOnDevice(from: User, to: SignedInPhone, text: string) {
    const { accounts, messages } = service.state;
    accounts.get(to.id)!.privacy.storage = 'device';
    const said = await say(from, to, text);
    await to.waitFor(() => !messages.get(said.messageId)!.keptFor.has(to.id));
    return said;
  }

  /** The phone may be showing anything, as notifications can be tapped at any time. */
  function tapMessageNotification(phone: SignedInPhone, chatId: string) {
    const content = { data: { type: 'message', conversationId: chatId } };
    phone.host().emit('ExpoNotificationsEmitter', 'onDidReceiveNotificationResponse', {
      notification: { request: { identifier: 'push', content } },
    });
  }

  /** The server acts on such requests at once, but answers only when the result is called. */
  function holdAnswer(address: string): () => void {
    let release = () => {};
    const released = new Promise<void>((resolve) => {
      release = resolve;
    });
    const { handle } = service;
    service.handle = async (request) => {
      const response = await handle(request);
      if (`${request.method} ${new URL(request.url).pathname}` === address) await released;
      return response;
    };
    return release;
  }

  return {
    service,
    holdAnswer,
    control: service.control,
    startPhone,
    signUp,
    signUpOn,
    addUser,
    addScriptedPerson,
    say,
    ring,
    endSignIn,
    sayOnDevice,
    tapMessageNotification,
  };
}
