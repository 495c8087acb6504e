/** A picture that the server gives out only with a token. */
import { Image } from 'react-native';
import type { TokenImageProps } from './TokenImage.types';

export function TokenImage({ source, ...rest }: TokenImageProps) {
  return (
    <Image
      // Android loads a picture again only for a new address, so a new token needs a new view.
      key={source.headers.Authorization}
      fadeDuration={0}
      {...rest}
      // React Native passes headers on to Android only from a list of sources.
      source={[source]}
    />
  );
}
