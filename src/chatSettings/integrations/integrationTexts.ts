/** The failure texts of integrations, and the commands that are shown beside a new secret. */
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { refusalOf } from '#/model/chats/refusals';

const FAILED = 'shared.hook.failed';

export function integrationErrorText(error: unknown): string {
  const { status, code } = refusalOf(error);
  if (status === 409) return t('shared.hook.tooMany');
  return t(status === 400 && code === 'invalid_request' ? 'shared.hook.noEncrypted' : FAILED);
}

export function botErrorText(error: unknown): string {
  const { status, code } = refusalOf(error);
  if (status === 403 && code === 'reauth_required') return t('shared.bot.reauth');
  return t(status === 409 ? 'shared.bot.tooMany' : FAILED);
}

const OUT_ERRORS = new Map<number | undefined, TextKey>([
  [409, 'shared.out.tooMany'],
  [400, 'shared.out.badUrl'],
  [404, 'shared.out.noBot'],
]);

export const outErrorText = (error: unknown) =>
  t(OUT_ERRORS.get(refusalOf(error).status) ?? FAILED);

/** The server chooses the text and the user pastes it into a shell, so it must stay one word. */
const shellQuoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

export const hookExample = (address: string) =>
  `curl -X POST ${shellQuoted(address)} -H 'Content-Type: application/json' -d '{"text":"Build 42 lulus"}'`;

export const botLoginExample = (token: string) =>
  `quelmor-connect login --token ${/^[\w.:=+/-]+$/.test(token) ? token : shellQuoted(token)}`;
