/**
 * The state of the review before sending. Every picked file and rendered copy ends in exactly one
 * way: it is deleted here, or it is handed on by `send`.
 */
import { createStore, patch } from '#/base/store';
import type { ReviewedMedia } from '#/media/attach/types';
import { photoName, withoutExtension } from '#/media/files/fileNames';
import { discard } from '#/media/files/temporaryFiles';
import {
  canEditPhoto,
  FULL_CROP,
  indexAfterRemove,
  isEdited,
  noEdit,
  type PhotoEdit,
  turnPhoto,
} from '#/media/photos/photoEdit';
import { keepsSize } from '#/media/photos/preparePhoto';
import { bodyTooLong, MAX_UPLOAD } from '#/model/chats/limits';
import type { CropRect, RenderedImage } from '#/platform/imageRenderer.types';
import type { PickedAsset } from '#/platform/pickers.types';
import { photoPref } from '#/ui/prefs/photoPref';

export interface ReviewItem {
  key: string;
  asset: PickedAsset;
  edit: PhotoEdit;
  caption: string;
  /** The rendered copy of the current edit. */
  made?: RenderedImage;
}

export interface CropState {
  /** The item being cropped, and its photo turned but not cropped. */
  key: string;
  base: RenderedImage;
  crop: CropRect;
}

export interface ReviewState {
  /** Empty once the review has ended. */
  items: ReviewItem[];
  index: number;
  /** A rendering is running. */
  busy: boolean;
  cropping?: CropState;
}

export interface ReviewOptions {
  render(uri: string, edit: PhotoEdit, type?: string): Promise<RenderedImage>;
  onEditFailed(): void;
}

/** `maxBytes` is the chat's limit. It holds for what goes out at its own size. */
export function isTooBig({ made, asset }: ReviewItem, maxBytes = MAX_UPLOAD): boolean {
  if ((made?.size ?? asset.fileSize ?? 0) <= maxBytes) return false;
  const mime = made?.mime ?? asset.mimeType ?? 'image/jpeg';
  return asset.type === 'video' || keepsSize(mime, photoPref());
}

export const canEdit = ({ asset }: ReviewItem) =>
  asset.type !== 'video' && canEditPhoto(asset.mimeType ?? 'image/jpeg');

export const canSend = ({ items, busy }: ReviewState, maxBytes?: number) =>
  !busy &&
  !items.every((item) => isTooBig(item, maxBytes)) &&
  !items.some(({ caption }) => bodyTooLong(caption));

/** Whether closing would lose enough to ask first. */
export const hasUnsavedWork = ({ items }: ReviewState) =>
  items.length > 1 || items.some(({ caption, edit }) => caption.trim() !== '' || isEdited(edit));

function reviewed({ asset, made, caption }: ReviewItem): ReviewedMedia {
  if (!made) return { asset, caption: caption.trim() };
  const { uri, width, height, size: fileSize, mime: mimeType } = made;
  const hasName = withoutExtension(asset.fileName ?? '') !== '';
  const fileName = hasName ? photoName(asset.fileName!, mimeType) : undefined;
  return {
    asset: { type: 'image', uri, width, height, fileSize, mimeType, fileName },
    caption: caption.trim(),
  };
}

function discardFiles({ asset, made }: ReviewItem): void {
  void discard(asset);
  void discard(made);
}

export function createReview(assets: readonly PickedAsset[], options: ReviewOptions) {
  const state = createStore<ReviewState>({
    items: assets.map((asset, i) => ({
      key: `${i}-${asset.uri}`,
      asset,
      edit: noEdit,
      caption: '',
    })),
    index: 0,
    busy: false,
  });
  const shown = () => state.get().items[state.get().index];
  const find = (key: string) => state.get().items.find((item) => item.key === key);

  function update(key: string, part: Partial<ReviewItem>) {
    const items = state.get().items.map((item) => (item.key === key ? { ...item, ...part } : item));
    patch(state, { items });
  }

  /** Always from the picked file, so that repeated edits lose no quality. */
  async function render(item: ReviewItem, edit: PhotoEdit, use: (image: RenderedImage) => void) {
    patch(state, { busy: true });
    try {
      const image = await options.render(item.asset.uri, edit, item.asset.mimeType);
      if (find(item.key)) use(image);
      else await discard(image);
    } catch {
      if (find(item.key)) options.onEditFailed();
    } finally {
      patch(state, { busy: false });
    }
  }

  async function apply(item: ReviewItem, edit: PhotoEdit) {
    const use = (made?: RenderedImage) => {
      update(item.key, { edit, made });
      void discard(item.made);
    };
    if (isEdited(edit)) await render(item, edit, use);
    else use();
  }

  /** Runs the action on the shown item, unless a rendering is under way. */
  const whenIdle = (action: (item: ReviewItem) => unknown) => async () => {
    const item = shown();
    if (item && !state.get().busy) await action(item);
  };

  function leaveCrop() {
    void discard(state.get().cropping?.base);
    patch(state, { cropping: undefined });
  }

  /** Ends the review and gives its items. */
  function end(): ReviewItem[] {
    const { items } = state.get();
    leaveCrop();
    patch(state, { items: [], index: 0 });
    return items;
  }

  return {
    state,
    select: (index: number) => patch(state, { index }),
    setCaption: (key: string, caption: string) => update(key, { caption }),
    rotate: whenIdle((item) => apply(item, turnPhoto(item.edit))),
    remove: whenIdle((item) => {
      const { items, index } = state.get();
      const rest = items.filter((other) => other !== item);
      patch(state, { items: rest, index: indexAfterRemove(index, items.length) });
      discardFiles(item);
    }),
    openCrop: whenIdle((item) =>
      render(item, { turns: item.edit.turns }, (base) =>
        patch(state, { cropping: { key: item.key, base, crop: item.edit.crop ?? FULL_CROP } }),
      ),
    ),
    setCrop(crop: CropRect) {
      const { cropping } = state.get();
      if (cropping) patch(state, { cropping: { ...cropping, crop } });
    },
    async finishCrop() {
      const { cropping } = state.get();
      const item = cropping && find(cropping.key);
      leaveCrop();
      if (item) await apply(item, { turns: item.edit.turns, crop: cropping.crop });
    },
    leaveCrop,
    discardAll: () => end().forEach(discardFiles),
    /** Ends the review and gives what is to be sent; nothing while sending isn't possible. */
    send(maxBytes?: number): ReviewedMedia[] {
      if (!canSend(state.get(), maxBytes)) return [];
      const items = end();
      const sent = items.filter((item) => !isTooBig(item, maxBytes));
      for (const item of items) {
        if (!sent.includes(item)) discardFiles(item);
        else if (item.made) void discard(item.asset);
      }
      return sent.map(reviewed);
    },
  };
}

export type Review = ReturnType<typeof createReview>;
