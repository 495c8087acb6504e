/**
 * The button at the end of the composer sends a text, starts a recording or sends it, and changes
 * its meaning under the finger. A double tap must not press the new one: it would record, or send
 * a recording, without anybody wanting it.
 */
const SETTLE_MS = 500;

let last = { meaning: '', at: Number.NEGATIVE_INFINITY };

/**
 * Notes a press. True when it follows one with another meaning too soon, and must be ignored. The
 * older meaning then stays, so that a third tap is caught as well.
 */
export function isMistakenPress(meaning: string): boolean {
  const now = performance.now();
  const isMistaken = meaning !== last.meaning && now - last.at < SETTLE_MS;
  last = { meaning: isMistaken ? last.meaning : meaning, at: now };
  return isMistaken;
}
