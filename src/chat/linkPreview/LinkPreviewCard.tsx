/** The title, description and host of a linked page, in a bubble or above the composer. */
import { StyleSheet, View } from 'react-native';
import { bubbleLook } from '#/chat/bubble/bubbleLook';
import { useT } from '#/i18n/t';
import type { FetchedPreview } from '#/model/bodies/linkPreview';
import { splitLinks } from '#/model/text/links';
import { AppText } from '#/ui/controls/AppText';
import { HOLD_MS } from '#/ui/controls/hold';
import { IconButton } from '#/ui/controls/IconButton';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { openLink } from '#/ui/links/links';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * `onRemove` brings the close button with it; `mine` picks the colours of the user's own messages.
 */
export interface LinkPreviewCardProps {
  card: FetchedPreview & { host?: string };
  mine?: boolean;
  onLongPress?(): void;
  onRemove?(): void;
}

export function LinkPreviewCard({
  card,
  mine = false,
  onLongPress,
  onRemove,
}: LinkPreviewCardProps) {
  const t = useT();
  const look = bubbleLook(useTheme(), mine);
  // The address is parsed again, and only a recognised link can be opened. Without one, `link` is
  // undefined: the card still shows its text, but a tap does nothing.
  const link = splitLinks(card.href)[0]?.link;
  // The host taken from the address comes first, so the line shown matches the page that opens.
  // The card's own `host` fills in only when the address yields none.
  const host = link?.host ?? card.host ?? '';
  // The close button stands beside the pressable text and not within it, so removing the preview
  // doesn't open the page. The handler checks `link` again because its type still allows undefined
  // there.
  return (
    <View style={[styles.card, look.quote]}>
      <Tap
        role="link"
        feedback={look.feedback}
        aria-label={`${card.title}, ${host}`}
        disabled={!link}
        onPress={() => link && void openLink(link)}
        onLongPress={onLongPress}
        delayLongPress={HOLD_MS}
        style={styles.lines}
      >
        <AppText weight="600" numberOfLines={2} style={{ color: look.ink }}>
          {card.title}
        </AppText>
        {!!card.description && (
          <AppText size="small" numberOfLines={2} style={look.quoteText}>
            {card.description}
          </AppText>
        )}
        <AppText size="meta" numberOfLines={1} style={look.quoteText}>
          {host}
        </AppText>
      </Tap>
      {onRemove && (
        <IconButton icon="close" size={18} label={t('mob.linkPreview.remove')} onPress={onRemove} />
      )}
    </View>
  );
}

/**
 * Shown until the request ends. `aria-live` has a screen reader announce it without interrupting
 * what is being read.
 */
export function LinkPreviewLoading() {
  const t = useT();
  return (
    <View aria-live="polite" style={styles.loading}>
      <Spinner size={16} />
      <AppText size="small" tone="fg-2">
        {t('mob.linkPreview.loading')}
      </AppText>
    </View>
  );
}

/**
 * `lines` grows and shrinks from the natural width of its text. `flex: 1` would start from zero,
 * and a bubble that fits its content could then collapse around the card. `overflow` clips the
 * coloured edge to the rounded corners.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', borderLeftWidth: 4, borderRadius: radius.md, overflow: 'hidden' },
  lines: {
    flexGrow: 1,
    flexShrink: 1,
    minHeight: TOUCH,
    justifyContent: 'center',
    gap: space.xxs,
    padding: space.sm,
  },
  loading: { flexDirection: 'row', alignItems: 'center', gap: space.sm, padding: space.sm },
});
