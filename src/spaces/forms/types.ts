/** What the detail screen of a form gets, and passes on to its sections. */
import type { ChatId, UserId } from '#/base/ids';
import type { Form, FormState } from '#/spaces/core/types';
import type { Put } from '#/spaces/kit/usePut';

export interface FormDetailProps {
  chatId: ChatId;
  form: Form;
  /** Includes the user's unconfirmed operations. */
  state: FormState;
  /** The server has the form itself; a new one is only on this device at first. */
  isConfirmed: boolean;
  meId: UserId;
  canWrite: boolean;
  /** The user owns the space. */
  isOwner: boolean;
  nameOf(userId: UserId): string;
  send: Put;
  error?: string;
  onBack(): void;
}
