/*
 * Gives callers null, so each use needs a check such as `?.`.
 */
import type { Notifications } from './notifications.types';

export const notifications: Notifications | null = null;
