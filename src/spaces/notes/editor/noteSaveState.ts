/** Whether the edits of one open note have reached the server. */
import { decodeOp } from '#/spaces/core/ops/opFormat';
import type { PendingOp } from '#/spaces/core/sync/types';

type SaveState = 'rejected' | 'offline' | 'saving' | 'saved';

export function createNoteSaveState(noteId: string) {
  /** A pending deletion names only the line, which is no longer in the state. */
  const seenLines = new Set<string>();

  function isOfThisNote({ body }: PendingOp): boolean {
    const op = decodeOp(body);
    if (op?.e === 'note') return op.id === noteId;
    const fields = op?.f as { noteId?: string } | undefined;
    return op?.e === 'item' && (seenLines.has(String(op.id)) || fields?.noteId === noteId);
  }

  return {
    rememberLine: (id: string) => void seenLines.add(id),
    /** `hasUnsent`: the editor holds typed text that is not yet a pending operation. */
    read(pending: readonly PendingOp[], hasUnsent: boolean): SaveState {
      const statuses = pending.filter(isOfThisNote).map(({ status }) => status);
      if (statuses.includes('rejected')) return 'rejected';
      if (statuses.includes('failed')) return 'offline';
      return hasUnsent || statuses.length > 0 ? 'saving' : 'saved';
    },
  };
}
