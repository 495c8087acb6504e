/** react-native-svg. */
import { standIn } from '../harness/standIn';

/**
 * Both modules are present but empty, so they offer no methods.
 */
export const svg = standIn({
  install: () => ({ reactNative: { RNSVGRenderableModule: {}, RNSVGSvgViewModule: {} } }),
});
