/** Building and reading invite links, and the texts for failed invite requests. */
import { withoutEndSlash } from '#/base/withoutEndSlash';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { refusalOf } from '#/model/chats/refusals';

/** The app form of a link. The app accepts it, but only builds the web form. */
export const APP_LINK = 'quelmor://join/';

const TOKEN = /^[\w-]{40,100}$/;
const LINK_END = /(?:#\/join\/|quelmor:\/\/join\/)([\w-]{40,100})\/?$/;

export const inviteLink = (base: string, token: string) =>
  `${withoutEndSlash(base)}/#/join/${token}`;

/** Accepts a bare token, or any text that ends with a link. */
export function parseInvite(text: string): string | null {
  const trimmed = text.trim();
  return TOKEN.test(trimmed) ? trimmed : (LINK_END.exec(trimmed)?.[1] ?? null);
}

const ERROR_KEYS = new Map<string | undefined, TextKey>([
  ['invite_invalid', 'shared.invite.invalid'],
  ['invite_own', 'shared.invite.own'],
  ['invite_needs_keys', 'shared.invite.needsKeys'],
  ['too_many_invites', 'shared.invite.tooMany'],
  ['blocked', 'shared.invite.blocked'],
]);

export function inviteErrorText(error: unknown): string {
  const { code, status } = refusalOf(error);
  return t(
    ERROR_KEYS.get(code) ?? (status === 429 ? 'shared.invite.rate' : 'shared.invite.failed'),
  );
}
