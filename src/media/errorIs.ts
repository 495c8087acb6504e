/** Recognises a native error by its code or, where a wrapper has dropped the code, by its message. */
export function errorIs(error: unknown, code: string, messagePart?: string): boolean {
  const found = (error ?? {}) as { code?: unknown; message?: unknown };
  if (found.code === code) return true;
  return messagePart !== undefined && String(found.message).includes(messagePart);
}
