/** The media review and the viewer, on pictures and videos that the developer picks. */
import { useState } from 'react';
import { formatBytes } from '#/i18n/formats';
import { attach } from '#/media/attach/attach';
import { sendReviewed } from '#/media/attach/sendMedia';
import type { AttachTarget } from '#/media/attach/types';
import { MediaPreview } from '#/media/review/MediaPreview';
import { ImageViewer } from '#/media/viewer/ImageViewer';
import { MAX_UPLOAD } from '#/model/chats/limits';
import type { MessageRow } from '#/model/records';
import type { PickedAsset } from '#/platform/pickers.types';
import { Button, ButtonRow } from '#/ui/controls/Button';

export function MediaGallery() {
  // Picked files waiting for review; undefined when there are none, which is also what closing the
  // preview sets.
  const [assets, setAssets] = useState<PickedAsset[]>();
  const [sent, setSent] = useState<MessageRow[]>([]);
  // The viewer's place in `sent`. -1 means closed: the button sets 0, the first row, and closing
  // puts -1 back.
  const [index, setIndex] = useState(-1);
  const target: AttachTarget = {
    review: setAssets,
    send() {},
    // Turns a reviewed file into a message row that exists in this component's state alone. A type
    // such as 'video/mp4' gives a video; whatever doesn't start with 'video/' counts as an image.
    // The row's id is the preview, or the file's name where there is no preview.
    sendFile({ name, type, size, preview }, text = '') {
      const row: MessageRow = {
        id: preview ?? name,
        from: 'me',
        kind: type.startsWith('video/') ? 'video' : 'image',
        day: 'Today',
        time: '10:42',
        mediaId: 'unknown',
        fileName: name,
        fileSize: formatBytes(size),
        text,
        preview,
      };
      // Appends through the updater, so that several files sent before the next render are all
      // kept.
      setSent((rows) => [...rows, row]);
      return true;
    },
  };
  return (
    <>
      <ButtonRow>
        <Button label="Review media" icon="image" onPress={() => attach('media', target)} />
        <Button
          variant="secondary"
          label={`View ${sent.length} reviewed`}
          disabled={sent.length === 0}
          onPress={() => setIndex(0)}
        />
      </ButtonRow>
      <MediaPreview
        assets={assets}
        maxBytes={MAX_UPLOAD}
        onSend={(items) => sendReviewed(items, target)}
        onClose={() => setAssets(undefined)}
      />
      <ImageViewer
        items={sent}
        index={index}
        onIndex={setIndex}
        onClose={() => setIndex(-1)}
        onShare={() => {}}
        onSave={async () => true}
      />
    </>
  );
}
