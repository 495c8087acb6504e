/** What can be done with the modules of a space and the webhook of a cash book. */
import type { ChatId, UserId } from '#/base/ids';
import type {
  DashboardLayout,
  LedgerWebhookConfig,
  LedgerWebhookSetup,
  ModuleAnswers,
  ModuleField,
  ModuleKind,
  ModuleList,
  ModuleRole,
  ModuleState,
  SpaceModule,
  WebhookMapping,
} from './moduleRecords';

/**
 * The space is not a parameter, because it is fixed when `ledgerWebhookRequests` creates the
 * object.
 */
export interface LedgerWebhookApi {
  get(signal?: AbortSignal): Promise<LedgerWebhookSetup>;
  /**
   * Answers with the full setup, so the result can replace what `get` returned without another
   * read.
   */
  save(config: LedgerWebhookConfig): Promise<LedgerWebhookSetup>;
  /**
   * The key comes back only from this call; `LedgerWebhookSetup` has no member for it and says
   * just whether the webhook is connected.
   */
  key(): Promise<{ key: string }>;
  revoke(): Promise<void>;
}

/**
 * Changes mostly answer with nothing, so a caller that shows a module has to call `get` again to
 * see their effect.
 */
export interface SpaceModulesApi {
  list(signal?: AbortSignal): Promise<ModuleList>;
  /** Returns the same object when the module is unchanged. */
  get(module: string, signal?: AbortSignal): Promise<SpaceModule>;
  /**
   * Answers with the id alone; the full record has to be read with `get`.
   */
  install(
    kind: ModuleKind,
    title: string,
    prompt: string,
    fields?: ModuleField[],
    installKey?: string,
    catalogId?: string,
  ): Promise<{ id: string }>;
  state(module: string, state: ModuleState): Promise<void>;
  upgrade(module: string, catalogId: string): Promise<void>;
  /**
   * Takes a complete layout. One that was read before should be sent back with its unknown
   * members, as they are meant to survive a save.
   */
  dashboardLayout(module: string, layout: DashboardLayout): Promise<void>;
  /**
   * `none` is a valid role here, but `owner` is not: it appears only in the role of a
   * `SpaceModule`.
   */
  grant(module: string, userId: UserId, role: ModuleRole): Promise<void>;
  /** An empty id removes the view. */
  setGroupView(module: string, groupId: ChatId): Promise<void>;
  setGroupShortcut(module: string, groupId: ChatId, visible: boolean): Promise<void>;
  /**
   * The payload is text, as a sender would deliver it, and the pointers of the mapping are applied
   * to it. The result shows the event id and the answers by field id.
   */
  previewWebhookMapping(
    module: string,
    mapping: WebhookMapping,
    payload: string,
  ): Promise<{ eventId: string; answers: ModuleAnswers }>;
  saveWebhookMapping(module: string, mapping: WebhookMapping): Promise<void>;
  clearWebhookMapping(module: string): Promise<void>;
  moduleWebhookKey(module: string): Promise<{ key: string }>;
  revokeModuleWebhook(module: string): Promise<void>;
  businessKey(module: string, outletId: string): Promise<{ key: string }>;
  revokeBusinessKey(module: string): Promise<void>;
  /** Deletes every entry. */
  purge(module: string): Promise<void>;
  /**
   * Modules with fields take `answers`, the others a `body`, matching the two forms of a
   * `ModuleEntry`.
   */
  submit(
    module: string,
    entry: string,
    record: { answers: ModuleAnswers } | { body: string },
  ): Promise<void>;
  /**
   * Only the two final states can be set; `submitted` and `pending` are not for the caller to
   * choose.
   */
  decide(module: string, entry: string, status: 'approved' | 'rejected'): Promise<void>;
}
