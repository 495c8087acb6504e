/** The bearer keys of outside systems. A key is given out once; the server keeps only its hash. */

import { createHash } from 'node:crypto';
import { secret } from '../../core/ids';

interface KeyHolder {
  keyHash?: string;
}

const hashOf = (key: string) => createHash('sha256').update(key).digest('hex');

/** Ends the previous key. */
export function issueKey(holder: KeyHolder): { key: string } {
  const key = secret();
  holder.keyHash = hashOf(key);
  return { key };
}

export function hasKey({ keyHash }: KeyHolder, headers: Headers): boolean {
  const key = /^Bearer (.+)$/.exec(headers.get('Authorization') ?? '')?.[1];
  return key !== undefined && hashOf(key) === keyHash;
}
