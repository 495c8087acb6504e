/**
 * What the user may do in a chat now. It decides what is offered, and can change while an edit, a
 * recording or a sheet is open: the commands of the screen answer for themselves.
 */
import { canSchedule } from '#/engine/schedule/scheduleRules';
import type { TextKey } from '#/i18n/textKeys';
import { isChannelReader } from '#/model/chats/channels';
import type { ChatRow } from '#/model/records';

export type ChatAbilities = ReturnType<typeof abilitiesIn>;

export function abilitiesIn(chat: ChatRow) {
  const { type, removed, live } = chat;
  const isMember = Boolean(live && !removed);
  const isInGroup = isMember && type === 'group';
  return {
    write: !readOnlyReason(chat),
    // These two work in the demo as well.
    call: !removed && type !== 'channel',
    forward: !removed,

    /** Files, voice messages, and long texts as a file. */
    attach: isMember,
    schedule: canSchedule(chat),
    edit: isMember && !chat.deviceOnly && !chat.e2ee,
    delete: isMember,
    /** Also cancels an upload. */
    retry: isMember,
    pin: isMember && (type === 'private' || Boolean(chat.admins?.includes('me'))),
    star: isMember,
    makeTask: isMember,
    report: isMember,
    seeProfiles: isMember,
    /** Older messages, from the server or from another device of the user. */
    loadHistory: isMember,
    openSpaces: isInGroup,
    leave: isInGroup,
  };
}

/** The key of the text that says why the user can't write in the chat; undefined when they can. */
export function readOnlyReason(chat: ChatRow): TextKey | undefined {
  if (chat.removed) return 'mob.removed.banner';
  if (chat.frozen) return 'shared.group.frozen';
  if (isChannelReader(chat)) return 'shared.channel.about';
  return chat.blocked ? 'shared.block.banner' : undefined;
}
