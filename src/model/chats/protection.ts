/** Content protection: whether a chat keeps its content from leaving the app, and who decides it. */
import type { ChatRow } from '#/model/records';

type Protected = Pick<ChatRow, 'protect' | 'type'>;

export interface ProtectView {
  /** The user's own choice. */
  on: boolean;
  /** Whether protection applies, whoever turned it on. */
  effective: boolean;
  /** The other person of a direct chat turned it on. */
  byOther: boolean;
  canSet: boolean;
}

export function protectView({ protect, type }: Protected, isAdmin: boolean): ProtectView {
  const { own: on, effective } = protect ?? { own: false, effective: false };
  const isDirect = type === 'private';
  return { on, effective, byOther: isDirect && effective && !on, canSet: isDirect || isAdmin };
}

/** No screenshots, and nothing to copy, forward, save or share. */
export const isProtected = (chat: Pick<ChatRow, 'protect'> | undefined): boolean =>
  chat?.protect?.effective ?? false;
