/** Animations run on the native UI thread where there is one. */
import { Platform } from 'react-native';

export const nativeDriver = Platform.OS !== 'web';
