/** Push notifications: what the server is asked, and what a tap says. */
import type { ChatId } from '#/base/ids';

export interface PushConfig {
  fcm?: unknown;
  expo?: unknown;
}

export interface PushFlags {
  ring?: boolean;
  sender?: boolean;
  content?: boolean;
}

export interface PushSession {
  /** Null when the server offers no push. */
  config(): Promise<PushConfig | null>;
  register(kind: string, token: string, flags: PushFlags): Promise<void>;
  unregister(kind: string, token: string): Promise<void>;
}

export interface PushApi extends PushSession {
  session(signal?: AbortSignal): PushSession;
}

/** A tapped notification of a message or a call. */
export interface PushTap {
  type: 'message' | 'call';
  conversationId?: ChatId;
  callId?: string;
}
