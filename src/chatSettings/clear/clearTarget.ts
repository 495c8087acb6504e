/** Decides whether a chat can be cleared on this device, for everyone, or not at all. */
import type { ChatId } from '#/base/ids';
import type { ChatRow } from '#/model/records';

export type ClearScope = 'device' | 'everyone';

export interface ClearTarget {
  name: string;
  /** Never empty. The first one is preselected. */
  scopes: ClearScope[];
  run(scope: ClearScope): Promise<void>;
}

export function clearTarget(
  { id, name, live, deviceOnly, type, admins }: ChatRow,
  clear: Record<ClearScope, (chatId: ChatId) => Promise<void>>,
): ClearTarget | undefined {
  if (!live) return undefined;
  const scopes: ClearScope[] = [];
  if (deviceOnly) scopes.push('device');
  if (type === 'private' || admins?.includes('me')) scopes.push('everyone');
  return scopes.length > 0 ? { name, scopes, run: (scope) => clear[scope](id) } : undefined;
}
