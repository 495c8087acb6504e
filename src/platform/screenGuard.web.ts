/*
 * Has neither guard to offer, so callers must check each for null.
 */
import type { ScreenGuard } from './screenGuard.types';

export const screenGuard: ScreenGuard = { userCheck: null, privacy: null };
