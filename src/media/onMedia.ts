import { alpha } from '#/ui/theme/tokens';

/** Colours around and on top of pictures, the same in both themes. */
export const ON_MEDIA = { backdrop: '#000000', ink: '#ffffff', shade: alpha('#000000', 0.6) };
