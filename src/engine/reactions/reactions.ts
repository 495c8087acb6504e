/**
 * The user's reactions. In server-kept chats a tap is shown at once, and of several quick taps only
 * the final state is sent. In device-kept chats the stored message is changed first, and the
 * reaction outbox delivers the change.
 */
import { ApiError } from '#/base/errors';
import type { ChatId, MessageId } from '#/base/ids';
import { sleep } from '#/base/retry';
import { createKeyedSerial } from '#/base/serial';
import { msLeft } from '#/base/wait';
import { changeLoaded } from '#/engine/history/historyPaging';
import type { AccountWork } from '#/engine/queues.types';
import { sendTarget } from '#/engine/sendTarget';
import { isDeviceKept } from '#/engine/sync/keptView';
import { inMessage, type ShownChange } from '#/engine/sync/unansweredChanges';
import type { Engine, Reactions } from '#/engine/types';
import { t } from '#/i18n/t';
import type { Conversation, KeptMessage, MessageRow } from '#/model/records';
import { RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import { createReactionDelivery, flushReactions, reactionFailedText } from './reactionDelivery';
import { oneReactionSender } from './reactionSender';
import { toggleReaction, withReaction } from './storedReactions';

/** One message and emoji of a chat kept on the server, while its request loop runs. */
interface Toggle {
  /**
   * What the latest tap asks for. Further taps flip it while the loop runs, and the loop compares
   * it with what the server last confirmed.
   */
  wanted: boolean;
  /** The latest tap, as the row shows it. */
  shown?: ShownChange;
}

interface Target {
  chatId: ChatId;
  id: MessageId;
  emoji: string;
  /** The user's reaction is shown now. */
  mine: boolean;
}

/**
 * Sets or removes "me" for one emoji on a shown row. Removing it first keeps a repeated "on" from
 * adding it twice. Turning off ["me", "u2"] leaves ["u2"]; turning off ["me"] drops the emoji, and
 * without other emoji the whole `reactions` property.
 */
function withMine(row: MessageRow, emoji: string, on: boolean): MessageRow {
  const users = (row.reactions?.[emoji] ?? []).filter((user) => user !== 'me');
  if (on) users.push('me');
  const { reactions: { [emoji]: _, ...others } = {}, ...rest } = row;
  const reactions = users.length > 0 ? { ...row.reactions, [emoji]: users } : others;
  return Object.keys(reactions).length > 0 ? { ...rest, reactions } : rest;
}

/** Both are keyed by the work's signal, so that they are dropped when the account changes. */
const toggles = new WeakMap<AbortSignal, Map<string, Toggle>>();
const turns = new WeakMap<AbortSignal, ReturnType<typeof createKeyedSerial>>();

const noticeNotSent = (engine: Engine) => engine.notice(t('shared.reaction.notSent'));

/**
 * Changes the row ahead of the server's answer. The returned handle is told through `answered`
 * once the change no longer waits for a request.
 */
const show = (engine: Engine, { chatId, id, emoji }: Target, on: boolean) =>
  engine.showChange(
    `${id}/${emoji}`,
    chatId,
    inMessage(id, (row) => withMine(row, emoji, on)),
  );

/** Sends requests until the server's state matches the latest tap, then calls `forget`. */
async function sendToggle(
  engine: Engine,
  target: Target,
  toggle: Toggle,
  work: AccountWork,
  forget: () => void,
) {
  const { chatId, id, emoji } = target;
  const sender = oneReactionSender(work.account);
  // Starts as the state before the first tap, so that tap alone makes it differ from `wanted` and
  // starts the loop.
  let confirmed = target.mine;
  let isLimited = false;
  const sendWanted = async () => {
    work.check();
    // Read when the job runs, not when it is queued, so taps made while waiting are merged. The
    // copy matters because `wanted` can flip during the request, and `confirmed` must hold what
    // was sent.
    const on = toggle.wanted;
    if (on !== confirmed) await work.api.react(chatId, id, emoji, on);
    confirmed = on;
    // The account may have changed during the request, and its result must not reach another
    // account's pages.
    work.check();
    const react = (old: KeptMessage) => withReaction(old, work.me, emoji, on);
    changeLoaded(engine.state.historyPages, chatId, id, react);
  };
  try {
    while (work.valid() && toggle.wanted !== confirmed) {
      const wait = msLeft(sender.wait);
      // If the server's wait is longer than RETRY_TIMER_MAX, `send` returns false without running
      // the job, and the loop comes back here to sleep again.
      if (wait > 0) await sleep(Math.min(wait, RETRY_TIMER_MAX), work.signal);
      await sender.send(work.signal, sendWanted).catch((error) => {
        // The first 429 is swallowed: `confirmed` is unchanged, so the loop waits and tries again.
        // `isLimited` is not reset, so a second 429 ends the loop, even for a later tap.
        if (isLimited || !(error instanceof ApiError && error.status === 429)) throw error;
        isLimited = true;
      });
    }
    toggle.shown?.answered();
  } catch (error) {
    if (!work.valid()) return;
    // Puts back the last confirmed state, which need not be the one before the first tap. It is
    // answered at once, as no request stands behind it.
    show(engine, target, confirmed).answered();
    engine.notice(reactionFailedText(error));
    engine.state.outdated.historyChanged(chatId);
  } finally {
    // After a normal end no await lies between the last loop test and this line, so a tap is
    // either seen by the loop or starts a new one.
    forget();
  }
}

async function reactOnServer(engine: Engine, target: Target, work: AccountWork) {
  if (!work.valid()) return;
  const running = toggles.get(work.signal) ?? new Map<string, Toggle>();
  toggles.set(work.signal, running);
  const key = JSON.stringify([target.chatId, target.id, target.emoji]);
  const known = running.get(key);
  // `mine` counts for the first tap alone. With mine false, three quick taps give true, false,
  // true, and the later two return below, leaving the sending to the running loop.
  const toggle = known ?? { wanted: target.mine };
  toggle.wanted = !toggle.wanted;
  toggle.shown = show(engine, target, toggle.wanted);
  if (known) return;
  running.set(key, toggle);
  await sendToggle(engine, target, toggle, work, () => running.delete(key));
  if (!work.valid()) return;
  engine.kickPass(target.chatId);
}

async function reactStored(
  engine: Engine,
  target: Target,
  seq: number,
  chat: Conversation,
  work: AccountWork,
) {
  const { store, box, me } = work;
  const { chatId, id, emoji } = target;
  if (!work.valid() || !store || !box) return;
  // Set once the outbox entry exists, so that a failed message write can take the entry back.
  let undo: (() => Promise<unknown>) | undefined;
  // Called by `toggleReaction` under the row lock, before the message is written. `on` comes from
  // the stored message, not from `target.mine`.
  const queue = async (on: boolean) => {
    const sealed = chat.e2ee ? ({ sealed: true } as const) : {};
    const entry = await box.set({ chatId, msgId: id, seq, emoji, on, ...sealed });
    undo = () => box.drop(entry);
  };
  try {
    const toggled = await toggleReaction(store, chatId, { id, seq, emoji }, me, queue, work.check);
    // A held message without a change is deleted or has reached its emoji limit, and the tap has
    // no effect. One that is not held goes to the server, unless the chat is encrypted.
    if (toggled.change) {
      engine.showStored(chatId, toggled.change.message);
      flushReactions(engine, chatId, work);
    } else if (!toggled.held) {
      if (chat.e2ee) noticeNotSent(engine);
      else void reactOnServer(engine, target, work);
    }
  } catch (error) {
    if (work.valid()) {
      await undo?.().catch(() => {
        // The first error is the one to report. A leftover entry is delivered like any other.
      });
    }
    throw error;
  }
}

export function createReactions(engine: Engine): Reactions {
  const delivery = createReactionDelivery(engine);

  const react: Reactions['react'] = (chatId, id, emoji, seq, mine = false) => {
    // Captured at the tap, so all later steps belong to the account that tapped.
    const work = engine.captureAccountWork();
    if (!work) return;
    const target: Target = { chatId, id, emoji, mine };
    const chat = sendTarget(engine, chatId);
    if (!chat) {
      engine.notice(t('shared.chat.stillSyncing'));
      return;
    }
    // Without a sequence number the stored message cannot be found, so a plain chat falls back to
    // the server and an encrypted one to a notice.
    if (seq && work.store && (chat.e2ee || isDeviceKept(chat))) {
      const inTurn = turns.get(work.signal) ?? createKeyedSerial();
      turns.set(work.signal, inTurn);
      // Taps in one chat take turns. The row lock covers just the toggle, while the turn also
      // covers taking back the outbox entry after a failure.
      inTurn(chatId, () => reactStored(engine, target, seq, chat, work)).catch(() => {
        if (work.valid()) noticeNotSent(engine);
      });
    } else if (chat.e2ee) noticeNotSent(engine);
    else void reactOnServer(engine, target, work);
  };

  return {
    react,
    flushReactionOutbox: delivery.flushAllReactions,
    retryNow: delivery.retryNow,
  };
}
