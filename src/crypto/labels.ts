/**
 * The labels that keep the keys of one purpose from serving another. They are part of every
 * stored and sent format: changing one makes all devices unable to read each other.
 */
import { utf8 } from './bytes';

export const SIGNED_PREKEY_LABEL = utf8('qm-spk');
export const AGREEMENT_LABEL = utf8('qm-x3dh-v1');
export const ROOT_LABEL = utf8('qm-ratchet-rk');
export const MESSAGE_LABEL = utf8('qm-ratchet-mk');
export const FILE_LABEL = utf8('qm-file-v1');
