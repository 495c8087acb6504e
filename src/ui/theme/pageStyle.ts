/** Colours of what surrounds the app. On the phone the system draws that by itself. */
import type { ColorScheme } from '#/platform/appearance.types';
import type { Palette } from './tokens';

export function paintPage(_palette: Palette, _scheme: ColorScheme): void {}
