/** Ids and secrets made by the server: one letter and 24 hex digits, secrets longer. */

/** From the global source, which the soak seeds to repeat a run. */
const randomBytes = (count: number) => Buffer.from(crypto.getRandomValues(new Uint8Array(count)));

export const serverId = (letter: string) => letter + randomBytes(12).toString('hex');
export const secret = () => randomBytes(32).toString('base64url');
