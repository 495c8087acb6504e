/** A picture that the server gives out only with a token. */
import { Image } from 'react-native';
import type { TokenImageProps } from './TokenImage.types';

export function TokenImage(props: TokenImageProps) {
  return <Image fadeDuration={0} {...props} />;
}
