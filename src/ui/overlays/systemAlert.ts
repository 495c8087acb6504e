/** The system's own dialog, for the time when the app's frame is not on screen. */
import { Alert } from 'react-native';

export const systemAlert = Alert.alert;
