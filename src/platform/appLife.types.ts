/**
 * The app's lifecycle: foreground and background, links, restarts, back button.
 */
export type AppState = 'active' | 'inactive' | 'background';
export type Off = () => void;

export interface AppLife {
  state(): AppState;
  onState(listener: (state: AppState) => void): Off;
  /** The window gains or loses the focus, which a system dialog can take without a change of state. */
  onFocus(listener: (isFocused: boolean) => void): Off;
  /** The link that started the app. */
  initialLink(): Promise<string | null>;
  onLink(listener: (url: string) => void): Off;
  /** Restarts the whole app. */
  reload(reason: string): void;
  splash: { hold(): void; hide(): void };
  /** The system's back button, in a browser Escape and history; the newest handler is asked first. */
  onBack(handler: () => boolean): Off;
}
