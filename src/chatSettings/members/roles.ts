/** Who has which role in a group or channel, and what the user may do about it. */
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { ChatRow, MemberRole } from '#/model/records';
import { confirmAsk } from '#/ui/overlays/dialogs';

type Staff = Pick<ChatRow, 'owner' | 'admins'>;

/** The user's own id is "me". */
export const roleOf = ({ owner, admins }: Staff, id: UserId): MemberRole =>
  id === owner ? 'owner' : admins?.includes(id) ? 'admin' : 'member';

export type MemberAction = 'makeAdmin' | 'revokeAdmin' | 'makeOwner' | 'removeMember';

/** What the user may do to a member of a group. The server checks it again. */
export function memberActions(chat: Staff, id: UserId): MemberAction[] {
  const mine = roleOf(chat, 'me');
  const theirs = roleOf(chat, id);
  if (id === 'me' || theirs === 'owner' || mine === 'member') return [];
  if (mine === 'admin') return theirs === 'member' ? ['removeMember'] : [];
  return [theirs === 'admin' ? 'revokeAdmin' : 'makeAdmin', 'makeOwner', 'removeMember'];
}

export const MEMBER_ACTIONS = {
  makeAdmin: {
    label: 'mob.group.makeAdmin',
    question: 'shared.group.adminGrantConfirm',
    role: 'admin',
  },
  revokeAdmin: {
    label: 'mob.group.revokeAdmin',
    question: 'shared.group.adminRevokeConfirm',
    role: 'member',
  },
  makeOwner: {
    label: 'mob.group.makeOwner',
    question: 'mob.group.makeOwnerConfirm',
    role: 'owner',
  },
  removeMember: { label: 'mob.group.removeMember', question: 'mob.group.removeConfirm' },
  promoteSubscriber: {
    label: 'shared.channel.makeAdmin',
    question: 'shared.group.adminGrantConfirm',
    role: 'admin',
  },
  removeSubscriber: { label: 'shared.channel.remove', question: 'shared.channel.removeConfirm' },
} as const satisfies Record<string, MemberChange>;

export interface MemberChange {
  /** Keys of texts. */
  label: TextKey;
  question: TextKey;
  /** Without a new role, the member is removed. */
  role?: MemberRole;
}

export function confirmChange({ label, question, role }: MemberChange, name: string) {
  const destructive = !role || role === 'owner';
  return confirmAsk(t(label), t(question, { name }), t(label), { destructive });
}
