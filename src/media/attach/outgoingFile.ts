/** Wraps a local file for the engine, together with the clean-up that runs when the engine is done. */
import type { OutgoingFile } from '#/engine/liveChats.types';
import { discard, discardLater } from '#/media/files/temporaryFiles';
import { cacheFiles } from '#/platform/cacheFiles';

/** A picture's bubble goes on showing the local file for a while after it was sent. */
const IMAGE_RELEASE_MS = 600_000;

export interface FileDetails {
  uri: string;
  name: string;
  type: string;
  /** Used when the file system doesn't know the size. */
  size?: number;
  /** The sending bubble shows the file itself. */
  hasPreview?: boolean;
}

function release(uri: string, hasPreview = false): void {
  if (hasPreview) discardLater(uri, IMAGE_RELEASE_MS);
  else void discard(uri);
}

export function outgoingFile(details: FileDetails): OutgoingFile {
  const { uri, name, type, hasPreview } = details;
  return {
    body: { uri },
    name,
    type,
    size: cacheFiles.info(uri)?.size || details.size || 0,
    ...(hasPreview && { preview: uri }),
    release: () => release(uri, hasPreview),
  };
}
