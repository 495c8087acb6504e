/** react-native-notify-kit. */
import { constants, standIn } from '../harness/standIn';

export const notifyKit = standIn({
  install: () => ({ reactNative: { NotifeeApiModule: constants({ ANDROID_API_LEVEL: 35 }) } }),
});
