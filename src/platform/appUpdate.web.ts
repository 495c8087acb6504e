/*
 * Offers no updater in the browser; callers get null and must check for it.
 */
import type { AppUpdate } from './appUpdate.types';

export const appUpdate: AppUpdate | null = null;
