/** A round button that stays readable on top of any picture. */
import { StyleSheet } from 'react-native';
import { ON_MEDIA } from '#/media/onMedia';
import { IconButton, type IconButtonProps } from '#/ui/controls/IconButton';

export function StageButton({ style, ...rest }: IconButtonProps) {
  return (
    <IconButton color={ON_MEDIA.ink} feedback="onFill" {...rest} style={[styles.disc, style]} />
  );
}

const styles = StyleSheet.create({ disc: { backgroundColor: ON_MEDIA.shade } });
