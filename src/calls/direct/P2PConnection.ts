/**
 * One attempt to carry a one-to-one call over a direct peer connection. When it doesn't connect in
 * time, or breaks and stays broken, it asks the server to move the call to the media room.
 * Every step that continues after a wait first checks that the connection is still active.
 */
import { ApiError, isTransient } from '#/base/errors';
import { serverRetryAt, sleep } from '#/base/retry';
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
  /** The other end's peer connection died with our old one, so the call goes to the room at once. */
  resumed?: boolean;
  micOn: boolean;
  camOn: boolean;
  onChange(snapshot: P2PSnapshot): void;
  /** Receives the call's record after the move to the media room. */
  onView(record: CallRecord): void;
}

const DEADLINE_CHECK_MS = 400;
const DEFAULT_CONNECT_WINDOW_MS = 5000;
const CONNECT_LIMIT_MS = 25_000;
const RECONNECT_GRACE_MS = 8000;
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
  /** Tells the other end about our microphone and camera. */
  private channel?: RTCDataChannel;

  private startedAt = 0;
  private connectWindowMs = DEFAULT_CONNECT_WINDOW_MS;
  private deadline = 0;
  private deadlineCheck?: ReturnType<typeof setInterval>;
  private grace?: ReturnType<typeof setTimeout>;
  private lostSince = 0;
  private hasSeenPeer = false;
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
    this.checkDeadline();
    if (this.lostSince && Date.now() - this.lostSince >= RECONNECT_GRACE_MS) this.endGrace();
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
        await this.pause(Math.max(pauseMs, serverRetryAt(error) - Date.now()));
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
    clearInterval(this.deadlineCheck);
    clearTimeout(this.grace);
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
    if (Number.isFinite(settings.connectTimeoutMs))
      this.connectWindowMs = settings.connectTimeoutMs;
    this.deadline = Date.now() + this.connectWindowMs;
    this.deadlineCheck = setInterval(() => this.checkDeadline(), DEADLINE_CHECK_MS);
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
    this.ownMedia = createOwnMedia({
      peer,
      snapshot: () => this.snapshot,
      report: (change) => this.set(change),
    });
    peer.ontrack = ({ track }) => void (track.kind === 'video' && this.set({ remoteVideo: track }));
    peer.onconnectionstatechange = () => this.onState(peer);
    // Both ends make the same channel, so it needs no announcement.
    this.channel = peer.createDataChannel('state', { negotiated: true, id: 0 });
    this.channel.onopen = () => this.tellState();
    this.channel.onmessage = ({ data }) => this.readState(data);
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
    this.tellState();
  }

  private tellState(): void {
    const { micOn: mic, camOn: cam } = this.snapshot;
    try {
      if (this.channel?.readyState === 'open') this.channel.send(JSON.stringify({ mic, cam }));
    } catch {
      // The channel is closing, and the connection's state reports that.
    }
  }

  private readState(text: string): void {
    try {
      const { mic, cam } = JSON.parse(text);
      this.set({ peerMicOn: mic !== false, peerCamOn: cam !== false });
    } catch {
      // Anything but a JSON object is not meant for this version.
    }
  }

  private async handle(signal: CallSignal): Promise<void> {
    if (!this.active()) return;
    // The other end may have waited long for its permissions, so its timeout starts again.
    if (!this.hasSeenPeer)
      this.deadline = Math.max(this.deadline, Date.now() + this.connectWindowMs);
    this.hasSeenPeer = true;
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
    clearTimeout(this.grace);
    clearInterval(this.deadlineCheck);
    this.lostSince = 0;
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
    this.set({ status: 'reconnecting' });
    // The slow poll of a connected call would use up half of the reconnect period before it saw a
    // new offer.
    this.signalling.tick();
    if (!this.lostSince) {
      this.lostSince = Date.now();
      this.grace = setTimeout(() => this.endGrace(), RECONNECT_GRACE_MS);
    }
    if (this.options.role === 'caller' && !this.hasRestartedIce) {
      this.hasRestartedIce = true;
      peer.restartIce();
    }
  }

  private endGrace(): void {
    if (!this.isUp()) void this.moveToServer();
  }

  private checkDeadline(): void {
    if (!this.deadline || this.hasConnected) return;
    const now = Date.now();
    if (now > this.deadline || now - this.startedAt > CONNECT_LIMIT_MS) void this.moveToServer();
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
