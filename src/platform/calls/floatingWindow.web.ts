/*
 * Supplies null as the floating window, so callers must check for it.
 */
import type { FloatingWindow } from './floatingWindow.types';

export const floatingWindow: FloatingWindow | null = null;
