/** What the detail screen of a draw gets, and what it passes on to its blocks. */
import type { ChatId, UserId } from '#/base/ids';
import type { Draw, DrawState } from '#/spaces/core/types';
import type { Put } from '#/spaces/kit/usePut';
import type { Action } from '#/ui/state/useAction';

export interface DrawDetailProps {
  chatId: ChatId;
  draw: Draw;
  /** Includes the user's unconfirmed operations. */
  state: DrawState;
  confirmed: DrawState;
  meId: UserId;
  canWrite: boolean;
  nameOf(userId: UserId): string;
  send: Put;
  error?: string;
  onBack(): void;
  onShare(text: string): void;
}

export interface DrawView extends DrawDetailProps {
  /** The creator, while they may write to the space. */
  isOwner: boolean;
  creatorName: string;
  names: string[];
  /** The names that can win: without the winners of excluded draws. */
  pool: string[];
  /** Runs the lock or the reveal, and holds the error of this screen's own steps. */
  action: Action;
}
