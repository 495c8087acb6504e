/** Finds or creates the direct chat with a person, and collects what is known about them. */
import type { ChatId, UserId } from '#/base/ids';
import { hueOf } from '#/model/people/hue';
import { PEOPLE, personName } from '#/model/people/people';
import type { ChatRow, PhotoRef } from '#/model/records';
import { refusalOf } from './refusals';

/**
 * The picked fields come from the direct chat alone, so they are undefined for a person without
 * one.
 */
export interface PersonProfile
  extends Pick<ChatRow, 'online' | 'lastSeen' | 'lastSeenAt' | 'blocked' | 'muted'> {
  id: UserId;
  name: string;
  hue: number;
  photo?: PhotoRef;
  /** Without a leading "@". */
  username?: string;
  bio?: string;
  /** Their direct chat. */
  chatId?: ChatId;
  /**
   * True when a live direct chat with the person exists.
   */
  isContact: boolean;
}

export type DirectErrorKind = 'notFound' | 'tooMany' | 'refused' | 'failed';

/**
 * `memberIds` leaves out the user, so the first entry of a private chat is the other person.
 */
const directWith = (userId: UserId, chats: readonly ChatRow[]) =>
  chats.find(
    (chat) => chat.live && !chat.removed && chat.type === 'private' && chat.memberIds[0] === userId,
  );

/**
 * The registry comes first, the direct chat second. For the username and bio, `||` lets an empty
 * text in the registry fall through to the chat's.
 */
export function profileOf(userId: UserId, chats: readonly ChatRow[]): PersonProfile {
  const known = PEOPLE.get(userId);
  const chat = directWith(userId, chats);
  return {
    id: userId,
    name: known?.name ?? personName(chat?.name),
    hue: known?.hue ?? hueOf(userId),
    photo: known?.photo ?? (chat?.photo?.chat ? undefined : chat?.photo),
    username: known?.username || chat?.username?.replace(/^@/, ''),
    bio: known?.bio || chat?.bio,
    chatId: chat?.id,
    isContact: chat !== undefined,
    online: chat?.online,
    lastSeen: chat?.lastSeen,
    lastSeenAt: chat?.lastSeenAt,
    blocked: chat?.blocked,
    muted: chat?.muted,
  };
}

/** The caller keeps `pending`, so that two quick taps on one person create only one chat. */
export function ensureDirect(
  userId: UserId,
  chats: readonly ChatRow[],
  create: (userId: UserId) => Promise<ChatId>,
  pending: Map<UserId, Promise<ChatId>>,
): Promise<ChatId> {
  const chat = directWith(userId, chats);
  if (chat) return Promise.resolve(chat.id);
  const underWay = pending.get(userId);
  if (underWay) return underWay;
  // The entry goes on success as well as on failure, so a failed creation can be tried again.
  // After a success, `chats` must contain the new chat by the next call, or another one is
  // created.
  const creation = create(userId).finally(() => pending.delete(userId));
  pending.set(userId, creation);
  return creation;
}

/** Ask for "me" to get the user's own role. */
export function roleIn(chat: ChatRow, userId: UserId): 'owner' | 'admin' | 'member' {
  // The owner is usually listed among the admins too, so this check has to come first.
  if (chat.owner === userId) return 'owner';
  return chat.admins?.includes(userId) ? 'admin' : 'member';
}

/**
 * 404 and 429 have to be checked before the general range, which would turn both into 'refused'.
 */
export function directErrorKind(error: unknown): DirectErrorKind {
  const { status } = refusalOf(error);
  if (status === 404) return 'notFound';
  if (status === 429) return 'tooMany';
  return typeof status === 'number' && status >= 400 && status < 500 ? 'refused' : 'failed';
}
