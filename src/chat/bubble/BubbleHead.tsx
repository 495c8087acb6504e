/** The top of a bubble: the sender's name, the forward mark and the quoted message. */

import { StyleSheet, View } from 'react-native';
import type { BubbleProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import { PEOPLE } from '#/model/people/people';
import { AppText } from '#/ui/controls/AppText';
import { HOLD_MS } from '#/ui/controls/hold';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { nameColor } from '#/ui/theme/nameColor';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { isNamed, senderOf } from './bubbleAccessibility';
import type { BubbleLook } from './bubbleLook';
import { ReplyQuote, UnknownReply } from './ReplyQuote';

/**
 * Used for a sender who is not in `PEOPLE` or has no hue. It is applied with `??`, so a hue of 0
 * is kept.
 */
const NO_HUE = 250;

export interface BubbleHeadProps {
  bubble: BubbleProps;
  /**
   * May differ from the look of the rest of the bubble: big emoji have no fill behind them, and
   * `Bubble` then passes the look of received messages.
   */
  look: BubbleLook;
  onHold?(): void;
}

/**
 * The fields are optional strings or flags, and `Boolean` reduces them to one answer. An empty
 * string counts as absent.
 */
export const hasHead = (bubble: BubbleProps): boolean =>
  isNamed(bubble) || Boolean(bubble.m.forwardedFrom || bubble.m.forwarded || bubble.m.replyTo);

/**
 * Name, forward mark and quote are decided independently, so any combination can appear. A bare
 * `forwarded` flag is ignored once the message is deleted. If `replied` is missing although
 * `replyTo` is set, `UnknownReply` takes the place of the quote.
 */
export function BubbleHead({ bubble, look, onHold }: BubbleHeadProps) {
  const { m, chat, replied, onQuote, onRevealReply } = bubble;
  return (
    <>
      {isNamed(bubble) && <SenderName bubble={bubble} onHold={onHold} />}
      {(m.forwardedFrom || (m.forwarded && !m.deleted)) && (
        <ForwardMark from={m.forwardedFrom} look={look} />
      )}
      {replied ? (
        <ReplyQuote
          replied={replied}
          chat={chat}
          look={look}
          onPress={onQuote}
          onLongPress={onHold}
        />
      ) : (
        m.replyTo && !m.deleted && <UnknownReply look={look} onReveal={onRevealReply} />
      )}
    </>
  );
}

/**
 * Not a separate accessibility element, since the bubble's label already contains the sender and
 * its actions include the profile. The name handles its own presses, so the long press is passed
 * on with the shared delay to open the same menu as elsewhere on the bubble.
 */
function SenderName({ bubble, onHold }: Pick<BubbleHeadProps, 'bubble' | 'onHold'>) {
  const { m, chat, onProfile } = bubble;
  const color = nameColor(useTheme(), PEOPLE.get(m.from)?.hue ?? NO_HUE, 'bubble');
  return (
    <Tap
      accessible={false}
      disabled={!onProfile}
      onPress={onProfile}
      onLongPress={onHold}
      delayLongPress={HOLD_MS}
      style={styles.name}
    >
      <AppText size="small" weight="600" style={{ color }}>
        {senderOf(m, chat)}
      </AppText>
    </Tap>
  );
}

/**
 * With a known source the text names it and the icon is dropped; without one, the icon and a
 * general label are shown.
 */
function ForwardMark({ from, look }: { from?: string; look: BubbleLook }) {
  const t = useT();
  return (
    <View style={styles.forwarded}>
      {!from && <Icon name="forward" size={13} color={look.metaInk} />}
      <AppText size="meta" style={[styles.italic, { color: look.metaInk }]}>
        {from ? t('mob.bubble.forwardedFrom', { name: from }) : t('shared.message.forwarded')}
      </AppText>
    </View>
  );
}

/**
 * `flex-start` keeps the pressable area of the name as wide as its text, instead of the whole
 * bubble.
 */
const styles = StyleSheet.create({
  name: { alignSelf: 'flex-start', maxWidth: '100%', borderRadius: radius.xs, overflow: 'hidden' },
  forwarded: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  italic: { fontStyle: 'italic' },
});
