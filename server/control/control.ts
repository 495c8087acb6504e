/** The test switches: what each control path does. */
import { createAccount, findByUsername } from '../account/accounts';
import { activeCallOf } from '../calls/lifecycle';
import { switchRoom } from '../calls/room';
import { personView } from '../chats/views';
import { serverId } from '../core/ids';
import { type Body, flag, list, optionalText, record, text, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { resetState } from '../core/state';
import type { Account, State } from '../types';
import type { ScriptedPeople } from './scripted';
import { createSwitches, type Fault, type Switches } from './switches';

/**
 * Runs the switches with which a test steers the simulated service. runSwitch looks up the path in
 * the commands table and passes on the shared controls with the checked body; what the command
 * returns is the result. The commands change the state, the switches or the scripted people
 * directly, without the rules that apply to a user's request. Where a body names a person,
 * personOf finds the account or refuses.
 */
interface Controls {
  state: State;
  switches: Switches;
  people: ScriptedPeople;
}

type Switch = (controls: Controls, body: Body) => unknown;

/**
 * Seven days in milliseconds, or 604,800,000.
 */
const ANNOUNCEMENT_MS = 7 * 86_400_000;

const commands: Record<string, Switch> = {
  '/reset': reset,
  '/fault': ({ switches }, body) => {
    const times = body.times === undefined ? 1 : wholeNumber(body, 'times');
    // The checked path and times come after the spread, so they replace the raw values from the
    // body.
    switches.faults.push({ ...body, path: text(body, 'path'), times } as Fault);
  },
  '/stream': stream,
  '/maintenance': ({ switches }, body) => {
    // Undefined means that maintenance is off, so switching it on without a text must still store
    // a string.
    switches.maintenance = flag(body, 'on') ? (optionalText(body, 'text') ?? '') : undefined;
  },
  '/announce': ({ state }, body) => {
    const now = state.clock.now();
    state.announcements.push({
      id: serverId('n'),
      text: text(body, 'text'),
      important: body.important !== undefined && flag(body, 'important'),
      createdAt: new Date(now).toISOString(),
      expiresAt: new Date(now + ANNOUNCEMENT_MS).toISOString(),
    });
  },
  '/tokens': tokens,
  '/clock': async ({ state }, body) => {
    // Waits until the clock has finished advancing, so the time returned is the one after the
    // move.
    await state.clock.advance(wholeNumber(body, 'addMs'));
    return { now: new Date(state.clock.now()).toISOString() };
  },
  '/limits': ({ state }, body) => {
    // Every name and value is checked before the first is stored, so one bad entry leaves all
    // limits as they were.
    for (const name of Object.keys(body)) {
      if (!(name in state.limits)) refuse('invalid_request', { message: `no limit "${name}"` });
      wholeNumber(body, name);
    }
    Object.assign(state.limits, body);
    return state.limits;
  },
  '/gone': ({ state }, body) => {
    const { lost } = personOf(state, body, 'user');
    const chat = text(body, 'chat');
    // An existing record keeps its other fields, such as its time and copied notice, and gets the
    // new reason.
    const known = lost.get(chat) ?? { at: state.clock.now() };
    lost.set(chat, { ...known, reason: text(body, 'reason'), listed: true });
  },
  '/person': ({ state, people }, body) => {
    const person = personOf(state, body, 'id');
    // This makes the person scripted even without auto, and automatic repliers then ignore their
    // messages.
    person.script ??= { auto: false };
    if (body.auto !== undefined) person.script.auto = flag(body, 'auto');
    return body.do === undefined ? undefined : people.act(person, body);
  },
  '/room': ({ state }, body) => {
    const { id } = personOf(state, body, 'user');
    switchRoom(activeCallOf(state, id) ?? refuse('not_found'), id, body);
  },
  '/log': ({ switches }) => switches.log,
};

export async function runSwitch(controls: Controls, path: string, body: unknown = {}) {
  const command = commands[path];
  return command ? command(controls, record(body, 'the body')) : refuse('not_found');
}

/** By id, username, phone number or e-mail address. */
function personOf(state: State, body: Body, name: string): Account {
  // An id wins over a phone number or e-mail address, and those win over a username.
  const wanted = text(body, name);
  const byContact = [...state.accounts.values()].find(
    (one) => one.phone === wanted || one.email === wanted,
  );
  const found = state.accounts.get(wanted) ?? byContact ?? findByUsername(state, wanted);
  return found ?? refuse('not_found', { message: `nobody is "${wanted}"` });
}

/** `people`: records with any of `id name username bio phone email password privacy auto`. */
function reset({ state, switches }: Controls, body: Body) {
  resetState(state);
  // The switches are overwritten in place, because others may hold the same object and would miss
  // a new one.
  Object.assign(switches, createSwitches());
  const people = body.people === undefined ? [] : list(body, 'people', 10_000);
  const made = people.map((one) => {
    // The auto flag is not an account field, so it is taken out and turned into a script. Without
    // it the person counts as a real user.
    const { auto, ...known } = record(one, 'people') as Partial<Account> & { auto?: boolean };
    return createAccount(state, { ...known, script: auto ? { auto } : undefined });
  });
  return { people: made.map(personView) };
}

function stream({ state, switches }: Controls, body: Body) {
  const userId = body.user === undefined ? undefined : personOf(state, body, 'user').id;
  // Copied into an array first, so that the loops below don't depend on the set staying the same
  // while streams close. Without a user, all streams are chosen.
  const open = [...state.streams].filter((one) => !userId || one.userId === userId);
  switch (body.do) {
    case 'drop':
      for (const one of open) one.drop();
      break;
    case 'bye':
      for (const one of open) one.bye();
      break;
    case 'mute':
      for (const one of open) one.muted = true;
      break;
    case 'refuse': {
      // With no details given, the next stream is set to be refused once with status 503. Without
      // a user the entry names nobody.
      const { status = 503, times = 1, retryAfter } = body as Partial<Fault>;
      switches.streamRefusals.push({ userId, status, times, retryAfter });
      break;
    }
    default:
      refuse('invalid_request', { message: 'do: drop, bye, mute or refuse' });
  }
  return { streams: open.length };
}

function tokens({ state }: Controls, body: Body) {
  const person = personOf(state, body, 'user');
  const sessions = [...state.sessions.values()].filter((one) => one.userId === person.id);
  // Access tokens know their session but are not looked up by person, so the person's session ids
  // link the two.
  const ids = new Set(sessions.map((one) => one.id));
  switch (body.expire) {
    case 'access':
      for (const token of state.accessTokens.values()) {
        // Zero lies in the past on any realistic clock, so the token counts as expired while its
        // record stays.
        if (ids.has(token.sessionId)) token.expiresAt = 0;
      }
      break;
    case 'refresh':
      for (const session of sessions) {
        session.refreshToken = '';
        // The previous token is dropped as well, or the session would still hold one from before
        // the switch.
        session.previousRefreshToken = undefined;
      }
      break;
    case 'reauth':
      person.wantsFreshSignIn = true;
      break;
    default:
      refuse('invalid_request', { message: 'expire: access, refresh or reauth' });
  }
}
