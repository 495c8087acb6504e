/**
 * Pictures that need a token, fetched once for all places that show them and kept in memory: a
 * browser's image elements send no token themselves.
 */
import type { MediaSource } from '#/net/types';

/** Unused pictures stay cached, for rows that scroll out of view and back. */
const KEEP_MS = 30_000;

interface Picture {
  /** An object URL for an image element. */
  address: Promise<string>;
  /** The credentials that the request used. */
  token?: string;
  users: number;
  forget?: ReturnType<typeof setTimeout>;
}

const pictures = new Map<string, Picture>();

async function load({ uri, headers }: MediaSource): Promise<string> {
  const answer = await fetch(uri, { headers });
  if (!answer.ok) throw new Error(`picture: ${answer.status}`);
  return URL.createObjectURL(await answer.blob());
}

export function holdPicture(source: MediaSource): { address: Promise<string>; release(): void } {
  const token = source.headers.Authorization;
  const held = pictures.get(source.uri) ?? { address: load(source), token, users: 0 };
  if (held.token !== token) {
    // The pending request may be using an expired token.
    held.address = held.address.catch(() => load(source));
    held.token = token;
  }
  pictures.set(source.uri, held);
  clearTimeout(held.forget);
  held.users++;
  const drop = () => {
    if (pictures.get(source.uri) === held) pictures.delete(source.uri);
    // A failed download has no address to free.
    held.address.then(URL.revokeObjectURL, () => {});
  };
  // A failure is not cached, so the next view that shows the picture tries again.
  held.address.catch(() => {
    if (pictures.get(source.uri) === held) pictures.delete(source.uri);
  });
  return {
    address: held.address,
    release() {
      if (--held.users === 0) held.forget = setTimeout(drop, KEEP_MS);
    },
  };
}
