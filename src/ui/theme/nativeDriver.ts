/** Animations run beside the app's own thread where the system can do that. */
import { Platform } from 'react-native';

export const nativeDriver = Platform.OS !== 'web';
