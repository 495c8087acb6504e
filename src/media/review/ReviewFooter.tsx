/** The lower part of the review: thumbnails, caption and send, or the buttons of the crop box. */
import { Image, ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { ON_MEDIA } from '#/media/onMedia';
import { FULL_CROP } from '#/media/photos/photoEdit';
import { MAX_BODY, wholeMb } from '#/model/chats/limits';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { selectedState } from '#/ui/controls/selectedState';
import { Tap } from '#/ui/controls/Tap';
import { Notice } from '#/ui/feedback/Notice';
import { GrowingField } from '#/ui/fields/GrowingField';
import { WhileRoomy } from '#/ui/frame/WhileRoomy';
import { useTheme } from '#/ui/theme/theme';
import { FONT_CAP, fontSize, radius, space, TOUCH } from '#/ui/theme/tokens';
import { canSend, isTooBig, type Review, type ReviewItem, type ReviewState } from './review';

const THUMBNAIL = 54;
/**
 * The caption field grows with its text from `TOUCH` up to this height.
 */
const MAX_CAPTION_HEIGHT = 120;

/**
 * Reset only widens the rectangle to the full picture and stays in the crop box. The edit is made
 * when `finishCrop` runs, and a full crop without turns then leaves the picked photo as it was.
 */
export function CropFooter({ review }: { review: Review }) {
  const t = useT();
  return (
    <View style={styles.footer}>
      <AppText size="small" tone="fg-2" style={styles.hint}>
        {t('mob.media.cropHint')}
      </AppText>
      <View style={styles.row}>
        <Button
          variant="secondary"
          label={t('mob.media.cropReset')}
          onPress={() => review.setCrop(FULL_CROP)}
          style={styles.reset}
        />
        <Button label={t('mob.media.cropDone')} onPress={review.finishCrop} style={styles.done} />
      </View>
    </View>
  );
}

export interface SendFooterProps {
  review: Review;
  state: ReviewState;
  item: ReviewItem;
  /**
   * In bytes; the notice shows it in whole megabytes through `wholeMb`.
   */
  maxBytes: number;
  onSend(): void;
}

/**
 * The notice concerns the shown item alone, whereas the send button depends on the whole state
 * through `canSend`. Captions are stored under the item's key, so each item keeps its own when
 * another is selected. Enter calls `onSend` without asking `canSend`, which is why the caller has
 * to cope with there being nothing to send.
 */
export function SendFooter({ review, state, item, maxBytes, onSend }: SendFooterProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={styles.footer}>
      {isTooBig(item, maxBytes) && (
        <WhileRoomy>
          <Notice tone="danger">{t('mob.media.tooBig', { mb: wholeMb(maxBytes) })}</Notice>
        </WhileRoomy>
      )}
      {state.items.length > 1 && (
        <WhileRoomy>
          <Thumbnails {...state} maxBytes={maxBytes} onSelect={review.select} />
        </WhileRoomy>
      )}
      <View style={styles.row}>
        <GrowingField
          value={item.caption}
          onChangeText={(caption) => review.setCaption(item.key, caption)}
          onEnter={onSend}
          maxLength={MAX_BODY}
          placeholder={t('mob.media.caption')}
          aria-label={t('mob.media.caption')}
          placeholderTextColor={c['fg-3']}
          selectionColor={c.accent}
          maxFontSizeMultiplier={FONT_CAP.ui}
          minHeight={TOUCH}
          maxHeight={MAX_CAPTION_HEIGHT}
          style={[styles.caption, { color: c.fg, backgroundColor: c.inset }]}
        />
        <IconButton
          icon="arrowUp"
          label={t('mob.media.send')}
          feedback="onFill"
          color={c['accent-fg']}
          disabled={!canSend(state, maxBytes)}
          onPress={onSend}
          style={{ backgroundColor: c.accent }}
        />
      </View>
    </View>
  );
}

/**
 * Extends the state because `SendFooter` spreads all of it into the strip.
 */
interface ThumbnailsProps extends ReviewState {
  maxBytes: number;
  onSelect(index: number): void;
}

/**
 * Lets the user switch between the items. One that is too big is dimmed but can still be tapped,
 * since selecting it is how its notice is shown and how it can be removed.
 */
function Thumbnails({ items, index, maxBytes, onSelect }: ThumbnailsProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <ScrollView horizontal keyboardShouldPersistTaps="handled" contentContainerStyle={styles.strip}>
      {items.map((item, i) => {
        // A video gets a play icon on the plain background, because `Image` can't draw a video's
        // address. A photo shows its edited copy once there is one, and the picked file until
        // then.
        const isVideo = item.asset.type === 'video';
        // The label joins the kind with the position, so the second of three photos is read out as
        // a photo with i 2 and n 3.
        const kind = t(isVideo ? 'mob.media.video' : 'mob.media.photo');
        return (
          <Tap
            key={item.key}
            role="button"
            aria-label={`${kind}, ${t('mob.media.item', { i: i + 1, n: items.length })}`}
            {...selectedState(i === index)}
            onPress={() => onSelect(i)}
            style={[
              styles.thumbnail,
              { backgroundColor: c.inset },
              isTooBig(item, maxBytes) && styles.dimmed,
            ]}
          >
            {isVideo ? (
              <Icon name="play" color={ON_MEDIA.ink} />
            ) : (
              <Image
                source={{ uri: (item.made ?? item.asset).uri }}
                resizeMethod="resize"
                fadeDuration={0}
                style={StyleSheet.absoluteFill}
              />
            )}
            {i === index && <View style={styles.frame} />}
          </Tap>
        );
      })}
    </ScrollView>
  );
}

/**
 * The `row` aligns to its end, so the send button stays at the bottom while the caption grows.
 * `reset` and `done` share spare width one to two: of 30 spare units they get 10 and 20.
 * `overflow` on the thumbnail cuts the picture to the rounded corners, and the `frame` is laid
 * over the picture, so selecting an item doesn't shift the strip.
 */
const styles = StyleSheet.create({
  footer: {
    width: '100%',
    maxWidth: 720,
    alignSelf: 'center',
    gap: space.md,
    padding: space.md,
    paddingBottom: space.xs,
  },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: space.sm },
  hint: { textAlign: 'center' },
  reset: { flexGrow: 1, flexShrink: 1 },
  done: { flexGrow: 2, flexShrink: 1 },
  caption: {
    flex: 1,
    borderRadius: radius.xl,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    fontSize: fontSize.input,
    lineHeight: 20,
  },
  strip: { gap: space.sm },
  thumbnail: {
    width: THUMBNAIL,
    height: THUMBNAIL,
    borderRadius: radius.sm,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  frame: {
    ...StyleSheet.absoluteFill,
    borderRadius: radius.sm,
    borderWidth: 2,
    borderColor: ON_MEDIA.ink,
  },
  dimmed: { opacity: 0.4 },
});
