/**
 * The key manager of one account on this device. It encrypts and decrypts texts and tracks which
 * keys belong to whom. All its state is in the local store, and its operations run one at a time.
 */
import { abortError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { createScreenTurns, type GiveWay } from '#/base/screenTurns';
import { fromHex, publicKeyFromB64 } from './bytes';
import {
  createDeviceKeys,
  type DeviceKeysReader,
  forgetDeviceKeys,
  identityOf,
} from './deviceKeys';
import { E2EEError } from './E2EEError';
import { draftOver } from './keyDraft';
import { createKeyTurns, type KeyTurns } from './keyTurns';
import { openBody } from './opening';
import {
  adoptLegacy,
  knownDevices,
  rememberOnly,
  replaceTrust,
  sameDevice,
  trustRecord,
} from './peers';
import { createRegistration } from './registration';
import { checkSafety } from './safetyCheck';
import { sealFor } from './sealing';
import type {
  ChangedKey,
  Check,
  DeviceRef,
  E2EEOptions,
  E2EE as KeyManager,
  KeyValues,
  OpenOptions,
  SafetyCheck,
  SealedCopy,
  SealOptions,
} from './types';

/**
 * Sealing, trust reads, key acceptance and wiping go through one `turns.serial`, which
 * registration also gets, so a read and the write that depends on it are not split by another
 * operation. Deferred opening joins a batch instead, controlled by `begin`, `flush` and `discard`.
 * `safety` and `knownDevices` take no turn of their own.
 */
export class E2EE implements KeyManager {
  private readonly ended = new AbortController();
  /** Aborts when the account ends or this key manager is wiped. */
  private readonly alive: AbortSignal;
  private readonly turns: KeyTurns;
  private readonly deviceKeys: DeviceKeysReader;
  private readonly registration: ReturnType<typeof createRegistration>;

  constructor(private readonly o: E2EEOptions) {
    const { kv, directory } = o;
    const now = o.now ?? (() => Date.now());
    // One signal covers both endings, so checks and registration need to look at a single flag.
    // `wipe` aborts only `ended`, and the directory's signal stays with its owner.
    this.alive = AbortSignal.any([directory.signal, this.ended.signal]);
    this.turns = createKeyTurns(o);
    this.deviceKeys = createDeviceKeys(kv, now);
    this.registration = createRegistration({
      kv,
      directory,
      serial: this.turns.serial,
      deviceKeys: this.deviceKeys,
      now,
      alive: this.alive,
      // Wrapped in an arrow function because the bare method would lose its `this`.
      checkActive: () => this.checkActive(),
    });
  }

  checkActive() {
    if (this.alive.aborted) throw abortError('account ended');
  }

  ensureRegistered(): Promise<void> {
    return this.registration.ensureRegistered();
  }

  begin(): Promise<void> {
    return this.turns.begin();
  }

  flush(write?: KeyValues['write']): Promise<void> {
    return this.turns.flush(write);
  }

  discard(): Promise<void> {
    return this.turns.discard();
  }

  /**
   * An explicit `devices` list is used even when it is empty, because `??` falls back to the
   * remembered devices of `userIds` only when no list is given. Either way this device is removed
   * from the receivers.
   */
  seal(
    text: string,
    userIds: UserId[],
    devices?: DeviceRef[],
    { fresh = [], areAll }: SealOptions = {},
  ): Promise<SealedCopy[]> {
    const { kv, directory } = this.o;
    return this.turns.serial(async () => {
      const own = identityOf(await this.deviceKeys());
      const receivers = devices ?? (await knownDevices(kv, userIds));
      const copies = await sealFor(kv, {
        text,
        receivers: receivers.filter((device) => !sameDevice(device, this.o)),
        fresh,
        own,
        directory,
      });
      // Runs after sealing, so a failure in `sealFor` leaves the remembered devices as they were.
      // It needs an explicit list that the caller declares complete, since a partial one would
      // drop devices that still exist.
      if (devices && areAll) await rememberOnly(kv, userIds, devices);
      return copies;
    });
  }

  open(device: DeviceRef, body: string, options: OpenOptions = {}): Promise<string> {
    // `keys` is the store that the opening reads and writes: the batch's own view when deferred,
    // otherwise the key-value store itself.
    const open = (keys: KeyValues, giveWay: GiveWay) =>
      this.openNow(keys, device, body, options.again ?? false, giveWay);
    if (options.defer) return this.turns.inBatch(open);
    return this.turns.serial(() => open(this.o.kv, createScreenTurns()));
  }

  /**
   * An `E2EEError` still commits what was learned (trust, failure counts). Other errors commit
   * nothing.
   */
  private async openNow(
    keys: KeyValues,
    device: DeviceRef,
    body: string,
    again: boolean,
    giveWay: GiveWay,
  ) {
    const draft = draftOver(keys);
    const context = {
      keys: draft,
      device: { userId: device.userId, deviceId: device.deviceId },
      again,
      giveWay,
      deviceKeys: this.deviceKeys,
      prekeysUnusable: this.registration.prekeysUnusable,
    };
    let text: string;
    try {
      text = await openBody(context, body);
    } catch (error) {
      // If this commit fails, its error reaches the caller in place of the `E2EEError`.
      if (error instanceof E2EEError) await draft.commit();
      throw error;
    }
    // The text is returned only after the commit, so a caller never receives a text whose key
    // changes could not be saved.
    await draft.commit();
    return text;
  }

  async knownDevices(userIds: UserId[]): Promise<DeviceRef[]> {
    const known = await knownDevices(this.o.kv, userIds);
    return known.filter((device) => !sameDevice(device, this.o));
  }

  async safety(userId: UserId, signal?: AbortSignal, check?: Check): Promise<SafetyCheck> {
    // Repeated after each wait, because the account can end or the caller can cancel while a
    // promise is pending. An ended account is reported before the caller's own reasons.
    const active = () => {
      this.checkActive();
      check?.();
      if (signal?.aborted) throw abortError('safety check cancelled');
    };
    active();
    // On a store without device keys this generates them, so even a safety check can create the
    // identity.
    const { dh, sig } = identityOf(await this.deviceKeys());
    active();
    const context = {
      own: this.o,
      identity: { dh: dh.pub, sig: sig.pub },
      active,
      bundles: (id: string) => this.o.directory.bundles(id, signal),
      trustedKey: (device: DeviceRef) => this.trustedKey(device, active),
    };
    return checkSafety(context, userId);
  }

  /**
   * Takes one turn per device, so the bundle requests of `safety` run outside any turn and don't
   * hold up sealing or opening. Without a trust record the result is the empty value that
   * `trustRecord` gave.
   */
  private trustedKey(device: DeviceRef, check: Check) {
    return this.turns.serial(async () => {
      const trusted = await trustRecord(this.o.kv, device, check);
      return trusted && { userId: trusted.userId, identityDH: fromHex(trusted.ik) };
    });
  }

  /**
   * Each device gets its own draft and commit, so stopping midway keeps what was already accepted.
   * With three changed keys and a cancellation during the third, the first two stay replaced.
   */
  acceptKeys(changed: ChangedKey[], check?: Check): Promise<void> {
    const accepted = changed.filter((device) => !sameDevice(device, this.o));
    const active = () => {
      this.checkActive();
      check?.();
    };
    return this.turns.serial(async () => {
      active();
      for (const { userId, deviceId, identityDH } of accepted) {
        const draft = draftOver(this.o.kv);
        await adoptLegacy(draft, { userId, deviceId }, active);
        // A key that isn't 32 bytes long throws here, before anything of this device is committed,
        // and ends the loop.
        await replaceTrust(draft, { userId, deviceId }, publicKeyFromB64(identityDH));
        // The last chance to stop before the new trust is stored. The check after the commit keeps
        // the loop from going on, or the call from succeeding, once the account has ended.
        active();
        await draft.commit();
        active();
      }
    });
  }

  /**
   * The order matters: the abort comes first, so that pending work which checks `alive` stops. The
   * batch is discarded next, and the device keys are deleted in a turn of their own, not in the
   * middle of another operation. An aborted controller can't be reset, so this instance stays
   * ended.
   */
  async wipe(): Promise<void> {
    this.ended.abort();
    await this.turns.discard();
    await this.turns.serial(() => forgetDeviceKeys(this.o.kv));
  }
}
