/**
 * Domain separation labels, which keep a key for one purpose from working for another. They are
 * part of the stored and sent formats: changing one makes existing devices unable to read new data.
 */
import { utf8 } from './bytes';

export const SIGNED_PREKEY_LABEL = utf8('qm-spk');
export const AGREEMENT_LABEL = utf8('qm-x3dh-v1');
export const ROOT_LABEL = utf8('qm-ratchet-rk');
export const MESSAGE_LABEL = utf8('qm-ratchet-mk');
export const FILE_LABEL = utf8('qm-file-v1');
export const BACKUP_LABEL = utf8('quelmor-backup-v1');
