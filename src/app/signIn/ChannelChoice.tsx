/** The ways in which the server can send the code, where there is more than one. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { FieldLabel } from '#/ui/fields/FieldLabel';
import { space } from '#/ui/theme/tokens';
import { channelName } from './signInTexts';

export interface ChannelChoiceProps {
  /**
   * Shown in this order. Each value is also the React key, so it must not occur twice.
   */
  channels: readonly string[];
  /**
   * While undefined, no chip is on.
   */
  chosen?: string;
  onChoose(channel: string): void;
}

/**
 * Keeps no choice of its own: a tap only reports the channel, and the chip turns on once the
 * caller passes it back as `chosen`. It doesn't check how many channels there are, so the caller
 * decides whether to show it.
 */
export function ChannelChoice({ channels, chosen, onChoose }: ChannelChoiceProps) {
  const t = useT();
  return (
    <View style={styles.choice}>
      <FieldLabel top={0}>{t('mob.auth.sendVia')}</FieldLabel>
      <ChipRow role="radiogroup" label={t('mob.auth.sendVia')}>
        {channels.map((channel) => (
          <Chip
            key={channel}
            role="radio"
            label={channelName(channel)}
            on={channel === chosen}
            onPress={() => onChoose(channel)}
          />
        ))}
      </ChipRow>
    </View>
  );
}

const styles = StyleSheet.create({ choice: { marginTop: space.sm } });
