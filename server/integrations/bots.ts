/** Bots: accounts that nobody can look up, and whose token works as a lasting access token. */
import { checkFreshSignIn, createAccount } from '../account/accounts';
import { endSession, signIn } from '../account/sessions';
import { checkMayAddMembers } from '../chats/members';
import { addMember, removeMember } from '../chats/membership';
import { text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import { named, notice } from '../messages/posting';
import type { State } from '../types';
import { managedGroup, nameIn, ownBot } from './access';
import type { Bot } from './types';

/**
 * The owner id on each bot record is the sole link between a person and their bots, so listing,
 * renewing, adding and removing all go through it, either by botsOf or by ownBot.
 */
export const botRoutes = [
  route('GET /v1/bots', (call) => ({ bots: botsOf(call).map(({ id, name }) => ({ id, name })) })),
  route('POST /v1/bots', create),
  route('POST /v1/bots/:bot/token', (call) => {
    const bot = ownBot(call, call.ids.bot);
    checkFreshSignIn(call.me);
    return { token: renewToken(call.state, bot) };
  }),
  route('POST /v1/bots/:bot/chats', addToGroup),
  route('DELETE /v1/bots/:bot', remove),
];

const botsOf = ({ state, me }: Call) =>
  [...state.integrations.bots.values()].filter(({ ownerId }) => ownerId === me.id);

/**
 * Session values are copied into an array first, so the loop doesn't depend on what endSession
 * does to the map.
 */
function signOut(state: State, bot: Bot) {
  for (const session of [...state.sessions.values()]) {
    if (session.userId === bot.id) endSession(state, session);
  }
}

/** The previous token stops working. */
function renewToken(state: State, bot: Bot): string {
  // This must come before signIn, because signOut goes by user id and would end the new session
  // too.
  signOut(state, bot);
  const { accessToken } = signIn(state, state.accounts.get(bot.id)!, bot.name);
  // No time ever reaches infinity, so a check against the clock can't expire this token. It works
  // until the next renewal or the bot's removal ends its session.
  state.accessTokens.get(accessToken)!.expiresAt = Number.POSITIVE_INFINITY;
  return accessToken;
}

function create(call: Call) {
  const { state, me } = call;
  // The limit of 40 code points applies before the suffix is added, so the stored name can have up
  // to 46.
  const name = `${nameIn(call)} · bot`;
  checkFreshSignIn(me);
  // Counted per owner and before createAccount, so a refused call leaves no account behind. With a
  // limit of 1, the second bot is refused.
  if (botsOf(call).length >= state.limits.bots) refuse('too_many_bots');
  const bot: Bot = { id: createAccount(state, { name }).id, ownerId: me.id, name };
  state.integrations.bots.set(bot.id, bot);
  return { id: bot.id, name, token: renewToken(state, bot) };
}

function addToGroup(call: Call) {
  const { state, me, ids, body } = call;
  const account = state.accounts.get(ownBot(call, ids.bot).id)!;
  const chat = managedGroup(call, text(body, 'conversationId'));
  // A repeated request ends here, without a second notice in the group.
  if (chat.members.has(account.id)) return undefined;
  checkMayAddMembers(state, chat, [account]);
  addMember(state, chat, account, 'member');
  notice(state, chat, me.id, `added:${named(state, [account.id])}`);
  return undefined;
}

/** Its messages stay, and the outgoing webhooks that it relayed go with it. */
function remove(call: Call) {
  const { state, ids } = call;
  const { bots, outgoing } = state.integrations;
  const bot = ownBot(call, ids.bot);
  const account = state.accounts.get(bot.id)!;
  for (const chat of [...state.chats.values()]) {
    if (chat.members.has(bot.id)) removeMember(state, chat, account, account);
  }
  // A Map allows deleting entries while it is being iterated, so no copy is needed.
  for (const hook of outgoing.values()) if (hook.relayBotId === bot.id) outgoing.delete(hook.id);
  signOut(state, bot);
  bots.delete(bot.id);
  return undefined;
}
