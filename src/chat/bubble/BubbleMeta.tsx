/**
 * The status line of a bubble: star, "edited", the time and the delivery state. It follows the last
 * line of the text where there is room, and otherwise goes below it.
 */

import { StyleSheet, View } from 'react-native';
import { CancelUpload, type Upload, UploadText } from '#/chat/attachments/upload';
import { useT } from '#/i18n/t';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { space } from '#/ui/theme/tokens';
import { BUBBLE_SIDE, REACTION_ROOM } from './bubbleLook';
import { StatusMark } from './StatusMark';

export interface BubbleMetaProps {
  m: MessageRow;
  starred?: boolean;
  upload?: Upload;
  color: string;
  /** The colour of the ticks once the message has been read. */
  readColor: string;
  /** Positioned over the end of the text, in the space that `metaRoom` reserves. */
  isInText: boolean;
  /** Reactions overlap the bubble's lower edge, so the line moves up. */
  isRaised: boolean;
  onRetry?(): void;
  onFailed?(): void;
}

export function BubbleMeta(props: BubbleMetaProps) {
  const { m, starred, upload, color, isInText, isRaised, ...status } = props;
  const t = useT();
  const isEdited = m.edited && !m.deleted;
  return (
    <View style={isInText ? [styles.inText, isRaised && styles.raised] : styles.below}>
      {starred && (
        <View role="img" aria-label={t('shared.star.label')}>
          <Icon name="starFilled" size={11} color={color} />
        </View>
      )}
      <AppText size="caption" cap="chrome" style={[styles.time, { color }]}>
        {isEdited ? `${t('mob.bubble.edited')}  ${m.time}` : m.time}
      </AppText>
      {upload && <UploadText {...upload} color={color} />}
      {m.from === 'me' && <StatusMark m={m} color={color} {...status} />}
      {upload?.onCancel && <CancelUpload color={color} onPress={upload.onCancel} />}
    </View>
  );
}

const NO_BREAK_SPACE = '\u00a0';
/** The smallest width of that space in common fonts, as a fraction of the font size. */
const SPACE_WIDTH = 0.25;
const TIME_PX = 30;
const LETTER_PX = 5.8;
const STATUS_PX = 21;
const STAR_PX = 15;

/** Spaces as wide as the status line. Appended to the text, they reserve room for it. */
export function metaRoom(
  m: MessageRow,
  starred: boolean | undefined,
  edited: string,
  size: number,
): string {
  const px =
    TIME_PX +
    (m.edited && !m.deleted ? (edited.length + 1) * LETTER_PX : 0) +
    (starred ? STAR_PX : 0) +
    (m.from === 'me' ? STATUS_PX : 0);
  return ` ${NO_BREAK_SPACE.repeat(Math.ceil(px / (size * SPACE_WIDTH)))}`;
}

const line = { flexDirection: 'row', alignItems: 'center', gap: space.xs } as const;
const styles = StyleSheet.create({
  below: { ...line, flexWrap: 'wrap', justifyContent: 'flex-end', marginTop: space.xxs },
  inText: { ...line, position: 'absolute', right: BUBBLE_SIDE, bottom: 6 },
  raised: { bottom: 6 + REACTION_ROOM },
  time: { fontVariant: ['tabular-nums'] },
});
