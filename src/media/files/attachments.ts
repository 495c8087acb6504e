/** Opens, shares and saves a message's attachment, each through a copy that is removed afterwards. */
import { device } from '#/platform/device';
import { fileExport } from '#/platform/fileExport';
import { beforeOtherApp, pickFolder, saveInFolder, shareFile } from './exportFiles';
import { isAndroidPackage, safe, withExtension } from './fileNames';
import { localCopy } from './localCopy';
import { discardOnReturn } from './returnWatch';
import { discard } from './temporaryFiles';

/** From this API level on, adding to the gallery needs no permission. */
const SCOPED_GALLERY_API_LEVEL = 30;

export class PackageFileError extends Error {}

export class SavePermissionError extends Error {
  constructor() {
    super('photo library access refused');
  }
}

export type AttachmentAction = 'save' | 'share';

/** `locked`: the conversation protects its content. */
export function attachmentActions(
  kind: string | undefined,
  platform: string,
  locked = false,
): AttachmentAction[] {
  if (locked) return [];
  if (kind === 'image' || kind === 'video') return ['save', 'share'];
  if (kind !== 'file') return [];
  return platform === 'android' ? ['save', 'share'] : ['share'];
}

/** Shows the attachment in another app, or offers the share sheet when no app opens it. */
export async function openAttachment(mediaId: string, name: string): Promise<void> {
  // Shortening a name can uncover the ending of a package.
  if (isAndroidPackage(name) || isAndroidPackage(safe(name))) throw new PackageFileError();
  const copy = await localCopy(mediaId, name);
  await beforeOtherApp().catch(async (error) => {
    await discard(copy);
    throw error;
  });
  const watch = discardOnReturn(copy);
  if (!watch) return shareFile(copy, name);
  try {
    await fileExport.open(copy);
    watch.opened();
  } catch {
    watch.stop();
    await shareFile(copy, name);
  }
}

export async function shareAttachment(mediaId: string, name: string): Promise<void> {
  await shareFile(await localCopy(mediaId, name), name);
}

/** Rejects when the user refuses the permission that the gallery needs on older systems. */
export async function requireGallery(): Promise<void> {
  const needsPermission = device.apiLevel !== null && device.apiLevel < SCOPED_GALLERY_API_LEVEL;
  if (needsPermission && !(await fileExport.askGallery())) throw new SavePermissionError();
}

export async function saveToGallery(
  mediaId: string,
  name: string,
  kind: 'image' | 'video',
): Promise<void> {
  await requireGallery();
  const copy = await localCopy(mediaId, withExtension(name, kind));
  try {
    await fileExport.addToGallery(copy);
  } finally {
    await discard(copy);
  }
}

/** False when the user cancels the folder picker. */
export async function saveFileToFolder(mediaId: string, name: string): Promise<boolean> {
  const folder = await pickFolder();
  if (!folder) return false;
  const copy = await localCopy(mediaId, name);
  try {
    await saveInFolder(folder, copy);
    return true;
  } finally {
    await discard(copy);
  }
}
