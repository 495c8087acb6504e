/** The modules of one space and the webhook of one cash book. */
import type { Caller, Memo } from '#/net/http/accountRequests';
import { path } from '#/net/http/path';
import type { LedgerWebhookApi, SpaceModulesApi } from '#/net/types';

/** Asks for figures that older servers leave out. */
const DETAILS = '?metricTotals=1&analytics=1';

/**
 * The space is fixed here, so the methods take only a module id. Each set of requests has its own
 * cache in `last`.
 */
export function moduleRequests({ json }: Caller, space: string): SpaceModulesApi {
  const modules = () => path`/v1/spaces/${space}/modules`;
  // The module id goes through `path` by itself, because the part before it is already a finished
  // path. `DETAILS` is not included, so that further segments can be added behind the result.
  const of = (module: string) => modules() + path`/${module}`;
  /** Caches the most recently read module, because the open one is polled every 30 seconds. */
  let last: { module: string; memo: Memo } | undefined;

  return {
    list: async (signal) => json('GET', `${modules()}?catalog=1&businessReports=1`, { signal }),
    async get(module, signal) {
      // Another module gets an empty memo, or its request would be made with what was remembered
      // for the previous one. Only one is kept: reading A, then B, then A again starts afresh each
      // time, while A twice in a row reuses the memo.
      if (last?.module !== module) last = { module, memo: {} };
      // `last.memo` is the same object on every poll of the open module, which is what lets `json`
      // return the earlier object for an unchanged answer.
      return json('GET', of(module) + DETAILS, { signal, memo: last.memo });
    },
    install: async (kind, title, prompt, fields, installKey, catalogId) =>
      json('POST', modules(), { body: { kind, title, prompt, fields, installKey, catalogId } }),
    state: async (module, state) => json('PATCH', of(module), { body: { state } }),
    upgrade: async (module, catalogId) =>
      json('POST', `${of(module)}/upgrade`, { body: { catalogId } }),
    // Asks for the same details as `get`. The query has to come after the last path segment. The
    // layout is the body itself, not a member of it.
    dashboardLayout: async (module, layout) =>
      json('PUT', `${of(module)}/dashboard-layout${DETAILS}`, { body: layout }),
    grant: async (module, userId, role) =>
      json('PUT', of(module) + path`/grants/${userId}`, { body: { role } }),
    setGroupView: async (module, groupId) =>
      json('PUT', `${of(module)}/group-view`, { body: { groupId } }),
    setGroupShortcut: async (module, groupId, visible) =>
      json('PUT', `${of(module)}/group-shortcut`, { body: { groupId, visible } }),
    // Sends the mapping along with the payload, so a mapping can be tried before
    // `saveWebhookMapping` stores it.
    previewWebhookMapping: async (module, mapping, payload) =>
      json('POST', `${of(module)}/webhook-preview`, { body: { mapping, payload } }),
    saveWebhookMapping: async (module, mapping) =>
      json('PUT', `${of(module)}/webhook-mapping`, { body: { mapping } }),
    clearWebhookMapping: async (module) => json('DELETE', `${of(module)}/webhook-mapping`),
    // Creating and revoking share one path and differ in the method. The business key below has a
    // path of its own, so revoking one key doesn't address the other.
    moduleWebhookKey: async (module) => json('POST', `${of(module)}/webhook-key`),
    revokeModuleWebhook: async (module) => json('DELETE', `${of(module)}/webhook-key`),
    businessKey: async (module, outletId) =>
      json('POST', `${of(module)}/business-key`, { body: { outletId } }),
    revokeBusinessKey: async (module) => json('DELETE', `${of(module)}/business-key`),
    // Addresses the entries as a whole; with an entry id behind it, the same path belongs to
    // `submit` and `decide`.
    purge: async (module) => json('DELETE', `${of(module)}/entries`),
    // The caller chooses the entry id and the method is PUT, so sending a submission again
    // addresses the same entry instead of adding a second one.
    submit: async (module, entry, record) =>
      json('PUT', of(module) + path`/entries/${entry}`, { body: record }),
    // Uses the path of `submit` with PATCH and sends only the status, so a decision can't alter
    // what was submitted.
    decide: async (module, entry, status) =>
      json('PATCH', of(module) + path`/entries/${entry}`, { body: { status } }),
  };
}

/**
 * A space has a single webhook of this kind, so the path needs no further id and nothing is
 * cached.
 */
export function ledgerWebhookRequests({ json }: Caller, space: string): LedgerWebhookApi {
  const webhook = () => path`/v1/spaces/${space}/ledger-webhook`;
  return {
    get: async (signal) => json('GET', webhook(), { signal }),
    // The configuration is the whole body, without a wrapping member.
    save: async (config) => json('PUT', webhook(), { body: config }),
    key: async () => json('POST', `${webhook()}/key`),
    revoke: async () => json('DELETE', `${webhook()}/key`),
  };
}
