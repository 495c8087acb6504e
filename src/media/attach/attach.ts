/** Turns a choice in the attach sheet into messages of one chat. */
import { addressBook } from '#/platform/addressBook';
import { failed } from './alerts';
import { pasteClipboardImage, pickFile, pickMedia, takePhoto } from './pickActions';
import { shareContact } from './shareContact';
import { shareLocation } from './shareLocation';
import type { AttachKind, AttachTarget } from './types';

const ACTIONS: Record<AttachKind, (target: AttachTarget) => Promise<void>> = {
  media: pickMedia,
  camera: (target) => takePhoto(target, 'image'),
  video: (target) => takePhoto(target, 'video'),
  file: pickFile,
  location: shareLocation,
  clipboard: pasteClipboardImage,
  contact: shareContact,
};

/** Whether this device can do it, so that the sheet can leave out the rest. */
export const canAttach = (kind: AttachKind) => kind !== 'contact' || addressBook !== null;

/** Never rejects: a failure ends in an alert. */
export const attach = (kind: AttachKind, target: AttachTarget): Promise<void> =>
  ACTIONS[kind](target).catch(() => failed());
