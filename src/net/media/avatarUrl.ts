import type { PhotoRef } from '#/model/records';
import { encodeText } from '#/net/http/path';

/**
 * Loaded with the bearer token. A new picture has a new id, so its address is new too.
 * Called while screens are drawn: an odd id gives an address without a picture, never an error.
 */
export const avatarUrl = (baseUrl: string, { user, id, chat }: PhotoRef): string =>
  `${baseUrl}/v1/${chat ? 'conversations' : 'users'}/${encodeText(user)}/avatar?v=${encodeText(id)}`;
