/** The state that the steps of one pass share. */

import type { ChatId } from '#/base/ids';
import type { ChatHistory } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { Conversation } from '#/model/records';
import type { SyncRun } from './runState';

export interface Pass {
  readonly engine: Engine;
  readonly run: SyncRun;
  /** The chats as the pass before knew them. */
  previous: Map<ChatId, Conversation>;
  known: Map<ChatId, Conversation>;
  /** The conversation list; the same object as before when nothing in it changed. */
  list: Conversation[];
  /** The open chat's history, when it was read. */
  history?: ChatHistory;
  /** The chat that was open when the pass last came to read it. */
  openId?: ChatId;
  /** That chat could not be read, perhaps because the user has left it. */
  reloadFailed: boolean;
  nextInMs?: number;
}
