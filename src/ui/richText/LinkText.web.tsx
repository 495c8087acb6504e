/**
 * A link inside a text, for browsers, where nested text has no long press. It is not an
 * anchor: the browser would open that without the question that names the host.
 */
import type { MouseEvent } from 'react';
import { Text, type TextProps } from 'react-native';
import { useHold } from '#/ui/controls/hold';
import { openLink } from '#/ui/links/links';
import type { LinkTextProps } from './LinkText.types';

export function LinkText({ link, style, onMenu, children }: LinkTextProps) {
  const open = () => void openLink(link);
  const hold = useHold(onMenu && (() => onMenu(link.href)));
  const keyboard = {
    tabIndex: 0,
    // Only the menu key: the right mouse button opens the whole message's menu.
    onContextMenu(event: MouseEvent<HTMLElement>) {
      if (!onMenu || !event.currentTarget.matches(':focus-visible')) return;
      event.preventDefault();
      event.stopPropagation();
      onMenu(link.href);
    },
  } as TextProps;
  return (
    <Text
      {...keyboard}
      {...hold.handlers}
      role="link"
      style={style}
      onPress={() => !hold.wasHeld() && open()}
    >
      {children}
    </Text>
  );
}
