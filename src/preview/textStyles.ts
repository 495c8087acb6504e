/** Text looks that documents and sheets share. */
import type { TextProps, TextStyle } from 'react-native';

export function decorationOf(underline = false, strike = false): TextStyle['textDecorationLine'] {
  if (underline) return strike ? 'underline line-through' : 'underline';
  return strike ? 'line-through' : 'none';
}

/** Where a cell's content stands between its top and its bottom. */
export const PLACEMENT = {
  top: { justifyContent: 'flex-start' },
  middle: { justifyContent: 'center' },
  bottom: { justifyContent: 'flex-end' },
} as const;

export const pressableText = (onPress: () => void): TextProps => ({ role: 'link', onPress });
