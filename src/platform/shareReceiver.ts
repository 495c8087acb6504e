/** Shares from other apps on the phone. Shared files are moved into a temporary folder of ours. */
import Constants from 'expo-constants';
import {
  clearSharedPayloads,
  getResolvedSharedPayloadsAsync,
  getSharedPayloads,
  type SharePayload,
} from 'expo-sharing';
import { appLife } from './appLife';
import { cacheFiles } from './cacheFiles';
import { isForeignContent } from './foreignContent';
import type { ReceivedFile, ReceivedShare, ShareReceiver } from './shareReceiver.types';

const OWN_PACKAGE = Constants.expoConfig?.android?.package ?? '';
/** A share can be taken just before its link arrives. */
const SAME_SHARE_MS = 2000;

/** The link of a share has arrived since the last read. */
let isAnnounced = false;
/** A link that starts the app arrives without an event, so the first read asks for it. */
let isStartLinkDue = true;
let takenAt = 0;

const isShareLink = (url: string | null) => url?.includes('://expo-sharing') === true;

const addressesOf = (payloads: SharePayload[]) =>
  JSON.stringify(payloads.map(({ value }) => value));

async function readStartLink(): Promise<void> {
  if (!isStartLinkDue) return;
  isStartLinkDue = false;
  // If the system can't tell, only a share that the library drops goes unnoticed.
  if (isShareLink(await appLife.initialLink().catch(() => null))) isAnnounced = true;
}

async function takeFiles(): Promise<ReceivedFile[]> {
  const folder = `cache/qm-share-${Date.now().toString(36)}`;
  const received: ReceivedFile[] = [];
  try {
    for (const payload of await getResolvedSharedPayloadsAsync()) {
      // Checked again, because a second share may have replaced the one that was looked at.
      if (!isForeignContent(payload.value, OWN_PACKAGE)) throw new Error('refused shared address');
      const copy = payload.contentUri?.replace(/^file:\/+/, 'file:///');
      if (!copy || !cacheFiles.info(copy)) throw new Error('a shared file could not be copied');
      // One level down, so that discarding one file doesn't take the shared folder with it.
      const { uri, size } = await cacheFiles.move(copy, `${folder}/${received.length}/file`);
      const { contentMimeType: mimeType, originalName: fileName } = payload;
      received.push({ path: uri, size, mimeType, fileName });
    }
  } catch (error) {
    await cacheFiles.remove(folder);
    throw error;
  }
  return received;
}

async function read(): Promise<ReceivedShare | null> {
  await readStartLink();
  const payloads = getSharedPayloads();
  const [first] = payloads;
  const isMissing = isAnnounced && Date.now() - takenAt > SAME_SHARE_MS;
  isAnnounced = false;
  // The library drops some shares, such as a single plain-text file. The user must hear of it.
  if (!first && isMissing) throw new Error('the share arrived empty');
  if (!first) return null;
  try {
    const isText = payloads.length === 1 && first.mimeType === 'text/plain';
    // Resolving a link would fetch it, so text and links are taken as they are.
    if (isText && !first.value.startsWith('content://')) {
      return { [first.shareType === 'url' ? 'webUrl' : 'text']: first.value, files: [] };
    }
    if (!payloads.every(({ value }) => isForeignContent(value, OWN_PACKAGE))) {
      throw new Error('refused shared address');
    }
    return { files: await takeFiles() };
  } finally {
    takenAt = Date.now();
    // Another share may have arrived while the files were copied. The next read takes it.
    if (addressesOf(getSharedPayloads()) === addressesOf(payloads)) clearSharedPayloads();
  }
}

/** The link and the return to the foreground both announce a share; the later read finds nothing. */
let lastRead: Promise<ReceivedShare | null> = Promise.resolve(null);

export const shareReceiver: ShareReceiver | null = {
  take() {
    lastRead = lastRead.then(read, read);
    return lastRead;
  },
  ignoreStartLink() {
    isStartLinkDue = false;
  },
  onArrival(listener) {
    const offLink = appLife.onLink((url) => {
      if (!isShareLink(url)) return;
      isAnnounced = true;
      listener();
    });
    const offState = appLife.onState((state) => state === 'active' && listener());
    return () => {
      offLink();
      offState();
    };
  },
};
