/** Ways out of the app. Each rejects when nothing on the device could open what was asked for. */
export type SettingsScreen = 'app' | 'notifications';

export interface Links {
  /** Hands the address to the system: web pages, `geo:`, `tel:`, `mailto:`. */
  open(url: string): Promise<void>;
  /** Shows a web page in front of the app, where the place can. */
  openPage(url: string): Promise<void>;
  /** The system's settings of this app. Null in a browser. */
  openSettings: ((screen: SettingsScreen) => Promise<void>) | null;
}
