/** A link inside a text: a tap asks whether to open it, a long press opens the message's menu. */
import { Text } from 'react-native';
import { openLink } from '#/ui/links/links';
import type { LinkTextProps } from './LinkText.types';

export function LinkText({ link, style, onMenu, children }: LinkTextProps) {
  return (
    <Text
      role="link"
      suppressHighlighting
      style={style}
      onPress={() => void openLink(link)}
      onLongPress={onMenu && (() => onMenu(link.href))}
    >
      {children}
    </Text>
  );
}
