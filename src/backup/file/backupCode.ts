/**
 * The code that a backup's key is derived from: 25 random characters (125 bits) of an alphabet
 * without look-alikes. It is shown to the user and never stored.
 */
import { BackupError } from '#/backup/BackupError';
import { utf8 } from '#/crypto/bytes';
import { BACKUP_LABEL } from '#/crypto/labels';
import { kdf, randomBytes } from '#/crypto/primitives';

export const BACKUP_CODE_LENGTH = 25;
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const NORMAL_FORM = new RegExp(`^[${ALPHABET}]{${BACKUP_CODE_LENGTH}}$`);

/** In five groups of five, joined by dashes. */
export const newBackupCode = (): string =>
  Array.from(randomBytes(BACKUP_CODE_LENGTH), (byte) => ALPHABET[byte & 31])
    .join('')
    .replace(/.{5}(?!$)/g, '$&-');

/** Forgives case, spacing and the letters that look like 0 and 1. */
export function normalizeBackupCode(text: string): string | undefined {
  const code = text.toUpperCase().replace(/[\s-]/g, '').replace(/O/g, '0').replace(/[IL]/g, '1');
  return NORMAL_FORM.test(code) ? code : undefined;
}

export function keyOf(code: string, salt: Uint8Array): Uint8Array {
  const normal = normalizeBackupCode(code);
  if (!normal) throw new BackupError('bad_code');
  return kdf(utf8(normal), salt, BACKUP_LABEL, 32);
}
