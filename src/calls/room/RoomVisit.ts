/**
 * One stay in a call's media room: joining, following the participants, recovering from drops, and
 * the microphone and camera. Once stopped it reports nothing more.
 */
import { ApiError, hasNoMedia, isTransient } from '#/base/errors';
import { backoff, sleep } from '#/base/retry';
import { facingAfter, otherFacing } from '#/calls/rules/devices';
import { isCallOver } from '#/calls/session/endTexts';
import type { CallMedia, MediaErrorKind, MediaPrefs } from '#/calls/types';
import { t } from '#/i18n/t';
import type { CallTokenSession } from '#/net/types';
import { createRoom } from '#/platform/calls/mediaRoom';
import type { MediaRoom, ReceivedQuality } from '#/platform/calls/mediaRoom.types';
import type { Facing } from '#/platform/calls/webrtc.types';
import { isHeldElsewhere, requestToken } from './roomToken';

export interface VisitOptions {
  tokens: CallTokenSession;
  /**
   * Shared with the transport and changed in place by the toggles, so a choice made in one visit
   * also holds in the next.
   */
  prefs: MediaPrefs;
  /** The user may still be in the room through another connection. */
  resume: boolean;
  onChange(change: Partial<CallMedia>): void;
}

/**
 * Counts the joins of one recovery. Each join may also repeat its token request several times.
 */
const RECOVERY_ATTEMPTS = 5;

/** The message is left out, because it can hold the room's address with the token. */
function warn(what: string, error: unknown): void {
  // Anything can be thrown, even null or undefined, and the empty object keeps the destructuring
  // from failing on those.
  const { name, code } = (error ?? {}) as { name?: unknown; code?: unknown };
  console.warn(what, name, code);
}

/**
 * Undefined for a refusal by the server other than `capacity`, so the failed state then carries no
 * text.
 */
export function joinErrorText(error: unknown): string | undefined {
  if (!(error instanceof ApiError)) return t('shared.call.mediaFailed');
  return error.code === 'capacity' ? t('shared.call.capacity') : undefined;
}

/**
 * None or one camera gives high, two or three give medium, four or more give low.
 */
const qualityFor = (cameras: number): ReceivedQuality =>
  cameras >= 4 ? 'low' : cameras >= 2 ? 'medium' : 'high';

export class RoomVisit {
  /**
   * Aborting ends the token request and the waits, and silences `report`. It can't be undone, so a
   * visit serves for one stay.
   */
  private readonly lifetime = new AbortController();
  private readonly room: MediaRoom;
  /** The quality last asked for, by track id. */
  private readonly qualities = new Map<string, ReceivedQuality>();
  private facing: Facing = 'user';
  /**
   * Stays true after the first connection. A drop before that is left to `start`, whose join fails
   * by itself.
   */
  private hasJoined = false;
  /** False until the devices follow `prefs`, so that a join never shows the user as muted. */
  private areDevicesSet = false;
  /** What the current join has asked of the devices so far. */
  private applied: MediaPrefs = { mic: false, cam: false };
  private isRecovering = false;
  private isSwitchingCamera = false;

  constructor(private readonly options: VisitOptions) {
    this.room = createRoom(
      { adaptiveStream: false, separateConnections: true },
      {
        onChange: () => this.refresh(),
        onTrackFailed: (error, isFromParticipant) =>
          warn(
            `call: a track could not be received${isFromParticipant ? ' from a participant' : ''}`,
            error,
          ),
        onReconnecting: () => this.report({ reconnecting: true }),
        onReconnected: () => {
          this.report({ reconnecting: false });
          this.refresh();
        },
        onDisconnected: (isReplaced) => this.onDisconnected(isReplaced),
      },
    );
  }

  /**
   * A first join that fails ends in `giveUp`, without the recovery attempts that a later drop
   * gets.
   */
  async start(): Promise<void> {
    this.report({ status: 'connecting' });
    try {
      await this.join(this.options.resume);
    } catch (error) {
      this.giveUp(error);
    }
  }

  stop(): void {
    // Aborted before leaving, so that the disconnect which follows finds the visit stopped and
    // starts no recovery.
    this.lifetime.abort();
    void this.leave();
  }

  async toggleMic(): Promise<void> {
    const { prefs } = this.options;
    // Turns round what the device really does, not what was wished. After a refused microphone
    // `prefs.mic` is true but `micOn` is false, so the next press tries again to switch it on.
    prefs.mic = !(this.local()?.micOn ?? prefs.mic);
    // Muting can't wait for the join, which may be busy with the camera for seconds.
    const isDue = this.areDevicesSet || (!prefs.mic && this.room.isConnected());
    // The changed preference is enough here, because `applyPrefs` compares it once the room is
    // joined.
    if (!isDue) return;
    // Tells a running `applyPrefs` that the microphone is now off. Otherwise it would still count
    // it as on, and an unmute before the join ends would be missed.
    this.applied.mic = prefs.mic;
    await this.switchDevice(this.room.setMicrophone(prefs.mic), 'noMic');
  }

  async toggleCam(): Promise<void> {
    const { prefs } = this.options;
    prefs.cam = !(this.local()?.camOn ?? prefs.cam);
    // Unlike muting, both directions wait for the join, and `applyPrefs` then carries them out.
    if (this.areDevicesSet) await this.switchDevice(this.room.setCamera(prefs.cam), 'noCam');
  }

  flipCamera = () => this.restartCamera(otherFacing(this.facing));

  async refreshCamera(): Promise<void> {
    // A room without a camera passes this test too, and `restartCamera` then returns at once.
    if (this.options.prefs.cam && !this.room.camera()?.isMuted)
      await this.restartCamera(this.facing);
  }

  /** Leaving starts the recovery, which joins again with a fresh token. */
  async reloadMedia(): Promise<void> {
    if (this.room.isConnected()) await this.leave();
  }

  private isStopped = () => this.lifetime.signal.aborted;
  /**
   * The first participant is taken to be the user. Before the devices are set there is none, so
   * the toggles go by `prefs`.
   */
  private local = () => (this.areDevicesSet ? this.room.participants()[0] : undefined);

  /** A failed disconnect is ignored, because the server drops the participant by itself. */
  private leave = () => this.room.disconnect().catch(() => undefined);

  private report(change: Partial<CallMedia>): void {
    // After a stop the transport's store is idle or belongs to the next visit, and a late change
    // would overwrite it.
    if (!this.isStopped()) this.options.onChange(change);
  }

  private refresh(): void {
    if (this.isStopped()) return;
    const cameras = this.room.remoteCameras();
    const quality = qualityFor(cameras.length);
    // Only cameras whose quality changes are asked. When a second one joins, the first goes from
    // high to medium; a third leaves both as they are.
    for (const camera of cameras.filter(({ sid }) => this.qualities.get(sid) !== quality)) {
      this.qualities.set(camera.sid, quality);
      camera.setQuality(quality);
    }
    const everybody = this.room.participants();
    this.report({
      participants: everybody.filter(({ isLocal }) => !isLocal || this.areDevicesSet),
    });
  }

  private async join(resume: boolean): Promise<void> {
    const { url, token } = await requestToken(this.options.tokens, this.lifetime.signal, resume);
    // The visit may have been stopped while the token was on its way, and then no connection is
    // opened.
    if (!this.isStopped()) await this.room.connect(url, token);
    // A stop during the connect may have left before there was a connection, so the room is left
    // once more.
    if (this.isStopped()) return this.leave();
    this.hasJoined = true;
    this.facing = 'user';
    // The tracks of a new connection have been asked for nothing yet, so each camera gets its
    // quality again.
    this.qualities.clear();
    this.report({ status: 'connected', frontCamera: true });
    this.refresh();
    await this.applyPrefs();
    // The connection may have dropped while the devices were switched. A plain true would then
    // undo what `onDisconnected` has set.
    this.areDevicesSet = this.room.isConnected();
    this.refresh();
  }

  /** Repeats until it has caught up with what the user pressed meanwhile. */
  private async applyPrefs(): Promise<void> {
    const { prefs } = this.options;
    // Both start as off, so with microphone and camera unwanted no device is touched. Each join
    // gets its own object, which a loop left from an earlier join doesn't share.
    const applied = { mic: false, cam: false };
    this.applied = applied;
    while (!this.isStopped() && (applied.mic !== prefs.mic || applied.cam !== prefs.cam)) {
      const device = applied.mic !== prefs.mic ? 'mic' : 'cam';
      const on = prefs[device];
      // Set before the wait, and kept even if the device fails, so a refused device isn't tried
      // forever. If the user turns the camera off while it starts, `applied.cam` is true and
      // `prefs.cam` false, which brings one more round.
      applied[device] = on;
      const change = device === 'mic' ? this.room.setMicrophone(on) : this.room.setCamera(on);
      await this.switchDevice(change, 'noAccess');
    }
  }

  private areDevicesAsWanted(): boolean {
    const { mic, cam } = this.options.prefs;
    const [local] = this.room.participants();
    // Without participants `micOn` is undefined and equals neither true nor false, so the answer
    // is false and `camOn` isn't read.
    return local?.micOn === mic && local.camOn === cam;
  }

  private async switchDevice(change: Promise<void>, problem: MediaErrorKind): Promise<void> {
    // A success clears the problem only if both devices are as wanted. A working microphone thus
    // doesn't hide that the camera was refused. A failure is reported, not thrown, so `applyPrefs`
    // can go on.
    await change.then(
      () => this.areDevicesAsWanted() && this.report({ mediaErrorKind: undefined }),
      () => this.report({ mediaErrorKind: problem }),
    );
    this.refresh();
  }

  private async restartCamera(wanted: Facing): Promise<void> {
    const camera = this.room.camera();
    // A press during a switch is dropped, not queued.
    if (!camera || this.isSwitchingCamera) return;
    this.isSwitchingCamera = true;
    try {
      const before = camera.settings();
      await camera.restart(wanted);
      // The device may not give the wanted side, so the settings before and after decide which one
      // is in use.
      this.facing = facingAfter(before, camera.settings(), wanted, this.facing);
      this.report({ frontCamera: this.facing === 'user' });
      this.refresh();
    } catch {
      // The user sees that the picture didn't change, and can try again.
    } finally {
      this.isSwitchingCamera = false;
    }
  }

  /**
   * The known endings are sorted out first; only what remains is logged and shown as a failure.
   */
  private giveUp(error: unknown): void {
    if (this.isStopped()) return;
    if (hasNoMedia(error)) this.report({ status: 'unavailable' });
    else if (isHeldElsewhere(error)) this.report({ status: 'idle', movedElsewhere: true });
    else if (isCallOver(error)) this.report({ status: 'over' });
    else {
      warn('call: join failed', error);
      this.report({ status: 'failed', error: joinErrorText(error) });
    }
  }

  private onDisconnected(isReplaced: boolean): void {
    if (!this.hasJoined || this.isStopped()) return;
    // From here the toggles change only `prefs`, and the next join applies them.
    this.areDevicesSet = false;
    this.refresh();
    if (isReplaced) this.report({ movedElsewhere: true });
    else if (!this.isRecovering) void this.recover();
  }

  private async recover(): Promise<void> {
    this.isRecovering = true;
    this.report({ reconnecting: true });
    let failure: unknown;
    // The connection is tested, not the outcome of the join, so a join that drops again at once
    // leads to the next attempt.
    for (let attempt = 0; attempt < RECOVERY_ATTEMPTS && !this.room.isConnected(); attempt++) {
      try {
        // The first attempt waits too, and a stop ends the wait.
        await sleep(backoff(attempt, 8000), this.lifetime.signal);
        await this.join(false);
      } catch (error) {
        failure = error;
        // A final refusal, such as the end of the call, stops the loop. Failures to connect aren't
        // an `ApiError`, so they may use all five attempts.
        if (this.isStopped() || (error instanceof ApiError && !isTransient(error))) break;
      }
    }
    this.isRecovering = false;
    this.report({ reconnecting: false });
    if (!this.room.isConnected()) this.giveUp(failure);
  }
}
