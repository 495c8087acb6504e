/** The photo of a person or group. It gets a white ground, because it can be transparent. */
import { useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { TokenImage } from './TokenImage';
import type { TokenImageProps } from './TokenImage.types';

export function ProfilePicture({ style, ...rest }: Omit<TokenImageProps, 'onLoad'>) {
  // Until the photo is there, the ground would hide what is below it.
  const [isLoaded, setLoaded] = useState(false);
  const onLoad = useCallback(() => setLoaded(true), []);
  return <TokenImage {...rest} onLoad={onLoad} style={[style, isLoaded && styles.ground]} />;
}

const styles = StyleSheet.create({ ground: { backgroundColor: '#ffffff' } });
