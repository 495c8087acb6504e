/** react-native-quick-base64. */
import { standIn } from '../harness/standIn';

export const base64 = standIn({
  install: () => ({
    reactNative: {
      QuickBase64: {
        base64FromArrayBuffer: (data: ArrayBuffer, isUrlSafe: boolean) =>
          Buffer.from(data).toString(isUrlSafe ? 'base64url' : 'base64'),
        base64ToArrayBuffer(text: string) {
          // Node skips invalid characters, where the native code throws.
          if (/[^\w+/=\s-]/.test(text)) throw new Error('Input is not valid base64-encoded data');
          // Node may place a small Buffer inside a larger shared pool. Copying it into a new array
          // first makes `buffer` exactly as long as the decoded data.
          return new Uint8Array(Buffer.from(text, 'base64')).buffer;
        },
      },
    },
  }),
});
