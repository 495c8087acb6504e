/** The ways in which the server can send the code, where there is more than one. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { FieldLabel } from '#/ui/fields/FieldLabel';
import { useTheme } from '#/ui/theme/theme';
import { channelName } from './signInTexts';

export interface ChannelChoiceProps {
  channels: readonly string[];
  chosen?: string;
  onChoose(channel: string): void;
}

export function ChannelChoice({ channels, chosen, onChoose }: ChannelChoiceProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={styles.choice}>
      <FieldLabel top={0}>{t('mob.auth.sendVia')}</FieldLabel>
      <View role="radiogroup" aria-label={t('mob.auth.sendVia')} style={styles.chips}>
        {channels.map((channel) => {
          const isChosen = channel === chosen;
          return (
            <Tap
              key={channel}
              role="radio"
              aria-checked={isChosen}
              onPress={() => onChoose(channel)}
              style={[
                styles.chip,
                {
                  borderColor: isChosen ? c.accent : c['line-strong'],
                  backgroundColor: isChosen ? c['accent-soft'] : c.surface,
                },
              ]}
            >
              <AppText weight="600" tone={isChosen ? 'accent-strong' : 'fg-2'}>
                {channelName(channel)}
              </AppText>
            </Tap>
          );
        })}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  choice: { marginTop: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    minHeight: 40,
    justifyContent: 'center',
    paddingHorizontal: 16,
    paddingVertical: 6,
    borderWidth: 1,
    borderRadius: 20,
    overflow: 'hidden',
  },
});
