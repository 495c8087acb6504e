/** What the server keeps about webhooks and bots. */

/** An incoming webhook. It posts as an account of its own, and works while that is a member. */
export interface Integration {
  /** Also the id of its account. */
  id: string;
  chatId: string;
  name: string;
  secret: string;
  lastUsedAt?: number;
}

export interface Bot {
  /** Also the id of its account. */
  id: string;
  ownerId: string;
  name: string;
}

/** Only stored: the server never contacts the address. */
export interface OutgoingHook {
  id: string;
  chatId: string;
  name: string;
  url: string;
  relayBotId: string;
}

export interface IntegrationsState {
  incoming: Map<string, Integration>;
  bots: Map<string, Bot>;
  outgoing: Map<string, OutgoingHook>;
}
