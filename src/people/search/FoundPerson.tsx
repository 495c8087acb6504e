/** The card of a person whom the search has found. Pressing it starts the chat. */

import { useT } from '#/i18n/t';
import { formatPhone } from '#/model/people/contactInput';
import { hueOf } from '#/model/people/hue';
import { PEOPLE } from '#/model/people/people';
import { SaveToPhoneRow } from '#/people/discovery/SaveToPhoneRow';
import { AppText } from '#/ui/controls/AppText';
import { Card } from '#/ui/layout/Card';
import { PersonRow } from '#/ui/layout/PersonRow';
import type { Found } from './personSearch';

/**
 * The search result is spread into these props, so `value` is the text that was looked up, not
 * something read from the user's record.
 */
export interface FoundPersonProps extends Found {
  busy: boolean;
  /**
   * Set while there is no connection, as creating the chat needs the server.
   */
  disabled: boolean;
  onPress(): void;
}

export function FoundPerson({ user, value, busy, disabled, onPress }: FoundPersonProps) {
  const t = useT();
  // An empty name also gets the fallback, which `??` would let through.
  const name = user.name || t('mob.contacts.fallbackName');
  // Used twice: as the visible text, which gives way while busy, and in the row's label, which
  // keeps it throughout.
  const action = t('mob.contacts.startChat');
  return (
    <Card flush>
      <PersonRow
        person={{ name, hue: hueOf(user.id), photo: PEOPLE.get(user.id)?.photo }}
        subtitle={formatPhone(value)}
        label={`${name}, ${action}`}
        right={
          !busy && (
            <AppText weight="600" tone="accent">
              {action}
            </AppText>
          )
        }
        busy={busy}
        disabled={disabled}
        onPress={onPress}
      />
      <SaveToPhoneRow name={name} value={value} />
    </Card>
  );
}
