/*
 * The props shared by both versions of `LinkText`, native and browser, so that callers can treat
 * them alike.
 */
import type { StyleProp, TextStyle } from 'react-native';
import type { ParsedLink } from '#/model/text/links';

export interface LinkTextProps {
  link: ParsedLink;
  style: StyleProp<TextStyle>;
  /** A long press. */
  onMenu?(href: string): void;
  children?: string;
}
