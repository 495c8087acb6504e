/** Chooses the type of a new space, and explains the chosen one. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { SpaceType } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { Label, Muted } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';
import { spaceIcon } from '#/ui/pictures/SpaceAvatar';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * Draws one radio tile for each type in this list, in this order, and below them a help text for
 * the chosen one. It keeps no state: a tap calls onChange, and the mark moves only when the parent
 * passes the new value back. A new type needs an entry here, and texts for its name and its help.
 */
const TYPES: readonly SpaceType[] = ['notes', 'ledger', 'draw', 'form'];

export interface SpaceTypePickerProps {
  value: SpaceType;
  onChange(type: SpaceType): void;
}

export function SpaceTypePicker({ value, onChange }: SpaceTypePickerProps) {
  const t = useT();
  const { c } = useTheme();
  const label = t('mob.space.new.typeLabel');
  // Only colours differ between a chosen tile and the others. The border has the same width in
  // both, so choosing moves nothing.
  const chosen = { borderColor: c.accent, backgroundColor: c['accent-soft'] };
  return (
    <Stack gap="sm">
      <Label>{label}</Label>
      <View role="radiogroup" aria-label={label} style={styles.tiles}>
        {TYPES.map((type) => {
          const tone = type === value ? 'accent' : 'fg';
          const name = t(`mob.space.new.type.${type}`);
          return (
            <Tap
              key={type}
              role="radio"
              aria-label={name}
              aria-checked={type === value}
              onPress={() => onChange(type)}
              style={[styles.tile, type === value ? chosen : { borderColor: c['line-strong'] }]}
            >
              <Icon name={spaceIcon(type)} color={c[tone]} />
              <AppText weight="600" tone={tone} style={styles.name}>
                {name}
              </AppText>
            </Tap>
          );
        })}
      </View>
      <Muted aria-live="polite">{t(`mob.space.new.typeHelp.${value}`)}</Muted>
    </Stack>
  );
}

/**
 * A basis of 40% puts two tiles in a row, as a third would need 120%, and flexGrow fills the rest
 * of the width. Four tiles make two rows of two.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: space.sm },
  tile: {
    flexBasis: '40%',
    flexGrow: 1,
    alignItems: 'center',
    gap: space.xs,
    padding: space.md,
    borderWidth: 1,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  name: { textAlign: 'center' },
});
