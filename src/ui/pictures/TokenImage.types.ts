/*
 * React Native's image props, with one `MediaSource` as the only source.
 */
import type { ImageProps } from 'react-native';
import type { MediaSource } from '#/net/types';

export interface TokenImageProps extends Omit<ImageProps, 'source' | 'src'> {
  source: MediaSource;
}
