/** The full-screen review of picked photos and videos: caption, turn, crop, remove, then send. */
import { useEffect, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from '#/base/store';
import { t as translate, useT } from '#/i18n/t';
import type { ReviewedMedia } from '#/media/attach/types';
import { MediaWindow } from '#/media/MediaWindow';
import { ON_MEDIA } from '#/media/onMedia';
import { renderPhoto } from '#/media/photos/imageShrink';
import { keepPlace } from '#/media/photos/keepPlace';
import type { PickedAsset } from '#/platform/pickers.types';
import { AppText } from '#/ui/controls/AppText';
import type { IconName } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { isMistakenPress } from '#/ui/controls/mistakenPress';
import { Spinner } from '#/ui/controls/Spinner';
import { HeaderWhileRoomy } from '#/ui/frame/WhileRoomy';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { space } from '#/ui/theme/tokens';
import { CropBox } from './CropBox';
import { CropFooter, SendFooter } from './ReviewFooter';
import { ReviewStage } from './ReviewStage';
import {
  canEdit,
  createReview,
  hasUnsavedWork,
  type Review,
  type ReviewOptions,
  type ReviewState,
} from './review';

export interface MediaPreviewProps {
  /** The review owns these files until it hands them to `onSend`. None hides it. */
  assets?: readonly PickedAsset[];
  /** The largest file that the chat takes. */
  maxBytes: number;
  /**
   * Gets the files of the sent items along with them; the review no longer deletes these.
   * `onClose` follows directly.
   */
  onSend(items: ReviewedMedia[]): void;
  onClose(): void;
}

/** Edits one of the picked photos, which `createReview` names by its address. */
const editorOf =
  (assets: readonly PickedAsset[]): ReviewOptions['render'] =>
  async (uri, ...edit) => {
    // `edit` holds the remaining arguments of `render`, the edit and the type, and is passed on as
    // it is.
    const copy = await renderPhoto(uri, ...edit);
    // Looks the asset up by address, since `keepPlace` needs the picked asset and `render` is told
    // only the address. Without a match, the address alone stands in for it.
    return keepPlace(copy, assets.find((asset) => asset.uri === uri) ?? { uri });
  };

/**
 * Runs outside of rendering, where the `useT` hook can't be called, hence the plain `translate`.
 */
const onEditFailed = () => toast(translate('mob.media.editFailed'));

/**
 * Holds one review for each `assets` array. A caller must pass the same array on every render: a
 * new one, even with equal contents, starts a new review and discards the files of the old. The
 * stage is keyed by item, so that changing items starts afresh, while an edit of the same item
 * keeps the old picture until the new one has loaded.
 */
export function MediaPreview({ assets, maxBytes, onSend, onClose }: MediaPreviewProps) {
  const t = useT();
  const review = useMemo(
    () => createReview(assets ?? [], { render: editorOf(assets ?? []), onEditFailed }),
    [assets],
  );
  // Also covers a review that is replaced by another one, or that ends with its account.
  useEffect(() => review.discardAll, [review]);
  const state = useStore(review.state);
  const { items, index, busy, cropping } = state;
  const item = items[index];
  // Must stay below the hooks, which React needs in the same order on every render. It covers a
  // preview without assets and a review that has run empty.
  if (!item) return null;

  async function close() {
    // The back action arrives here too, where no disabled button holds it off, so a running
    // rendering has to be checked again.
    if (busy) return;
    // While cropping, going back leaves only the crop box and the review stays open.
    if (cropping) return review.leaveCrop();
    const [title, body] = [t('mob.media.discardTitle'), t('mob.media.discardBody')];
    const ask = () => confirmAsk(title, body, t('mob.media.discard'), { destructive: true });
    // The question is put only when there is work to lose, as `&&` skips `ask` otherwise.
    if (hasUnsavedWork(state) && !(await ask())) return;
    // Another review may have taken this one's place while the question was open.
    if (review.state.get().items.length === 0) return;
    review.discardAll();
    onClose();
  }

  function send() {
    // Items above `maxBytes` are left out. An empty result, as during a rendering, keeps the
    // preview open. The `discardAll` that runs when the preview goes away spares the files
    // returned here.
    const sent = review.send(maxBytes);
    if (sent.length === 0) return;
    // The composer's microphone appears under the finger.
    isMistakenPress('review');
    onSend(sent);
    onClose();
  }

  // Counts from one for the reader: index 0 of three items gives i 1 and n 3.
  const label = t('mob.media.item', { i: index + 1, n: items.length });
  return (
    <MediaWindow label={label} onBack={close}>
      <TopBar review={review} state={state} onClose={close} />
      <View style={styles.stage}>
        {cropping ? (
          <CropBox base={cropping.base} crop={cropping.crop} onChange={review.setCrop} />
        ) : (
          <ReviewStage key={item.key} item={item} label={label} />
        )}
        {busy && (
          <View style={styles.busy}>
            <Spinner size={40} color={ON_MEDIA.ink} />
          </View>
        )}
      </View>
      {cropping ? (
        <CropFooter review={review} />
      ) : (
        <SendFooter {...{ review, state, item, maxBytes }} onSend={send} />
      )}
    </MediaWindow>
  );
}

/**
 * Rotate and crop appear only for an item that can be edited, remove only while several are left.
 * None of these shows during a crop, which leaves just the close button.
 */
function TopBar({
  review,
  state,
  onClose,
}: {
  review: Review;
  state: ReviewState;
  onClose(): void;
}) {
  const t = useT();
  const { items, index, busy, cropping } = state;
  // The item is there, because `MediaPreview` renders nothing without one.
  const isEditable = !cropping && canEdit(items[index]!);
  // Every button is disabled while a rendering runs, so that a second edit can't be asked for
  // meanwhile.
  const button = (icon: IconName, label: string, onPress: () => void) => (
    <IconButton icon={icon} label={label} color={ON_MEDIA.ink} disabled={busy} onPress={onPress} />
  );
  return (
    <HeaderWhileRoomy style={styles.bar}>
      {button('close', t('mob.media.close'), onClose)}
      <AppText size="lead" weight="600" aria-live="polite" style={styles.title}>
        {items.length > 1 ? t('mob.media.count', { i: index + 1, n: items.length }) : ''}
      </AppText>
      {isEditable && button('rotate', t('mob.media.rotate'), review.rotate)}
      {isEditable && button('crop', t('mob.media.crop'), review.openCrop)}
      {!cropping && items.length > 1 && button('trash', t('mob.media.remove'), review.remove)}
    </HeaderWhileRoomy>
  );
}

/**
 * The `busy` layer takes no touches; what blocks actions during a rendering is the `busy` state,
 * not the spinner's cover.
 */
const styles = StyleSheet.create({
  bar: { height: 56, flexDirection: 'row', alignItems: 'center', paddingHorizontal: space.xs },
  title: { flex: 1, paddingHorizontal: space.sm },
  stage: { flex: 1 },
  busy: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
});
