/**
 * The chat API client. Its operations act for whoever is signed in when they are called; the
 * sessions that it creates offer the same operations bound to one account.
 */

import type { UserId } from '#/base/ids';
import { createListeners } from '#/base/listeners';
import { type Connection, createAccountRequests } from '#/net/http/accountRequests';
import { listIn } from '#/net/http/answers';
import { path } from '#/net/http/path';
import { createMediaReads } from '#/net/media/mediaReads';
import { createUploads } from '#/net/media/uploads';
import { runStream } from '#/net/stream/eventStream';
import type { ChatApi, GroupDashboardEntry } from '#/net/types';
import { http } from '#/platform/http';
import type { Uploader } from '#/platform/http.types';
import { conversationRequests, emptyListMemory } from './conversationRequests';
import { historyRequests } from './historyRequests';
import { integrationRequests } from './integrationRequests';
import { messageRequests } from './messageRequests';
import { ledgerWebhookRequests, moduleRequests } from './moduleRequests';
import { inviteRequests, keyRequests, peopleRequests } from './peopleRequests';
import { spaceRequests } from './spaceRequests';

export interface ChatConnection extends Connection {
  /** Sends files of this device without reading them into memory. */
  upload?: Uploader | null;
}

/**
 * Copies the named operations into a new object, so a session exposes just those. The cast is
 * needed because `Object.fromEntries` loses the link between names and types.
 */
function pick<T extends object, K extends keyof T>(all: T, ...names: K[]): Pick<T, K> {
  return Object.fromEntries(names.map((name) => [name, all[name]])) as Pick<T, K>;
}

export function createChatApi(connection: ChatConnection): ChatApi {
  // `answers` is created here if the connection has none, because the requests and `onAnswer`
  // below must share one set of listeners.
  const { baseUrl, fetch = http.fetch, onUnauthorized, answers = createListeners() } = connection;
  const requests = createAccountRequests({ ...connection, answers });
  const { scope } = requests;
  const media = createMediaReads(baseUrl, requests, fetch);
  const uploads = createUploads(baseUrl, scope, connection.upload);
  // Handed to the operations through a function and not as a value. `reset` puts a new object
  // here, and operations made earlier, including those of cached sessions, then read the new one.
  let listMemory = emptyListMemory();

  /** All operations for one account, or without a signal for the one signed in at each call. */
  function operations(account?: AbortSignal) {
    const caller = requests.bind(account);
    return {
      ...conversationRequests(caller, () => listMemory),
      ...messageRequests(caller, () => media.noteDeletion(caller)),
      ...media.calls(caller),
      upload: uploads(caller),
      ...inviteRequests(caller),
      ...spaceRequests(caller),
      ...historyRequests(caller),
      ...keyRequests(caller),
      ...integrationRequests(caller, baseUrl),
      ...peopleRequests(caller),
    };
  }

  /** The engine creates sessions all the time, so the operations are made once for each account. */
  const operationsOf = new WeakMap<AbortSignal, ReturnType<typeof operations>>();

  // Finds the operations for one account by its signal. As long as `accountOf` returns the same
  // signal, sessions share one set; another signal gets a set of its own. The weak map lets go of
  // an entry once its signal is no longer in use.
  const bound = (userId?: UserId) => {
    const signal = requests.accountOf(userId);
    const calls = operationsOf.get(signal) ?? operations(signal);
    operationsOf.set(signal, calls);
    return { signal, calls };
  };

  // The unbound operations come first, so a member listed after them would win over one of the
  // same name.
  return {
    ...operations(),
    serverNow: requests.serverNow,
    onAnswer: answers.subscribe,
    // Runs as an operation of whoever is signed in when the stream starts, and the caller's signal
    // can end it.
    stream: async (onEvent, signal) =>
      requests
        .bind()
        .run(signal, (operation) =>
          runStream(operation, { baseUrl, fetch, onUnauthorized, onEvent }),
        ),
    async groupDashboards(group, userId, signal, ofSpaces) {
      const { json } = requests.bind(requests.accountOf(userId));
      // The query is added outside the template, which escapes the group id as a single segment.
      const url = path`/v1/conversations/${group}/dashboards` + (ofSpaces ? '?view=spaces' : '');
      return listIn<GroupDashboardEntry>(await json('GET', url, { signal }), 'dashboards');
    },
    // Clears the scope, the media reads and the remembered list together, so the next `list`
    // returns a new object even if nothing has changed.
    reset() {
      scope.reset();
      media.reset();
      listMemory = emptyListMemory();
    },

    // The operations stay bound to the account found now, even if another one signs in later.
    sendSession(userId) {
      const { signal, calls } = bound(userId);
      return {
        signal,
        // Lets a caller ask whether the session may still act. It opens an operation for this
        // account just to check it, and `finally` closes it even when the check throws.
        check() {
          const operation = scope.open(undefined, signal);
          try {
            operation.check();
          } finally {
            operation.close();
          }
        },
        ...pick(calls, 'send', 'sendSealed', 'read', 'ack', 'ackChanges', 'react'),
        ...pick(calls, 'setE2EE', 'setSettings'),
        ...pick(calls, 'pinChat', 'archiveChat', 'mute', 'block', 'unblock', 'rename', 'setAbout'),
        ...pick(calls, 'renameSpace', 'mediaRaw', 'upload'),
      };
    },
    historySession(userId) {
      const { signal, calls } = bound(userId);
      return {
        signal,
        ...pick(calls, 'historyTransfers', 'historyAsk', 'historyTake', 'historyReady'),
        ...pick(calls, 'historyEnd', 'historyPutPart', 'historyPart'),
      };
    },
    spaceSession(userId) {
      const { signal, calls } = bound(userId);
      return { signal, ...pick(calls, 'spaceEntries', 'sendEntry') };
    },
    keySession(userId) {
      const { signal, calls } = bound(userId);
      return { signal, ...pick(calls, 'publishKeys', 'deleteKeys', 'keyCount', 'userKeys') };
    },
    // Takes no user: the session is bound to the account that is current when it is created.
    pollSession() {
      const { signal, calls } = bound();
      return { signal, ...pick(calls, 'polls', 'votePoll', 'closePoll') };
    },
    scheduleSession() {
      const { signal, calls } = bound();
      return { signal, ...pick(calls, 'scheduled') };
    },
    // Built anew on each call, since these requests belong to a space as well as an account, and
    // the cache is keyed by account alone.
    ledgerWebhook: (space, userId) =>
      ledgerWebhookRequests(requests.bind(requests.accountOf(userId)), space),
    spaceModules: (space, userId) =>
      moduleRequests(requests.bind(requests.accountOf(userId)), space),
  };
}
