/** react-native-safe-area-context: a status bar and a navigation bar with three buttons. */
import { constants, INSETS, standIn, WINDOW } from '../harness/standIn';

const metrics = { insets: INSETS, frame: { x: 0, y: 0, ...WINDOW } };

export const safeArea = standIn({
  install: () => ({
    reactNative: { RNCSafeAreaContext: constants({ initialWindowMetrics: metrics }) },
    views: { RNCSafeAreaProvider: { onMount: (view) => view.emit('onInsetsChange', metrics) } },
  }),
});
