/** Asks in which scope to clear a chat. After a failure it stays open for another try. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import type { ClearTarget } from './clearTarget';

/**
 * Has an entry for each scope a target can offer. "as const" keeps the keys and tones as literal
 * types, which t and the theme's colours are indexed with.
 */
const SCOPES = {
  device: {
    icon: 'devices',
    tone: 'accent',
    title: 'shared.clear.deviceTitle',
    description: 'shared.clear.deviceDesc',
    confirm: 'shared.clear.deviceConfirm',
  },
  everyone: {
    icon: 'people',
    tone: 'danger',
    title: 'shared.clear.everyoneTitle',
    description: 'shared.clear.everyoneDesc',
    confirm: 'shared.clear.everyoneConfirm',
  },
} as const;

/**
 * The chosen scope decides the marked card, the label of the confirm button and what target.run
 * gets. While that runs, the rows and Cancel are disabled, so the scope can't change under it.
 */
export function ClearChatSheet({ target, onClose }: { target: ClearTarget; onClose(): void }) {
  const t = useT();
  const { c } = useTheme();
  // The first scope offered is preselected, so the list must not be empty: SCOPES has no entry for
  // undefined. The value is only read on mounting, and a different target given later wouldn't
  // reset the choice.
  const [chosen, setChosen] = useState(target.scopes[0]!);
  const { run, busy, error } = useAction();
  // Closes the sheet only through onDone, after success. A failure sets the error, which replaces
  // the "irreversible" note in the footer, and the button can be pressed again with the same
  // scope.
  const confirm = () =>
    run(() => target.run(chosen), { onDone: onClose, errorText: () => t('shared.clear.failed') });
  return (
    <Sheet
      title={t('shared.clear.title')}
      sticky={busy}
      onClose={onClose}
      footer={
        <>
          <Muted aria-live="polite" tone={error ? 'danger' : 'fg-3'}>
            {error ?? t('shared.clear.irreversible')}
          </Muted>
          <ButtonRow>
            <Button
              variant="secondary"
              label={t('shared.clear.cancel')}
              disabled={busy}
              onPress={onClose}
            />
            <Button
              variant="danger"
              label={t(SCOPES[chosen].confirm)}
              busy={busy}
              onPress={confirm}
            />
          </ButtonRow>
        </>
      }
    >
      <AppText tone="fg-2" numberOfLines={2}>
        {t('shared.clear.intro', { name: target.name })}
      </AppText>
      <View role="radiogroup" aria-label={t('shared.clear.title')} style={styles.options}>
        {target.scopes.map((scope) => {
          const { icon, tone, title, description } = SCOPES[scope];
          // Only the chosen card takes on its scope's tone, in its border and its row: accent for
          // "device", danger for "everyone". The confirm button is in the danger variant for both.
          const isChosen = scope === chosen;
          return (
            <Card key={scope} flush style={isChosen && { borderColor: c[tone] }}>
              <ListRow
                radio
                icon={icon}
                tone={isChosen ? tone : undefined}
                title={t(title)}
                subtitle={t(description)}
                checked={isChosen}
                disabled={busy}
                onPress={() => setChosen(scope)}
              />
            </Card>
          );
        })}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ options: { gap: space.sm } });
