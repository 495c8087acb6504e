/** The text of a message and its time, which follows the last line where there is room. */

import { StyleSheet, Text, View } from 'react-native';
import type { Upload } from '#/chat/attachments/upload';
import { LinkPreviewCard } from '#/chat/linkPreview/LinkPreviewCard';
import type { BubbleProps } from '#/chat/types';
import { useT } from '#/i18n/t';
import { chatMentionables } from '#/model/text/mentions';
import { useTextSizePx } from '#/ui/prefs/textSizePref';
import { MessageText } from '#/ui/richText/MessageText';
import { textLook } from '#/ui/richText/textLook';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { BubbleMeta, metaRoom } from './BubbleMeta';
import { bigEmojiPx } from './bigEmoji';
import type { BubbleLook } from './bubbleLook';
import type { TextParts } from './textParts';

export interface BubbleTextProps {
  bubble: BubbleProps;
  /** Undefined for a card without a caption. */
  parts?: TextParts;
  upload?: Upload;
  look: BubbleLook;
  hasReactions: boolean;
  onLinkMenu?(href: string): void;
  /** Something in the text is being scrolled sideways. */
  onScrolling(isScrolling: boolean): void;
}

/**
 * Puts up to three things below each other: the words or big emoji, a link preview, and the status
 * line. The status line is rendered even when there is no text, so a card without a caption still
 * shows its time.
 */
export function BubbleText(props: BubbleTextProps) {
  const { bubble, parts, upload, look, hasReactions, onLinkMenu } = props;
  const { m, starred, onRetry, onFailed } = bubble;
  const { c } = useTheme();
  const t = useT();
  const size = useTextSizePx();
  // A missing `parts` counts as 0 emoji, so a card without a caption is never treated as bare.
  const emoji = parts?.emoji ?? 0;
  const isBare = emoji > 0;
  // `metaRoom` only counts the time, the edited mark, the star and the ticks. The label of an
  // unopened message and the upload's text and button are wider than that, so they force the line
  // below the text, where it can wrap.
  const isInText = Boolean(parts?.fitsTime) && !isBare && !m.unopened && !upload;
  // Goes together with `isInText`: without these spaces the absolutely placed line would cover the
  // last words. For an own message, neither edited nor starred, the width is 30 + 21 = 51; at a
  // text size of 16 that gives 51 / 4 = 12.75, rounded up to 13 spaces.
  const end = isInText ? metaRoom(m, starred, t('mob.bubble.edited'), size) : undefined;
  return (
    <>
      {isBare ? (
        <BigEmoji text={m.text.trim()} px={bigEmojiPx(emoji, size)} isMine={m.from === 'me'} />
      ) : (
        parts && <Words {...props} parts={parts} size={size} end={end} />
      )}
      {m.linkPreview && !m.deleted && (
        <View style={styles.preview}>
          <LinkPreviewCard
            card={m.linkPreview}
            mine={m.from === 'me'}
            onLongPress={onLinkMenu && (() => onLinkMenu(m.linkPreview!.href))}
          />
        </View>
      )}
      <BubbleMeta
        m={m}
        starred={starred}
        upload={upload}
        color={isBare ? c['fg-3'] : look.metaInk}
        readColor={isBare ? c.accent : c['tick-read']}
        isInText={isInText}
        isRaised={hasReactions}
        onRetry={onRetry}
        onFailed={onFailed}
      />
    </>
  );
}

function Words({
  bubble,
  parts,
  size,
  end,
  onLinkMenu,
  onScrolling,
}: BubbleTextProps & { parts: TextParts; size: number; end?: string }) {
  const { m, chat, onOpenPart, onGrow } = bubble;
  const theme = useTheme();
  const isMine = m.from === 'me';
  // A deleted message has only its plain notice, so it skips the rich text with its links and
  // folding, but still needs `end` for the time.
  if (m.deleted) {
    return (
      <Text style={textLook(theme, isMine, size).aside}>
        {parts.text}
        {end}
      </Text>
    );
  }
  // The list of people is built only if the text contains an "@", which spares most rows the work.
  return (
    <MessageText
      blocks={parts.blocks}
      size={size}
      mine={isMine}
      people={parts.text.includes('@') ? chatMentionables(chat, true) : undefined}
      locked={chat.locked}
      fold
      end={end}
      onLinkMenu={onLinkMenu}
      onOpen={onOpenPart}
      onHold={onScrolling}
      onGrow={onGrow}
    />
  );
}

/**
 * Two emoji at a text size of 16 get 16 * 2.5 = 40 px and a line height of 52. The extra height
 * leaves room for glyphs that are taller than letters. The text is aligned by hand to the sender's
 * side, as there is no visible bubble to show whose it is.
 */
function BigEmoji({ text, px, isMine }: { text: string; px: number; isMine: boolean }) {
  const { c } = useTheme();
  const look = {
    color: c.fg,
    fontSize: px,
    lineHeight: Math.round(px * 1.3),
    textAlign: isMine ? 'right' : 'left',
  } as const;
  return <Text style={[styles.emoji, look]}>{text}</Text>;
}

const styles = StyleSheet.create({
  emoji: { letterSpacing: 1 },
  preview: { marginTop: space.xs, maxWidth: 360 },
});
