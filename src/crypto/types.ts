/** The types that the end-to-end encryption code shares with the rest of the app. */
import type { ChatId, DeviceId, MessageId, UserId } from '#/base/ids';

/** One device of one user. */
export interface DeviceRef {
  userId: UserId;
  deviceId: DeviceId;
}

export interface ReactControl {
  t: 'react';
  id: MessageId;
  seq: number;
  emoji: string;
  on: boolean;
}

export interface UnopenedControl {
  t: 'unopened';
  ids: MessageId[];
}

/** A hidden, sealed body that receiving devices apply and never show. */
export type ControlMessage = ReactControl | UnopenedControl;

/** The body of an encrypted file message. */
export interface FilePayload {
  /** Media id of the uploaded, sealed file. */
  id: string;
  /** Base64. */
  key: string;
  name: string;
  mime: string;
  /** Bytes of the plain file. */
  size: number;
  caption: string;
}

export interface SealedFile {
  data: Uint8Array;
  /** Base64. */
  key: string;
}

/** A text sealed for one receiving device. */
export interface SealedCopy extends DeviceRef {
  body: string;
}

/** This device's public keys as the server's directory takes them; all keys in base64. */
export interface PublishedKeys {
  identityDH: string;
  identitySig: string;
  signedPrekey: { id: number; pub: string; sig: string };
  /** Only those generated since the last publish. */
  oneTimePrekeys: { id: number; pub: string }[];
}

/** The public keys of one device as the directory hands them out. */
export interface DeviceBundle {
  deviceId: DeviceId;
  identityDH: string;
  identitySig: string;
  signedPrekey: { id: number; pub: string; sig: string };
  oneTimePrekey?: { id: number; pub: string };
}

/** The key requests of the chat client, bound to one signed-in account. */
export interface KeyCalls {
  /** Aborts when that account ends. */
  signal: AbortSignal;
  publishKeys(keys: PublishedKeys): Promise<void>;
  deleteKeys?(): Promise<void>;
  keyCount(): Promise<number>;
  userKeys(userId: UserId, signal?: AbortSignal): Promise<DeviceBundle[]>;
}

/** The server's key directory as the key manager sees it. */
export interface KeyDirectory {
  signal: AbortSignal;
  publish(keys: PublishedKeys): Promise<void>;
  /** One-time prekeys of this device that are left; negative when the directory cannot tell. */
  count(): Promise<number>;
  bundles(userId: UserId, signal?: AbortSignal): Promise<DeviceBundle[]>;
  /** Deletes what this device published. */
  reset?(): Promise<void>;
}

/** Names with their new text; null deletes the entry. */
export type KeyChanges = ReadonlyMap<string, string | null>;

export interface KeyValues {
  get(name: string): Promise<string | null>;
  set(name: string, value: string): Promise<void>;
  del(name: string): Promise<void>;
  /** All of them or none. */
  write(changes: KeyChanges): Promise<void>;
}

export interface E2EEOptions {
  userId: UserId;
  deviceId: DeviceId;
  /** The key-value table of the user's local store. */
  kv: KeyValues;
  directory: KeyDirectory;
  /** An optional external lock that is held around every serialised task. */
  lock?: <T>(task: () => Promise<T>) => Promise<T>;
  now?: () => number;
}

/** A device with the identity key (base64) that the directory lists for it. */
export interface ChangedKey extends DeviceRef {
  identityDH: string;
}

export type SafetyCheck =
  | { state: 'unavailable' }
  | { state: 'ok'; number: string; ownDevices: number; peerDevices: number }
  | {
      state: 'changed';
      number: string;
      changed: ChangedKey[];
      ownDevices: number;
      peerDevices: number;
    };

/** Called between the steps of longer work; throws to cancel it. */
export type Check = () => void;

export interface OpenOptions {
  /** Buffers the key changes until `flush`. */
  defer?: boolean;
  /** Marks a retry of a message that failed before, so another failure is not counted or stored. */
  again?: boolean;
}

export interface SealOptions {
  /** Devices that get a new session even if there is one. */
  fresh?: DeviceRef[];
  /** `devices` are all that these users have now, so the other known ones are forgotten. */
  areAll?: boolean;
}

/** The key manager of one account; `new E2EE(options)` in `E2EE.ts` makes it. */
export interface E2EE {
  /** One copy for every receiving device but this one; without `devices`, for all known ones. */
  seal(
    text: string,
    userIds: UserId[],
    devices?: DeviceRef[],
    options?: SealOptions,
  ): Promise<SealedCopy[]>;
  /** Returns the text, or throws an `E2EEError` with the reason. */
  open(device: DeviceRef, body: string, options?: OpenOptions): Promise<string>;
  /**
   * Starts a batch for deferred decryption and resolves when it is ready. All other work waits
   * until the caller calls `flush` or `discard`, so one of them must follow.
   */
  begin(): Promise<void>;
  /** With `write`, the caller saves the changed keys, in one transaction with what they opened. */
  flush(write?: KeyValues['write']): Promise<void>;
  discard(): Promise<void>;
  /** Keeps the directory's copy of this device's keys current and stocked. */
  ensureRegistered(): Promise<void>;
  knownDevices(userIds: UserId[]): Promise<DeviceRef[]>;
  safety(userId: UserId, signal?: AbortSignal, check?: Check): Promise<SafetyCheck>;
  /**
   * Trusts the changed keys, and adds their devices to `acceptedDevices` in the same transaction.
   * Messages encrypted under the old keys stay unreadable.
   */
  acceptKeys(changed: ChangedKey[], check?: Check): Promise<void>;
  /** Throws an abort error once the account has ended. */
  checkActive(): void;
  /** Ends this key manager and forgets the device's own keys. */
  wipe(): Promise<void>;
}

/** Messages to report as unopened, taken from the queue in one go. */
export interface UnopenedBatch {
  ids: MessageId[];
  /** Every device covered; the report starts new sessions with them. */
  fresh: DeviceRef[];
  from: [messageId: MessageId, device: DeviceRef][];
}

export interface E2eeNotice {
  kind: 'unreadable' | 'key_changed';
  dismissed?: boolean;
}

/** Replaced, never changed in place. */
export type E2eeNotices = ReadonlyMap<ChatId, E2eeNotice>;
