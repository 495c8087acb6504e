/**
 * A picture that the server gives out only with a token. A browser's image elements send none, so
 * the bytes are fetched once for all places that show them and drawn from memory.
 */
import { useEffect, useState } from 'react';
import { Image } from 'react-native';
import type { MediaSource } from '../net/types';
import type { TokenImageProps } from './TokenImage.types';

/** Rows that scroll out of sight and back find their picture again. */
const KEEP_MS = 30_000;

interface Picture {
  address: Promise<string>;
  users: number;
  forget?: ReturnType<typeof setTimeout>;
}

const pictures = new Map<string, Picture>();

async function load({ uri, headers }: MediaSource): Promise<string> {
  const answer = await fetch(uri, { headers });
  if (!answer.ok) throw new Error(`picture: ${answer.status}`);
  return URL.createObjectURL(await answer.blob());
}

function hold(source: MediaSource): { address: Promise<string>; release(): void } {
  const held = pictures.get(source.uri) ?? { address: load(source), users: 0 };
  pictures.set(source.uri, held);
  clearTimeout(held.forget);
  held.users++;
  const drop = () => {
    if (pictures.get(source.uri) === held) pictures.delete(source.uri);
    held.address.then(URL.revokeObjectURL, () => {});
  };
  // A failure is forgotten at once: the next place that shows the picture tries again.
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

export function TokenImage({ source, onError, ...rest }: TokenImageProps) {
  const [shown, setShown] = useState<{ uri: string; address: string }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer token is no newer picture
  useEffect(() => {
    const { address, release } = hold(source);
    let wanted = true;
    address.then(
      (local) => wanted && setShown({ uri: source.uri, address: local }),
      (error) => wanted && onError?.({ nativeEvent: { error } } as never),
    );
    return () => {
      wanted = false;
      release();
    };
  }, [source.uri]);
  if (shown?.uri !== source.uri) return null;
  return <Image {...rest} source={{ uri: shown.address }} />;
}
