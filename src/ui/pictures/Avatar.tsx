/**
 * The picture of a person, group or channel: the initials on a tinted square, covered by the photo
 * once it is there. Screen readers skip it; the row around it says the name.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { initials } from '#/model/people/people';
import type { PhotoRef } from '#/model/records';
import { useTheme } from '#/ui/theme/theme';
import { type AvatarLightness, avatar, colors } from '#/ui/theme/tokens';
import { AvatarPhoto } from './AvatarPhoto';

export interface AvatarProps {
  name: string;
  /** 0 to 359. */
  hue: number;
  size?: number;
  /** Adds the presence dot. */
  online?: boolean;
  /** The dark colours whatever the theme, for pictures on black. */
  dark?: boolean;
  photo?: PhotoRef;
}

/** The corner radius as a share of the size. */
export const AVATAR_CORNER = 0.34;

export const avatarColors = (hue: number, { bgL, fgL }: AvatarLightness) => ({
  fill: `hsl(${hue}, 65%, ${bgL}%)`,
  ink: `hsl(${hue}, 60%, ${fgL}%)`,
});

export const Avatar = memo(function Avatar(props: AvatarProps) {
  const { name, hue, size = 48, online, dark, photo } = props;
  const theme = useTheme();
  const c = dark ? colors.dark : theme.c;
  const { fill, ink } = avatarColors(hue, dark ? avatar.dark : theme.av);
  const square = { width: size, height: size, borderRadius: size * AVATAR_CORNER };
  return (
    <View aria-hidden style={{ width: size, height: size }}>
      <View style={[styles.fill, square, { backgroundColor: fill }]}>
        <Text
          allowFontScaling={false}
          numberOfLines={1}
          style={{ color: ink, fontSize: size * 0.36, fontWeight: '600' }}
        >
          {initials(name)}
        </Text>
      </View>
      {photo && <AvatarPhoto photo={photo} style={[styles.photo, square]} />}
      {online && <PresenceDot size={size} color={c.success} ring={c.surface} />}
    </View>
  );
});

export const dotSize = (size: number): number => Math.max(10, Math.round(size * 0.27));

function PresenceDot({ size, color, ring }: { size: number; color: string; ring: string }) {
  const dot = dotSize(size);
  return (
    <View
      style={[
        styles.dot,
        { width: dot, height: dot, borderRadius: dot / 2, backgroundColor: color },
        { borderColor: ring },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  fill: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  photo: { position: 'absolute', top: 0, left: 0 },
  dot: { position: 'absolute', right: -1, bottom: -1, borderWidth: 2.5 },
});
