/**
 * What a device stores for one account on one server. `DatabaseStore` deals in raw rows;
 * `LocalStore`, which the rest of the app uses, decrypts them.
 */
import type { ChatId, MessageId } from '#/base/ids';
import type { DeviceRef, KeyChanges, KeyValues } from '#/crypto/types';
import type { Conversation, KeptMessage, ServerMessage } from '#/model/records';

export interface MediaEntry {
  mediaId: string;
  seq: number;
  /** ISO 8601. */
  createdAt: string;
  mime: string;
}

/** One stored attachment. */
export interface KeptMedia extends MediaEntry {
  bytes: Uint8Array;
}

export interface MediaContent {
  mime: string;
  bytes: Uint8Array;
}

export interface StoreHit {
  chatId: ChatId;
  msg: KeptMessage;
}

export interface StoreUsage {
  messages: number;
  attachments: number;
  attachmentBytes: number;
}

/** Metadata keys with their new text; null deletes the entry. */
export type MetaChanges = Readonly<Record<string, string | null>>;

/** What is written in the same transaction as the rows. */
export interface PutWith {
  meta?: MetaChanges;
  keys?: KeyChanges;
}

/** One attachment, else rows by message id, else those created before a time, else all of the chat. */
export interface RowSelector {
  mediaId?: string;
  id?: MessageId;
  before?: string;
}

/** The stored form of a message that is encrypted with its chat's key. */
export interface SealedRow {
  id: MessageId;
  seq: number;
  createdAt: string;
  /** Base64. */
  qmSealed: string;
}

export type StoredRow = KeptMessage | SealedRow;

export interface SealedHit {
  chatId: ChatId;
  row: SealedRow;
}

interface StoreOperations {
  /** The key-value table that holds the key manager's records. */
  kv: KeyValues;
  /** 0 when nothing is stored. */
  maxSeq(chatId: ChatId): Promise<number>;
  /** Removes the message and its media. */
  removeById(chatId: ChatId, messageId: MessageId): Promise<void>;
  /** Resolves to the number of deleted messages. */
  pruneBefore(chatId: ChatId, time: string): Promise<number>;
  usage(): Promise<StoreUsage>;
  putMedia(chatId: ChatId, media: KeptMedia): Promise<void>;
  getMedia(mediaId: string): Promise<MediaContent | null>;
  hasMedia(mediaId: string): Promise<boolean>;
  getMeta(key: string): Promise<string | null>;
  /** Null deletes the entry. */
  setMeta(key: string, value: string | null): Promise<void>;
  /** Every chat with messages or media. */
  chatIds(): Promise<ChatId[]>;
  chatOfMedia(mediaId: string): Promise<ChatId | null>;
  mediaOf(chatId: ChatId): Promise<MediaEntry[]>;
  /** Deletes all messages and media of the chat; the metadata changes in the same transaction. */
  clear(chatId: ChatId, meta?: MetaChanges): Promise<void>;
  /** Erases everything, including the keys, and rejects if anything remains. */
  wipe(): Promise<void>;
  /** Rows as they are stored, newest first, over all chats. */
  sealedRows(): Promise<SealedHit[]>;
  /** Overwrites content with random data of the same length; deleting it is the next step. */
  scramble(chatId: ChatId, selector: RowSelector, meta?: MetaChanges): Promise<void>;
}

export interface DatabaseStore extends StoreOperations {
  /** Scrambles the message with the row's id, but leaves the row readable among the random data. */
  scrambleAround(chatId: ChatId, row: StoredRow): Promise<void>;
  list(chatId: ChatId, limit?: number, beforeSeq?: number): Promise<StoredRow[]>;
  /**
   * Deletes media a few at a time. One transaction needs free space for all that it deletes, so a
   * full phone could not be freed. This comes before deleting the messages: if it is interrupted,
   * they still show, and can be deleted again.
   */
  removeMedia(chatId: ChatId, selector: RowSelector, overwrite: boolean): Promise<void>;
  /** The same transaction first deletes the messages in `removed` with their media. */
  put(
    chatId: ChatId,
    rows: readonly StoredRow[],
    others?: PutWith & { removed?: readonly MessageId[] },
  ): Promise<void>;
  /** Plain rows only. */
  search(query: string, limit: number): Promise<StoreHit[]>;
  /** Whether any message or media of the chat is not encrypted with its key. */
  hasPlain(chatId: ChatId): Promise<boolean>;
}

export interface LocalStore extends StoreOperations {
  /** The newest messages below `beforeSeq`, up to `limit`, oldest first. */
  list(chatId: ChatId, limit?: number, beforeSeq?: number): Promise<KeptMessage[]>;
  /**
   * Inserts or replaces by sequence number, all or nothing. A placeholder also removes the media of
   * its deleted message.
   */
  put(chatId: ChatId, rows: readonly KeptMessage[], others?: PutWith): Promise<void>;
  /** Removes one attachment, and leaves its message. */
  removeAttachment(chatId: ChatId, mediaId: string): Promise<void>;
  /** Newest first. */
  search(query: string, limit: number): Promise<StoreHit[]>;
  /** Grows with every `wipe`. What was in memory before must not be written back. */
  readonly wipeCount: number;
  /** Encrypts the rows that were stored before the user enabled per-chat keys. */
  sealExisting(): Promise<void>;
}

/** How thoroughly deleted data is erased: the user's choices for the whole device. */
export interface EraseOptions {
  /** Each chat is encrypted with its own key, which is deleted when the chat is cleared. */
  keys: boolean;
  /** Data is overwritten before it is deleted. */
  overwrite: boolean;
}

/** The per-chat keys (hex) of one account on one server, outside the database. */
export interface ChatKeyring {
  get(chatId: ChatId): Promise<string | null>;
  set(chatId: ChatId, key: string): Promise<void>;
  delete(chatId: ChatId): Promise<void>;
}

/** A message that did not open, with the device that sealed it. */
export interface LockedMessage {
  id: MessageId;
  device: DeviceRef;
}

/** A conversation that counts as encrypted on this device whatever the server says. */
export interface PinnedConversation extends Conversation {
  /** Plain messages after this sequence number are not shown. */
  e2eeSince?: number;
}

export interface E2eePinCache {
  /** Returns the same array when none of its conversations is pinned. */
  apply(store: LocalStore | null, chats: Conversation[]): Promise<PinnedConversation[]>;
  /**
   * True if the record says that the chat is plain, but its pin says otherwise or could not be read.
   * Nothing may be sent to the chat then.
   */
  mayBeEncrypted(chat: Conversation): boolean;
  /** New messages of the server, as this device shows and stores them. */
  receive(
    store: LocalStore | null,
    chat: Conversation,
    messages: ServerMessage[],
  ): Promise<KeptMessage[]>;
}
