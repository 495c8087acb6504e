/**
 * The commitment of a draw. The creator publishes the hashes of a secret seed and of the names,
 * other members add random mixes, and only then is the seed revealed.
 */
import { randomHex } from '#/base/ids';
import { toHex, utf8 } from '#/crypto/bytes';
import { sha256 } from '#/crypto/primitives';
import { type BuiltOp, updateDraw } from '#/spaces/core/ops/builders';
import type { Mix } from '#/spaces/core/types';

export interface DrawLock {
  built: BuiltOp;
  /** The caller keeps it secret until the reveal. */
  seed: string;
}

export const commitOf = (text: string) => toHex(sha256(utf8(text)));

export const listHashOf = (names: readonly string[]) => commitOf(JSON.stringify(names));

export const mixOf = (mixes: readonly Mix[]) =>
  commitOf(mixes.map(({ createdBy, value }) => `${createdBy}:${value}`).join('|'));

/** 32 secure random bytes; a seed has the same form. */
export function newMix(): string {
  try {
    return randomHex(32);
  } catch (cause) {
    throw new Error('no secure random source', { cause });
  }
}

export function lockDraw(
  drawId: string,
  names: readonly string[],
  seed = newMix(),
  solo = false,
): DrawLock {
  const fields = { commit: commitOf(seed), listHash: listHashOf(names), ...(solo && { solo }) };
  return { built: updateDraw(drawId, fields), seed };
}

export const revealDraw = (drawId: string, seed: string) => updateDraw(drawId, { seed });
