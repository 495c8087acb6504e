/** A shared place: its name, its coordinates and a button that opens it in a map. */
import { t, useT } from '#/i18n/t';
import { coordsText } from '#/model/bodies/locationBody';
import { Icon } from '#/ui/controls/Icon';
import { openPlace } from '#/ui/links/openPlace';
import { CardButton } from './CardButton';
import type { CardProps, MessageCard } from './messageCard';
import { ShareCard } from './ShareCard';

function LocationCard({ bubble, look, onMenu }: CardProps) {
  const t = useT();
  const place = bubble.m.location;
  if (!place) return null;
  // The coordinates appear as the card's line and again in the button's label, which a screen
  // reader reads without the card's title.
  const coords = coordsText(place);
  const open = t('shared.share.openMap');
  return (
    <ShareCard
      look={look}
      picture={<Icon name="place" size={22} color={look.accent} />}
      title={place.label || t('shared.share.location')}
      lines={[coords]}
    >
      <CardButton
        look={look}
        role="link"
        text={open}
        aria-label={`${t('mob.bubble.locationLabel', { coords })}. ${open}`}
        onPress={() => openPlace(place)}
        onLongPress={onMenu}
      />
    </ShareCard>
  );
}

/**
 * Unlike the contact card, this one leaves the slot alone: opening a place needs only the message,
 * no state of the card. Without a location the action is undefined.
 */
export const locationCard: MessageCard = {
  Content: LocationCard,
  primaryAction: ({ m: { location } }) =>
    location && { label: t('shared.share.openMap'), run: () => openPlace(location) },
};
