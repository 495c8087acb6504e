import type { PhotoRef } from '#/model/records';
import { encodeText } from '#/net/http/path';

/**
 * The picture is loaded with the bearer token, and a new picture has a new address. This is called
 * during rendering, so an invalid id yields an address without a picture rather than an error.
 */
export const avatarUrl = (baseUrl: string, { user, id, chat }: PhotoRef): string =>
  `${baseUrl}/v1/${chat ? 'conversations' : 'users'}/${encodeText(user)}/avatar?v=${encodeText(id)}`;
