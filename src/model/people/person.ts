/** People as pickers and profiles refer to them. */
import type { ChatId, UserId } from '#/base/ids';
import type { PhotoRef } from '#/model/records';

/** Somebody who can be picked. */
export interface Person {
  id: UserId;
  name: string;
  /** 0 to 359. */
  hue: number;
  photo?: PhotoRef;
}

/** Whom or what a profile shows. */
export type ProfileTarget =
  { kind: 'person'; userId: UserId; chatId?: ChatId } | { kind: 'chat'; chatId: ChatId };
