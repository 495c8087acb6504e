/*
 * Exports null as the picker, so callers must check first.
 */
import type { ContactPicker } from './contactPicker.types';

export const contactPicker: ContactPicker | null = null;
