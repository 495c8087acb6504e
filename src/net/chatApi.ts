/**
 * The chat client: every operation of the server's chat side, for whoever is signed in at the time
 * of the call, and the same operations as views that stay bound to one account.
 */
import { http } from '../platform/http';
import type { Uploader } from '../platform/http.types';
import { type Connection, createAccountRequests } from './accountRequests';
import { listIn } from './answers';
import { conversationCalls, emptyListMemory } from './conversationCalls';
import { runStream } from './eventStream';
import { historyCalls } from './historyCalls';
import { integrationCalls } from './integrationCalls';
import { createMediaReads } from './mediaReads';
import { messageCalls } from './messageCalls';
import { ledgerWebhookCalls, moduleCalls } from './moduleCalls';
import { path } from './path';
import { inviteCalls, keyCalls, peopleCalls } from './peopleCalls';
import { spaceCalls } from './spaceCalls';
import type { ChatApi, GroupDashboardEntry } from './types';
import { createUploads } from './uploads';

export interface ChatConnection extends Connection {
  /** Sends files of this device without reading them into memory. */
  upload?: Uploader | null;
}

/**
 * Copies only the named operations into a small view. They must not reach each other through
 * `this`, which would then be the view and lack the names left out.
 */
function pick<T extends object, K extends keyof T>(all: T, ...names: K[]): Pick<T, K> {
  return Object.fromEntries(names.map((name) => [name, all[name]])) as Pick<T, K>;
}

/**
 * Builds the parts that all operations share, then hands out the operations in two ways: spread
 * into the result for whoever is signed in at each call, or picked into a session whose account is
 * fixed when the session is made.
 */
export function createChatApi(connection: ChatConnection): ChatApi {
  const { baseUrl, fetch = http.fetch, onUnauthorized } = connection;
  const requests = createAccountRequests(connection);
  // Requests, uploads and `check` use this one scope, so `reset` has a single object to act on.
  const { scope } = requests;
  const media = createMediaReads(baseUrl, requests, fetch);
  const uploads = createUploads(baseUrl, scope, connection.upload);
  let listMemory = emptyListMemory();

  /** All operations for one account, or without a signal for the one signed in at each call. */
  function operations(account?: AbortSignal) {
    const caller = requests.bind(account);
    // The list memory goes in as a getter because `reset` assigns a new object, while the unbound
    // operations are built once and would keep the old one.
    return {
      ...conversationCalls(caller, () => listMemory),
      ...messageCalls(caller, () => media.noteDeletion(caller)),
      ...media.calls(caller),
      upload: uploads(caller),
      ...inviteCalls(caller),
      ...spaceCalls(caller),
      ...historyCalls(caller),
      ...keyCalls(caller),
      ...integrationCalls(caller, baseUrl),
      ...peopleCalls(caller),
    };
  }

  // Captures the account now. If `userId` is not the signed-in user, the signal is already
  // aborted, so the session is still returned but its calls are refused.
  const bound = (userId?: string) => {
    const signal = requests.accountOf(userId);
    return { signal, calls: operations(signal) };
  };

  return {
    ...operations(),
    serverNow: requests.serverNow,
    // `run` keeps the operation open until the stream ends. `onUnauthorized` is passed along
    // because only `json` reports a 401 by itself.
    stream: async (onEvent, signal) =>
      requests
        .bind()
        .run(signal, (operation) =>
          runStream(operation, { baseUrl, fetch, onUnauthorized, onEvent }),
        ),
    // `userId` picks the account and `signal` cancels this one request; either can stop it.
    async groupDashboards(group, userId, signal, ofSpaces) {
      const { json } = requests.bind(requests.accountOf(userId));
      const url = path`/v1/conversations/${group}/dashboards` + (ofSpaces ? '?view=spaces' : '');
      return listIn<GroupDashboardEntry>(await json('GET', url, { signal }), 'dashboards');
    },
    reset() {
      scope.reset();
      media.reset();
      listMemory = emptyListMemory();
    },

    sendSession(userId) {
      const { signal, calls } = bound(userId);
      return {
        signal,
        // Throws if the session's account has ended, without sending anything. It is the same test
        // that `run` makes before its work.
        check() {
          const operation = scope.open(undefined, signal);
          try {
            operation.check();
          } finally {
            // `check` may throw, and the operation must be closed then too.
            operation.close();
          }
        },
        ...pick(calls, 'send', 'sendSealed', 'read', 'react', 'setE2EE', 'setSettings'),
        ...pick(calls, 'pinChat', 'archiveChat', 'block', 'unblock', 'rename', 'setAbout'),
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
    // Takes no user id: it binds to whoever is signed in now, and a later change of account does
    // not move it to the new one.
    pollSession() {
      const { signal, calls } = bound();
      return { signal, ...pick(calls, 'polls', 'votePoll', 'closePoll') };
    },
    scheduleSession() {
      const { signal, calls } = bound();
      return { signal, ...pick(calls, 'scheduled') };
    },
    // The account is fixed when this is called, not when the returned operations run, so get them
    // again after a new sign-in.
    ledgerWebhook: (space, userId) =>
      ledgerWebhookCalls(requests.bind(requests.accountOf(userId)), space),
    spaceModules: (space, userId) => moduleCalls(requests.bind(requests.accountOf(userId)), space),
  };
}
