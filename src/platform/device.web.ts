/** Device information in the browser. The default server is the one that served the page. */
import type { Device } from './device.types';

declare const __APP_VERSION__: string;

/** Unit tests have neither a page nor its languages. */
const { location, navigator } = globalThis as Partial<typeof globalThis>;

export const device: Device = {
  name: null,
  brand: null,
  modelName: 'Browser',
  modelId: null,
  designName: null,
  isPhysical: false,
  apiLevel: null,
  locales: () => [...(navigator?.languages ?? [])],
  appVersion: __APP_VERSION__,
  build: { apiUrl: location?.origin ?? 'http://localhost', serverName: '', downloadUrl: '' },
};
