/*
 * There is no receiver here, so callers must handle null.
 */
import type { ShareReceiver } from './shareReceiver.types';

export const shareReceiver: ShareReceiver | null = null;
