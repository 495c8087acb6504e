/**
 * A picture that the server gives out only with a token. A request refused for an expired token
 * is retried with the next token.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { Image, type ImageErrorEvent } from 'react-native';
import { holdPicture } from './holdPicture.web';
import type { TokenImageProps } from './TokenImage.types';

export function TokenImage({ source, onError, onLoad, ...rest }: TokenImageProps) {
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
  const events = useImageEvents(shown?.address, { onLoad, onError });
  if (shown?.uri !== uri) return null;
  return <Image {...rest} {...events} source={{ uri: shown.address }} />;
}

/**
 * Stable handlers, because the browser's image loads again whenever they change. `onLoad` also
 * gets the picture's size, as on the phone.
 */
function useImageEvents(address = '', handlers: Pick<TokenImageProps, 'onLoad' | 'onError'>) {
  const latest = useRef(handlers);
  latest.current = handlers;
  const onLoad = useCallback(() => {
    if (!latest.current.onLoad) return;
    Image.getSize(address, (width, height) => {
      latest.current.onLoad?.({
        nativeEvent: { source: { uri: address, width, height } },
      } as never);
    });
  }, [address]);
  const onError = useCallback((event: ImageErrorEvent) => latest.current.onError?.(event), []);
  return { onLoad, onError };
}
