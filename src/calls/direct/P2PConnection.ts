/**
 * One attempt to carry a one-to-one call over a direct peer connection. When it doesn't connect in
 * time, or breaks and stays broken, it asks the server to move the call to the media room.
 * Every step that continues after a wait first checks that the connection is still active.
 */
import { ApiError, isTransient } from '#/base/errors';
import { serverWait, sleep } from '#/base/retry';
import { msLeft } from '#/base/wait';
import { isCallOver } from '#/calls/session/endTexts';
import type { MediaErrorKind } from '#/calls/types';
import type { CallRecord, CallSignal, IceSettings } from '#/net/records';
import { RETRY_TIMER_MAX } from '#/net/stream/syncLoop';
import type { CallsApi, P2PCallSession } from '#/net/types';
import { webrtc } from '#/platform/calls/webrtc';
import { createNegotiation, type Negotiation } from './negotiation';
import { createOwnMedia, type OwnMedia } from './ownMedia';
import { pathOf } from './pathOf';
import { createSignalling, type Signalling } from './signalling';
import { createSwitchChannel, type SwitchChannel } from './switchChannel';
import { createTimeLimits } from './timeLimits';
import { verificationCodeOf } from './verificationCode';

export interface P2PSnapshot {
  status: 'idle' | 'connecting' | 'connected' | 'reconnecting' | 'fallback' | 'failed' | 'over';
  micOn: boolean;
  camOn: boolean;
  /** Absent until the other end has reported them. */
  peerMicOn?: boolean;
  peerCamOn?: boolean;
  localVideo?: MediaStreamTrack;
  remoteVideo?: MediaStreamTrack;
  verificationCode?: string;
  path?: 'relay' | 'direct';
  mediaErrorKind?: MediaErrorKind;
  frontCamera?: boolean;
}

export interface P2POptions {
  api: Pick<CallsApi, 'p2pSession'>;
  devUser: string;
  callId: string;
  role: 'caller' | 'callee';
  wantVideo: boolean;
  /** The other end's peer connection belongs to another one of ours, so the call goes to the room. */
  resumed?: boolean;
  micOn: boolean;
  camOn: boolean;
  onChange(snapshot: P2PSnapshot): void;
  /** Receives the call's record after the move to the media room. */
  onView(record: CallRecord): void;
}

const FALLBACK_PAUSES_MS = [1000, 2000, 4000, 8000, 8000];
const PATIENCE = { connecting: 5, connected: 30 };

export class P2PConnection {
  private readonly lifetime = new AbortController();
  private readonly session: P2PCallSession;
  private readonly signalling: Signalling;
  private snapshot: P2PSnapshot;
  private peer?: RTCPeerConnection;
  private negotiation?: Negotiation;
  private ownMedia?: OwnMedia;
  private switchChannel?: SwitchChannel;
  private readonly timeLimits = createTimeLimits(() => {
    if (!this.isUp()) void this.moveToServer();
  });

  private startedAt = 0;
  private hasConnected = false;
  private hasRestartedIce = false;
  private isFalling = false;
  private isHandedOver = false;

  constructor(private readonly options: P2POptions) {
    const { api, devUser, callId, micOn, camOn } = options;
    this.snapshot = { status: 'idle', micOn, camOn };
    this.session = api.p2pSession(this.lifetime.signal);
    this.signalling = createSignalling({
      ...{ session: this.session, devUser, callId, isActive: this.active },
      isConnected: () => this.snapshot.status === 'connected',
      patience: () => this.patience(),
      onSignal: (signal) => this.handle(signal),
      onMovedToRoom: () => void this.adoptFallback(),
      onGiveUp: () => this.end('failed'),
    });
    this.session.accountSignal.addEventListener('abort', this.close);
    if (this.session.accountSignal.aborted) this.close();
  }

  async start(): Promise<void> {
    if (this.snapshot.status !== 'idle' || !this.active()) return;
    this.startedAt = Date.now();
    this.set({ status: 'connecting' });
    if (this.options.resumed) return this.moveToServer();
    try {
      await this.connect();
    } catch (error) {
      if (error instanceof ApiError && error.status === 503) await this.moveToServer();
      else this.end(isCallOver(error) ? 'over' : 'failed');
    }
  }

  /** Repeats the time checks, in case the timers were held up. */
  tick(): void {
    if (!this.active()) return;
    this.timeLimits.check();
    this.signalling.tick();
  }

  setMic = (on: boolean) => this.setDevice('micOn', on);
  setCam = (on: boolean) => this.setDevice('camOn', on);
  flipCamera = async () => this.ownMedia?.flipCamera();
  refreshCamera = async () => this.ownMedia?.refreshCamera();

  async moveToServer(): Promise<void> {
    if (!this.active() || this.isFalling) return;
    this.isFalling = true;
    const wasDown = !this.isUp();
    this.set({ status: 'fallback' });
    for (let attempt = 0; this.active(); attempt++) {
      try {
        return this.handOver(
          await this.session.fallback(this.options.devUser, this.options.callId),
        );
      } catch (error) {
        if (!this.active()) return;
        if (isCallOver(error)) return this.end('over');
        const pauseMs = FALLBACK_PAUSES_MS[attempt];
        if (!isTransient(error) || pauseMs === undefined) return this.end('failed');
        await this.pause(Math.max(pauseMs, msLeft(serverWait(error))));
      }
      if (wasDown && this.isUp() && this.active()) {
        this.isFalling = false;
        return this.set({ status: 'connected' });
      }
    }
  }

  close = (): void => {
    if (this.lifetime.signal.aborted) return;
    this.lifetime.abort();
    this.session.accountSignal.removeEventListener('abort', this.close);
    this.timeLimits.stop();
    this.signalling.stop();
    this.peer?.close();
    this.ownMedia?.stop();
  };

  private active = () => !this.lifetime.signal.aborted && !this.isHandedOver;
  private isUp = () => this.peer?.connectionState === 'connected';

  private set(change: Partial<P2PSnapshot>): void {
    if (this.lifetime.signal.aborted) return;
    this.snapshot = { ...this.snapshot, ...change };
    this.options.onChange(this.snapshot);
  }

  private end(status: 'failed' | 'over'): void {
    this.set({ status });
    this.close();
  }

  /** An outage after the first connect is left to the reconnect period and the fallback. */
  private patience(): number {
    if (this.isFalling) return Number.POSITIVE_INFINITY;
    return this.hasConnected ? PATIENCE.connected : PATIENCE.connecting;
  }

  /** Closing the connection ends the pause early, which the caller notices by itself. */
  private pause = (ms: number) =>
    sleep(Math.min(RETRY_TIMER_MAX, ms), this.lifetime.signal).catch(() => undefined);

  private async connect(): Promise<void> {
    const { devUser, callId, role, wantVideo } = this.options;
    const settings = await this.session.ice(devUser, callId);
    if (!this.active()) return;
    this.createPeer(settings);
    await this.ownMedia?.start(wantVideo);
    if (!this.active()) return;
    this.timeLimits.startConnecting(this.startedAt, settings.connectTimeoutMs);
    if (role === 'caller') await this.negotiation?.offer();
    this.signalling.startPolling();
  }

  private createPeer({ iceServers, relayOnly }: IceSettings): void {
    const iceTransportPolicy = relayOnly ? 'relay' : 'all';
    const peer = webrtc.createPeer({ iceServers, iceTransportPolicy, bundlePolicy: 'max-bundle' });
    this.peer = peer;
    this.negotiation = createNegotiation({
      peer,
      isCaller: this.options.role === 'caller',
      isActive: this.active,
      send: this.signalling.send,
    });
    const snapshot = () => this.snapshot;
    const report = (change: Partial<P2PSnapshot>) => this.set(change);
    this.ownMedia = createOwnMedia({ peer, snapshot, report });
    this.switchChannel = createSwitchChannel({ peer, snapshot, report });
    peer.ontrack = ({ track }) => void (track.kind === 'video' && this.set({ remoteVideo: track }));
    peer.onconnectionstatechange = () => this.onState(peer);
  }

  private async setDevice(device: 'micOn' | 'camOn', on: boolean): Promise<void> {
    this.setSwitches({ [device]: on });
    const kind = device === 'micOn' ? 'audio' : 'video';
    if (!on || !this.ownMedia?.lacks(kind)) return;
    // Only the media room can take a device that this connection was negotiated without. While the
    // device is still refused, moving would just cost the direct connection.
    const isAllowed = await this.ownMedia.canOpen(kind);
    if (!isAllowed) this.setSwitches({ [device]: false });
    else if (this.snapshot[device]) await this.moveToServer();
  }

  private setSwitches(change: Partial<P2PSnapshot>): void {
    this.set(change);
    this.ownMedia?.applySwitches();
    this.switchChannel?.send();
  }

  private async handle(signal: CallSignal): Promise<void> {
    if (!this.active()) return;
    this.timeLimits.peerAnswered();
    await this.negotiation?.handle(signal);
  }

  private onState(peer: RTCPeerConnection): void {
    if (!this.active()) return;
    const state = peer.connectionState;
    const mayRecover = this.hasConnected && !this.hasRestartedIce;
    if (state === 'connected') void this.onConnected(peer);
    else if (state === 'disconnected' || (state === 'failed' && mayRecover)) this.onLost(peer);
    else if (state === 'failed') void this.moveToServer();
  }

  private async onConnected(peer: RTCPeerConnection): Promise<void> {
    const connectMs = Date.now() - this.startedAt;
    this.timeLimits.connected();
    this.hasRestartedIce = false;
    const isFirst = !this.hasConnected;
    this.hasConnected = true;
    const path = await pathOf(peer);
    if (!this.active()) return;
    if (isFirst) this.signalling.startHeartbeat({ path, connectMs });
    if (!this.isUp()) return;
    const verificationCode = verificationCodeOf(
      peer.localDescription?.sdp,
      peer.remoteDescription?.sdp,
    );
    this.set({ status: 'connected', verificationCode, path });
  }

  private onLost(peer: RTCPeerConnection): void {
    // During a fallback the other person counts as away, and the call's clock stands still.
    this.set({ status: this.isFalling ? 'fallback' : 'reconnecting' });
    // The slow poll of a connected call would use up half of the reconnect period before it saw a
    // new offer.
    this.signalling.tick();
    this.timeLimits.lost();
    if (this.options.role === 'caller' && !this.hasRestartedIce) {
      this.hasRestartedIce = true;
      peer.restartIce();
    }
  }

  private handOver(record?: CallRecord): void {
    if (record && !this.lifetime.signal.aborted) this.options.onView(record);
    this.close();
  }

  /** The other end or the server has moved the call. */
  private async adoptFallback(): Promise<void> {
    if (!this.active()) return;
    this.isHandedOver = true;
    this.set({ status: 'fallback' });
    const { devUser, callId } = this.options;
    // When this read fails, the session's own poll brings the same record.
    this.handOver(await this.session.get(devUser, callId).catch(() => undefined));
  }
}
