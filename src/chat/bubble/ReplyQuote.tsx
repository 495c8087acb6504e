/** The message that this one replies to, in two lines above the text; a tap jumps to it. */

import { StyleSheet, View } from 'react-native';
import type { RowSummary } from '#/chat/types';
import { useT } from '#/i18n/t';
import { previewOf } from '#/model/messages/previewOf';
import type { MessageRow } from '#/model/records';
import { cut } from '#/model/text/cleanText';
import { AppText } from '#/ui/controls/AppText';
import { HOLD_MS } from '#/ui/controls/hold';
import { Tap } from '#/ui/controls/Tap';
import { radius, space } from '#/ui/theme/tokens';
import { senderOf } from './bubbleAccessibility';
import type { BubbleLook } from './bubbleLook';

/** More than fits on one line. Longer text would only cost time to lay out. */
const MAX_CHARACTERS = 160;

export interface ReplyQuoteProps {
  replied: MessageRow;
  chat: RowSummary;
  look: BubbleLook;
  onPress?(): void;
  /**
   * The quote handles its own presses, so the bubble's menu has to be passed in here as well.
   */
  onLongPress?(): void;
}

/**
 * The sender and preview are those of the quoted message, not of the one that holds the quote. The
 * label joins both with a hint about the jump, since the visible text doesn't mention it.
 */
export function ReplyQuote({ replied, chat, look, onPress, onLongPress }: ReplyQuoteProps) {
  const t = useT();
  const sender = senderOf(replied, chat);
  // Cutting comes first, so that the replacement runs over a short string even for a very long
  // message. Line breaks then become single spaces, as in "a\n\nb" to "a b"; otherwise the single
  // visible line could end at the first break.
  const preview = cut(previewOf(replied), MAX_CHARACTERS).replace(/\s+/g, ' ');
  return (
    <Tap
      role="button"
      feedback={look.feedback}
      disabled={!onPress}
      aria-label={`${sender}: ${preview}. ${t('mob.bubble.quoteJump')}`}
      onPress={onPress}
      onLongPress={onLongPress}
      delayLongPress={HOLD_MS}
      style={[styles.quote, look.quote]}
    >
      <AppText size="meta" weight="600" style={look.quoteName}>
        {sender}
      </AppText>
      <AppText size="small" numberOfLines={1} style={look.quoteText}>
        {preview}
      </AppText>
    </Tap>
  );
}

export interface UnknownReplyProps {
  look: BubbleLook;
  /** Fetches the message and shows it. */
  onReveal?(): void;
}

/**
 * Stands in for the quote when only the id of the replied message is known.
 */
export function UnknownReply({ look, onReveal }: UnknownReplyProps) {
  const t = useT();
  const text = (
    <AppText size="small" style={[styles.unknown, look.quoteText]}>
      {t('mob.bubble.replyUnknown')}
    </AppText>
  );
  // A plain view, so that a screen reader doesn't announce a button that does nothing. Both forms
  // use the same styles and look alike.
  if (!onReveal) return <View style={[styles.quote, look.quote]}>{text}</View>;
  return (
    <Tap
      role="button"
      feedback={look.feedback}
      onPress={onReveal}
      style={[styles.quote, look.quote]}
    >
      {text}
    </Tap>
  );
}

/**
 * Holds the measures only. `look.quote` is applied after `quote`, so it wins where both set a
 * property.
 */
const styles = StyleSheet.create({
  quote: {
    borderLeftWidth: 3,
    borderRadius: radius.sm,
    overflow: 'hidden',
    paddingVertical: space.xs,
    paddingLeft: space.sm,
    paddingRight: 10,
    marginTop: space.xxs,
    marginBottom: 5,
  },
  unknown: { fontStyle: 'italic' },
});
