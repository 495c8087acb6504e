/**
 * A picture that the server gives out only with a token. What was refused for an old token comes
 * with the next one.
 */
import { useEffect, useState } from 'react';
import { Image } from 'react-native';
import { holdPicture } from './heldPictures.web';
import type { TokenImageProps } from './TokenImage.types';

export function TokenImage({ source, onError, ...rest }: TokenImageProps) {
  const [shown, setShown] = useState<{ uri: string; address: string }>();
  const { uri, headers } = source;
  const token = headers.Authorization;
  // biome-ignore lint/correctness/useExhaustiveDependencies: headers are made anew, with the same in them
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
