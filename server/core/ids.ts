/** Ids and secrets made by the server: one letter and 24 hex digits, secrets longer. */
import { randomBytes } from 'node:crypto';

export const serverId = (letter: string) => letter + randomBytes(12).toString('hex');
export const secret = () => randomBytes(32).toString('base64url');
