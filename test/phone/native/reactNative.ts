/** React Native's own modules. */
import { constants, standIn, WINDOW } from '../harness/standIn';
import { permissionQuestion } from './permissionQuestion';

/**
 * The value passed differs by method: an object with `app_state`, a plain boolean, the end of an
 * animation or an idle deadline. That is why it is typed `unknown`.
 */
type Callback = (value: unknown) => void;
interface Animation {
  toValue?: number;
}

/**
 * Serves twice: as the delay before an animation reports its end, and as the time that an idle
 * callback is told it has left.
 */
const FRAME_MS = 16;

export const system = standIn({
  state: () => ({
    appState: 'active' as 'active' | 'background',
    initialLink: null as string | null,
    colorScheme: 'light' as 'light' | 'dark',
    /** Android permissions that the user refuses when asked; all others are granted. */
    refusedPermissions: new Set<string>(),
    grantedPermissions: new Set<string>(),
    toasts: [] as string[],
  }),
  install(host, state) {
    // A name that is already granted is answered without a question, even if it is added to
    // `refusedPermissions` later. Otherwise `permissionQuestion` sends the app to the background
    // and back around the answer. A refusal isn't stored, so the next request for that name asks
    // again.
    async function requestPermission(name: string) {
      if (state.grantedPermissions.has(name)) return 'granted';
      const isRefused = state.refusedPermissions.has(name);
      // The grant is stored before the question starts, so `checkPermission` already says true
      // while the app is still in the background.
      if (!isRefused) state.grantedPermissions.add(name);
      return permissionQuestion(host, isRefused ? 'denied' : 'granted');
    }
    return {
      reactNative: {
        PlatformConstants: constants({
          Version: 35,
          Release: '15',
          isTesting: false,
          reactNativeVersion: { major: 0, minor: 86, patch: 3 },
        }),
        DeviceInfo: {
          // A copy, because React Native compares it with later sizes.
          getConstants: () => ({
            Dimensions: { window: { ...WINDOW }, screen: { ...WINDOW } },
            isEdgeToEdge: true,
          }),
        },
        SourceCode: constants({ scriptURL: 'assets://index.android.bundle' }),
        StatusBarManager: constants({ HEIGHT: 24, DEFAULT_BACKGROUND_COLOR: 0 }),
        I18nManager: constants({ isRTL: false, doLeftAndRightSwapInRTL: true }),
        AppState: {
          // Reads the state at the time of the call, so a value set after the install still
          // counts.
          getConstants: () => ({ initialAppState: state.appState }),
          getCurrentAppState: (done: Callback) => done({ app_state: state.appState }),
        },
        Appearance: { getColorScheme: () => state.colorScheme },
        AccessibilityInfo: {
          isReduceMotionEnabled: (done: Callback) => done(false),
          isTouchExplorationEnabled: (done: Callback) => done(false),
        },
        IntentAndroid: {
          getInitialURL: async () => state.initialLink,
          canOpenURL: async () => true,
        },
        PermissionsAndroid: {
          checkPermission: async (name: string) => state.grantedPermissions.has(name),
          requestPermission,
        },
        ToastAndroid: { show: (text: string) => state.toasts.push(text) },
        ShareModule: { share: async () => ({ action: 'sharedAction' }) },
        NativeAnimatedModule: {
          // Every animation takes one frame.
          startAnimatingNode: (_id: number, _node: number, config: Animation, done: Callback) => {
            // An animation without a target, such as a decay, ends with an undefined `value`.
            const end = { finished: true, value: config.toValue, offset: 0 };
            host.later(() => done(end), FRAME_MS);
          },
        },
        NativeIdleCallbacksCxx: {
          // `timeRemaining` stays at 16 however long the callback works, so work that checks it is
          // never told to stop.
          requestIdleCallback: (callback: Callback) =>
            host.later(() => callback({ didTimeout: false, timeRemaining: () => FRAME_MS })),
        },
        BlobModule: constants({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: 'test.blobs' }),
        DeviceEventManager: {},
        FileReaderModule: {},
        ImageLoader: {},
        Networking: {},
        SoundManager: {},
        Vibration: {},
      },
    };
  },
});
