/** What this device is and which languages its user reads. */
export interface Device {
  /** The name that the user gave the device. */
  name: string | null;
  brand: string | null;
  modelName: string | null;
  /** The maker's codes of the model and its design. */
  modelId: string | null;
  designName: string | null;
  isPhysical: boolean;
  /** Android's API level; null in a browser. */
  apiLevel: number | null;
  /** Language tags in order of preference. */
  locales(): string[];
  appVersion: string;
  /** Settings of the build; empty when not set. */
  build: { apiUrl: string; serverName: string; downloadUrl: string };
}
