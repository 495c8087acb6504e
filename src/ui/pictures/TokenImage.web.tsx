/**
 * A picture that the server gives out only with a token. A request refused for an expired token
 * is retried with the next token.
 */
import { useEffect, useState } from 'react';
import { Image } from 'react-native';
import { holdPicture } from './heldPictures.web';
import type { TokenImageProps } from './TokenImage.types';

export function TokenImage({ source, onError, ...rest }: TokenImageProps) {
  const [shown, setShown] = useState<{ uri: string; address: string }>();
  const { uri, headers } = source;
  const token = headers.Authorization;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the headers object changes on every render
  useEffect(() => {
    const { address, release } = holdPicture(source);
    let wanted = true;
    address.then(
      (local) => wanted && setShown({ uri, address: local }),
      (error) => wanted && onError?.({ nativeEvent: { error } } as never),
    );
    return () => {
      wanted = false;
      release();
    };
  }, [uri, token]);
  if (shown?.uri !== uri) return null;
  return <Image {...rest} source={{ uri: shown.address }} />;
}
