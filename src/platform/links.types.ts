/** Opens things outside the app. Each call rejects when nothing on the device can handle it. */
export type SettingsScreen = 'app' | 'notifications';

export interface Links {
  /** Hands the address to the system: web pages, `geo:`, `tel:`, `mailto:`. */
  open(url: string): Promise<void>;
  /** Shows a web page in an in-app browser, where there is one. */
  openPage(url: string): Promise<void>;
  /** The system's settings of this app. Null in a browser. */
  openSettings: ((screen: SettingsScreen) => Promise<void>) | null;
}
