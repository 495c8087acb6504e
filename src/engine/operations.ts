/** Assembles the engine's internal parts, and from them the operations that screens call. */
import { createChatActions } from './actions/chatActions';
import { createGroupActions } from './actions/groupActions';
import { createQuickActions } from './actions/quickActions';
import { createSpaceActions } from './actions/spaceActions';
import { createLocalClearing } from './device/localClearing';
import { createLoadOlder } from './history/loadOlder';
import type { ChatOperations } from './liveChats.types';
import { createReactions } from './reactions/reactions';
import { createScheduling } from './schedule/scheduling';
import { createEncryption } from './sealed/encryption';
import { createDeleteMessages } from './sending/deleteMessages';
import { createEditMessage } from './sending/editMessage';
import { createFileSending } from './sending/sendFiles';
import { createSendHolds } from './sending/sendHolds';
import { createTextSending } from './sending/sendText';
import { createTyping } from './sync/typing';
import type { Engine, EngineParts } from './types';

/**
 * Builds the long-lived parts once for an engine. The result has to be in `engine.parts` before
 * `createOperations` runs, because that function reads the parts as soon as it is called. Only
 * `createSendHolds` gets no engine.
 */
export const createParts = (engine: Engine): EngineParts => ({
  holds: createSendHolds(),
  texts: createTextSending(engine),
  files: createFileSending(engine),
  typing: createTyping(engine),
  reactions: createReactions(engine),
  scheduling: createScheduling(engine),
});

/** `pause` and `resume` are left to the caller, which owns the run. */
export function createOperations(engine: Engine): Omit<ChatOperations, 'pause' | 'resume'> {
  // Read once, here: putting another object into `engine.parts` later would not change the
  // operations taken from these five parts.
  const { texts, files, reactions, typing, scheduling } = engine.parts;
  return {
    ...createChatActions(engine),
    ...createGroupActions(engine),
    ...createSpaceActions(engine),
    ...createEncryption(engine),
    ...createLocalClearing(engine),
    ...createQuickActions(engine),
    edit: createEditMessage(engine),
    remove: createDeleteMessages(engine),
    loadOlder: createLoadOlder(engine),
    // Looks up `texts.send` at each call and passes on just these four arguments. The part
    // functions below are handed over as they are, so they are called without their part as `this`
    // and must not rely on it. Names written out here also win over equal names from the spreads
    // above.
    send: (chatId, text, replyTo, options) => texts.send(chatId, text, replyTo, options),
    sendFile: files.sendFile,
    cancelUpload: files.cancelUpload,
    react: reactions.react,
    typing: typing.typing,
    stopTyping: typing.stopTyping,
    scheduleApi: scheduling.scheduleApi,
    sendDueScheduled: scheduling.sendDueScheduled,
  };
}
