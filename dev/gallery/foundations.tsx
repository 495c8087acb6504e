/** The gallery's pictures, text sizes, colours and icons. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { iconShapes } from '#/ui/controls/iconPaths';
import { TextButton } from '#/ui/controls/TextButton';
import { Row } from '#/ui/layout/stacks';
import { Avatar } from '#/ui/pictures/Avatar';
import { Logo } from '#/ui/pictures/Logo';
import { PhotoZoom } from '#/ui/pictures/PhotoZoom';
import { useTheme } from '#/ui/theme/theme';
import { fontSize, radius, space } from '#/ui/theme/tokens';
import { Exhibit } from './Exhibit';

/**
 * The names serve as React keys too, so each may occur only once. Their order matters as well: the
 * first two are shown online, and the hue is 71 times the index, so the third gets 142.
 */
const NAMES = ['Rani Prameswari', 'Budi', 'ÉCole Ωmega', '山田 太郎', ''];

export function Pictures() {
  // `PhotoZoom` takes its target instead of a flag: a person opens it and null closes it, so the
  // flag is turned into one or the other below.
  const [isZoomed, setZoomed] = useState(false);
  return (
    <Exhibit title="Avatars and logo">
      <Row wrap>
        {NAMES.map((name, index) => (
          <Avatar key={name} name={name} hue={index * 71} online={index < 2} />
        ))}
      </Row>
      <Row wrap>
        {[20, 32, 64].map((size) => (
          <Avatar key={size} name="Rani Prameswari" hue={250} size={size} online />
        ))}
        <Avatar name="Rani Prameswari" hue={250} size={64} dark />
        <TextButton label="Zoom" onPress={() => setZoomed(true)} />
      </Row>
      <Row>
        <Logo size={72} />
        <Logo size={32} />
      </Row>
      <PhotoZoom
        target={isZoomed ? { name: 'Rani Prameswari', hue: 250 } : null}
        onClose={() => setZoomed(false)}
      />
    </Exhibit>
  );
}

/**
 * The three lists are read from the token objects themselves, so a new size, colour or icon
 * appears here without a change to this code. The colours come from the current theme and
 * therefore follow the light or dark switch. `Object.keys` is typed as plain strings, hence the
 * cast to `IconName[]`.
 */
export function Tokens() {
  const { c } = useTheme();
  return (
    <>
      <Exhibit title="Text sizes">
        <View>
          {Object.entries(fontSize).map(([name, size]) => (
            <AppText key={name} size={size}>{`${name} ${size}`}</AppText>
          ))}
        </View>
      </Exhibit>
      <Exhibit title="Colours" wide>
        <Row wrap>
          {Object.entries(c).map(([name, color]) => (
            <Sample key={name} name={name}>
              <View style={[styles.patch, { backgroundColor: color, borderColor: c.divider }]} />
            </Sample>
          ))}
        </Row>
      </Exhibit>
      <Exhibit title="Icons" wide>
        <Row wrap>
          {(Object.keys(iconShapes) as IconName[]).map((name) => (
            <Sample key={name} name={name}>
              <Icon name={name} size={24} />
            </Sample>
          ))}
        </Row>
      </Exhibit>
    </>
  );
}

/**
 * A caption under one colour or icon. It is kept to one line, so a name too long for the narrow
 * column is cut instead of making its cell taller.
 */
const Sample = ({ name, children }: { name: string; children: ReactNode }) => (
  <View style={styles.sample}>
    {children}
    <AppText size="micro" tone="fg-3" numberOfLines={1}>
      {name}
    </AppText>
  </View>
);

/**
 * `sample` centres its children, and an empty view would then have no width, so `patch` stretches
 * itself. Its border keeps a colour visible when it equals the box behind it.
 */
const styles = StyleSheet.create({
  sample: { width: 76, alignItems: 'center', gap: space.xs, paddingVertical: space.xs },
  patch: { alignSelf: 'stretch', height: 36, borderRadius: radius.sm, borderWidth: 1 },
});
