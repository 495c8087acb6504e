/** Sends a cash book's operations, and tells which transactions still wait for the server. */
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { BuiltOp } from '#/spaces/core/ops/builders';
import { OUTDATED } from '#/spaces/core/sync/types';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { LedgerState } from '#/spaces/core/types';
import { recordsWhere } from '#/spaces/core/values/order';
import { failureText } from '#/spaces/kit/failureText';

const REFUSAL_KEYS = new Map<string | undefined, TextKey>([
  ['forbidden', 'shared.space.err.readOnly'],
  [OUTDATED, 'shared.space.err.outdated'],
  ['message_too_large', 'shared.space.err.tooLarge'],
]);

/**
 * Resolves to the text for the first refusal, if any. An operation that only has to wait is no
 * failure: it stays in the outbox, and the sync banner shows it.
 */
export async function sendOps(send: SpaceHandle['send'], ops: readonly BuiltOp[]) {
  try {
    const answers = await Promise.all(ops.map(({ op }) => send(op)));
    const refused = answers.find(({ status }) => status === 'rejected');
    return refused && t(REFUSAL_KEYS.get(refused.error) ?? 'shared.space.err.invalid');
  } catch (error) {
    return failureText(error);
  }
}

/** Every change adds a history entry. Their count stops at a limit, so the last ones are compared. */
export function unconfirmedIds(state: LedgerState, confirmed: LedgerState): Set<string> {
  if (state.txns === confirmed.txns) return new Set();
  const changed = recordsWhere(state.txns, ({ id, history }) => {
    const stored = confirmed.txns.get(id);
    return !stored || stored.history.at(-1)?.seq !== history.at(-1)?.seq;
  });
  return new Set(changed.map(({ id }) => id));
}
