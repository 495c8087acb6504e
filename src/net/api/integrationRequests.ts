/** Requests for a chat's integrations: incoming webhooks, outgoing hooks and bots. */
import type { ChatId } from '#/base/ids';
import type { Caller } from '#/net/http/accountRequests';
import { listIn, neededIn } from '#/net/http/answers';
import { path } from '#/net/http/path';
import type { Bot, Integration, IntegrationsApi, OutgoingHook } from '#/net/types';

/**
 * `baseUrl` is used for one thing only, the full address of a new integration. The requests
 * themselves use paths alone.
 */
export function integrationRequests({ json }: Caller, baseUrl: string): IntegrationsApi {
  // Listing and creating go through the chat, while `revokeIntegration` needs only the
  // integration's own id.
  const integrationsOf = (chat: ChatId) => path`/v1/conversations/${chat}/integrations`;
  // What this API calls outgoing hooks, the server calls `webhooks`, in the paths as well as in
  // the answers.
  const hooksOf = (chat: ChatId) => path`/v1/conversations/${chat}/webhooks`;
  return {
    integrations: async (chat, signal) =>
      listIn<Integration>(await json('GET', integrationsOf(chat), { signal }), 'integrations'),
    async createIntegration(chat, name) {
      const answer = await json('POST', integrationsOf(chat), { body: { name } });
      // The server gives only a path, and the two strings are joined as they are. With a path such
      // as `/hooks/1`, `baseUrl` must not end in a slash, or the address would have two.
      return {
        integration: neededIn<Integration>(answer, 'integration'),
        url: baseUrl + neededIn<string>(answer, 'path'),
      };
    },
    revokeIntegration: async (id) => json('DELETE', path`/v1/integrations/${id}`),
    outgoingHooks: async (chat, signal) =>
      listIn<OutgoingHook>(await json('GET', hooksOf(chat), { signal }), 'webhooks'),
    // Returns the `webhook` member and not the whole answer, so callers get the same kind of
    // record that `outgoingHooks` lists.
    createOutgoingHook: async (chat, name, url, relayBotId) =>
      neededIn(await json('POST', hooksOf(chat), { body: { name, url, relayBotId } }), 'webhook'),
    deleteOutgoingHook: async (id) => json('DELETE', path`/v1/webhooks/${id}`),
    bots: async (signal) => listIn<Bot>(await json('GET', '/v1/bots', { signal }), 'bots'),
    createBot: async (name) => json('POST', '/v1/bots', { body: { name } }),
    // This is a POST although it returns a value, so treat it as an action and don't repeat it
    // like a read.
    botToken: async (bot) => neededIn(await json('POST', path`/v1/bots/${bot}/token`), 'token'),
    // The chat goes in the body as `conversationId`, since the path belongs to the bot.
    addBotToChat: async (bot, chat) =>
      json('POST', path`/v1/bots/${bot}/chats`, { body: { conversationId: chat } }),
    deleteBot: async (bot) => json('DELETE', path`/v1/bots/${bot}`),
  };
}
