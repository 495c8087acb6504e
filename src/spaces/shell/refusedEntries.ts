/** The user's operations that were refused, one entry for each record that the user worked on. */
import { asRecord } from '#/base/json';
import type { LocaleCode } from '#/i18n/locale';
import { answerOf } from '#/spaces/core/forms/answers';
import { decodeOp } from '#/spaces/core/ops/opFormat';
import { tablesOf } from '#/spaces/core/replay/snapshots';
import type { SpaceView } from '#/spaces/core/sync/types';
import type { FormField, JsonObject, SpaceState } from '#/spaces/core/types';
import { recordsWhere } from '#/spaces/core/values/order';
import { answerDisplayText } from '#/spaces/forms/answerDisplayText';
import { moneyText } from '#/spaces/ledger/money/moneyText';
import { isHalfTransfer, transferSides } from '#/spaces/ledger/transactions/txnGroups';

export interface RefusedEntry {
  /** Of its operations. */
  ids: string[];
  /**
   * Taken from the first refused operation of the entry. Errors of later ones are not kept.
   */
  error?: string;
  /** What the user entered, one part per line. Empty when nothing tells. */
  text: string;
  /** Only the other side of this transfer counts, so a balance is wrong. */
  isHalfTransfer: boolean;
}

/** A record as the user meant it to be. */
type Content = JsonObject & { id: string; kind: unknown };

/**
 * Gives the first record with this id in the state's tables. Tombstones are passed over because
 * they would hide what the record contained.
 */
const recordOf = (state: SpaceState, id: string) =>
  tablesOf(state)
    .filter(([name]) => name !== 'tombstones')
    .map(([, records]) => records.get(id))
    .find((record) => record !== undefined);

/** The lines of a checklist, the names of a draw and the sides of a transfer belong together. */
const ownerOf = ({ id, noteId, drawId, transferGroupId, kind }: Content) =>
  String((kind === 'item' && noteId) || drawId || transferGroupId || id);

/**
 * One line per answer, such as "Datang? · Yes". When the form or the field is not found, the bare
 * answer is shown without a label.
 */
function answerLines(state: SpaceState, { formId, answers }: Content): string[] {
  const form = state.type === 'form' ? state.forms.get(String(formId)) : undefined;
  return Object.keys(asRecord(answers)).map((id) => {
    const field = form?.fields.find((one) => one.id === id);
    const answer = answerOf(asRecord(answers), id);
    return field ? `${field.label} · ${answerDisplayText(field, answer)}` : String(answer);
  });
}

function linesOf(state: SpaceState, content: Content, lang: LocaleCode): unknown[] {
  const { kind, title, name, text, body, description, note, names, fields } = content;
  if (kind === 'response') return answerLines(state, content);
  if (kind === 'entrant') return names as string[];
  const questions = ((fields ?? []) as FormField[]).map(({ label }) => label);
  // Stays false without a numeric amount, and then the description stands alone in its line.
  const amount =
    typeof content.amount === 'number' && moneyText(content.amount, String(content.currency), lang);
  const entry = amount ? `${amount} · ${description}` : description;
  return [title, name, text, body, entry, note, ...questions];
}

/**
 * For an owner that is not a transfer group, no transaction matches and the result is false.
 */
const hasHalfTransfer = (book: SpaceState, groupId: string) =>
  book.type === 'ledger' &&
  recordsWhere(book.txns, ({ transferGroupId }) => transferGroupId === groupId).some((txn) =>
    isHalfTransfer(txn, transferSides(book, txn)),
  );

export function refusedEntries(
  { pending, state, confirmed }: Pick<SpaceView, 'pending' | 'state' | 'confirmed'>,
  lang: LocaleCode,
): RefusedEntry[] {
  // Contents are kept by record id and entries by owner, so two sides of a transfer have two
  // contents but share one entry. Both maps keep the order in which the operations were pending.
  const contents = new Map<string, Content>();
  const entries = new Map<string, { ids: string[]; error?: string; records: Set<string> }>();
  for (const { id: opId, body, error } of pending.filter(({ status }) => status === 'rejected')) {
    // An operation that can't be decoded counts as an empty one, so its pending id still ends up
    // in an entry.
    const op = decodeOp(body) ?? {};
    const id = String(op.id);
    // Later operations build on earlier ones: after an edit of the amount to 9000 and one of the
    // note, the content has both, and the description still comes from the state.
    const before = contents.get(id) ?? asRecord(recordOf(state, id));
    // The id and kind come last so that no field of the record or operation can replace them. A
    // void is treated as a transaction.
    const content = { ...before, ...asRecord(op.f), id, kind: op.t === 'void' ? 'txn' : op.e };
    contents.set(id, content);
    // The owner is sought in the merged content, because an edit may carry only the changed fields
    // and the transfer group is then known only from the record.
    const owner = ownerOf(content);
    const entry = entries.get(owner) ?? { ids: [], error, records: new Set() };
    entries.set(owner, entry);
    entry.ids.push(opId);
    entry.records.add(id);
  }
  return Array.from(entries, ([owner, { ids, error, records }]) => {
    // Lines are made only now, when all operations are merged, so a value that was replaced by a
    // later edit does not appear.
    const lines = [...records].flatMap((id) => linesOf(state, contents.get(id)!, lang));
    // Drops missing and empty parts, and repeated lines such as those of a transfer's two sides.
    const text = [...new Set(lines.filter((line) => line && typeof line === 'string'))].join('\n');
    return { ids, error, text, isHalfTransfer: hasHalfTransfer(confirmed, owner) };
  });
}
