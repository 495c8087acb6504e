/**
 * The browser's room client, which speaks to the local server's stand-in room. The pages of a call
 * connect as a mesh, the newcomer offering, and the app sees the same room as on the phone.
 */
import type {
  CreateRoom,
  LocalCamera,
  MediaParticipant,
  MediaRoom,
  RoomEvents,
} from './mediaRoom.types';
import { createMeshPeer, type Kind, type LocalTracks, type MeshPeer } from './meshPeer.web';
import { type Hub, type HubMessage, joinHub, type Switches } from './roomHub.web';
import { webrtc } from './webrtc';
import type { Facing, TrackHandle } from './webrtc.types';

const SPEAKER_CHECK_MS = 500;

interface Remote extends Switches {
  peer: MeshPeer;
  speaking: boolean;
}

/**
 * One instance can join repeatedly. Each connect makes a new AbortController, and leave aborts it,
 * closes the peers and stops the devices.
 */
class StandInRoom implements MediaRoom {
  /** Aborted when this page leaves the room. */
  private stay?: AbortController;
  private hub?: Hub;
  private readonly remotes = new Map<string, Remote>();
  private readonly tracks: LocalTracks = {};
  private ownVideo?: TrackHandle;
  private facing: Facing = 'user';

  constructor(private readonly events: RoomEvents) {}

  async connect(url: string, token: string): Promise<void> {
    const stay = new AbortController();
    this.stay = stay;
    this.facing = 'user';
    const hub = await joinHub(url, token, stay.signal, () => this.leave(stay));
    this.hub = hub;
    // The newcomer offers to everyone already present. Those pages only add a peer when they hear
    // of the newcomer and wait for its offer, so two offers don't cross.
    for (const other of hub.welcome.others) this.addRemote(other).offer();
    const timer = setInterval(() => this.checkSpeakers(), SPEAKER_CHECK_MS);
    stay.signal.addEventListener('abort', () => clearInterval(timer));
    // A stream that breaks means the same as one that ends: we are out of the room.
    const leave = () => this.leave(stay);
    this.listen(hub).then(leave, leave);
  }

  disconnect = async () => this.leave(this.stay);
  isConnected = () => this.hub !== undefined;
  setMicrophone = (on: boolean) => this.setDevice('audio', on);
  setCamera = (on: boolean) => this.setDevice('video', on);
  /** A mesh sends a single layer, so there is no quality to choose. */
  remoteCameras = () => [];

  participants(): MediaParticipant[] {
    const { mic, cam } = this.switches();
    const local = {
      identity: this.hub?.welcome.identity ?? '',
      ...{ isLocal: true, active: true, speaking: false, micOn: mic, camOn: cam },
      video: cam ? this.ownVideo : undefined,
    };
    const others = [...this.remotes.values()].map(({ identity, peer, speaking, mic, cam }) => ({
      ...{ identity, isLocal: false, active: peer.isActive(), speaking, micOn: mic, camOn: cam },
      video: cam ? peer.video() : undefined,
    }));
    return [local, ...others];
  }

  camera(): LocalCamera | undefined {
    if (!this.tracks.video) return undefined;
    return {
      isMuted: !this.switches().cam,
      settings: () => this.tracks.video?.getSettings() ?? {},
      // With the camera off, only the facing is remembered, and the next setCamera(true) captures
      // with it. With the camera on, the facing is stored after the capture has succeeded, so a
      // refused capture keeps the old value.
      restart: async (facing) => {
        if (this.switches().cam) await this.capture('video', facing);
        this.facing = facing;
        this.events.onChange();
      },
    };
  }

  /**
   * Reads the state from the tracks themselves; a device that was never captured counts as off.
   */
  private switches() {
    return { mic: this.tracks.audio?.enabled ?? false, cam: this.tracks.video?.enabled ?? false };
  }

  private async setDevice(kind: Kind, on: boolean): Promise<void> {
    // A stopped track can't be started again. Switching the camera off ends its track, so
    // switching it on captures a new one, while a microphone that was merely disabled is still
    // live and is just enabled.
    if (on && this.tracks[kind]?.readyState !== 'live') await this.capture(kind, this.facing);
    const track = this.tracks[kind];
    if (track) track.enabled = on;
    // A camera that is only disabled keeps its light on.
    if (kind === 'video' && !on) track?.stop();
    this.hub?.send(this.switches());
    this.events.onChange();
  }

  private async capture(kind: Kind, facing: Facing): Promise<void> {
    // The controller is read before the wait. If the room is left while the browser asks for
    // permission, the signal is aborted by the time the stream arrives, and the new track is
    // stopped instead of keeping the device on.
    const { stay } = this;
    const stream = await webrtc.capture(kind === 'audio' ? { audio: true } : { facing });
    const track = stream.getTracks()[0]!;
    if (!stay || stay.signal.aborted) return track.stop();
    this.tracks[kind]?.stop();
    this.tracks[kind] = track;
    if (kind === 'video') this.ownVideo = { sid: track.id, mediaStream: stream };
    // The peers share the tracks object, so they need only be told to read it again.
    for (const { peer } of this.remotes.values()) peer.tracksChanged();
  }

  private addRemote({ identity, mic, cam }: Switches): MeshPeer {
    const peer = createMeshPeer({
      tracks: this.tracks,
      send: (signal) => this.hub?.send({ to: identity, signal }),
      onChange: this.events.onChange,
      onError: (error) => this.events.onTrackFailed(error, true),
    });
    this.remotes.set(identity, { identity, mic, cam, peer, speaking: false });
    return peer;
  }

  private async listen(hub: Hub): Promise<void> {
    // Messages that still arrive from a hub this room has left are dropped.
    for await (const message of hub.messages) if (this.hub === hub) this.receive(message);
  }

  private receive(message: HubMessage): void {
    if (message.type === 'closed') {
      this.leave(this.stay, message.reason === 'sameIdentity');
      return;
    }
    // Looked up before the message is handled, so signals and switches from an identity that isn't
    // in the map are ignored.
    const remote = this.remotes.get(message.identity);
    if (message.type === 'joined') this.addRemote(message);
    else if (message.type === 'signal') remote?.peer.receive(message.signal);
    else if (message.type === 'switched' && remote) {
      Object.assign(remote, { mic: message.mic, cam: message.cam });
    } else if (message.type === 'left') {
      remote?.peer.close();
      this.remotes.delete(message.identity);
    }
    this.events.onChange();
  }

  private checkSpeakers(): void {
    for (const remote of this.remotes.values()) {
      // The level is asked only while the microphone is on, and onChange is called only when the
      // result differs from the last check.
      const speaking = remote.mic && remote.peer.isSpeaking();
      if (speaking === remote.speaking) continue;
      remote.speaking = speaking;
      this.events.onChange();
    }
  }

  private leave(stay: AbortController | undefined, isReplaced = false): void {
    // Leaving can be triggered by disconnect, by a closed message and by the end of the stream.
    // The first one aborts the controller, and the later ones stop here, so onDisconnected isn't
    // repeated.
    if (!stay || stay.signal.aborted) return;
    stay.abort();
    // Must be read before hub is cleared. If joining never got as far as a hub, the clean-up still
    // runs but no event is sent.
    const wasConnected = this.isConnected();
    this.hub = undefined;
    for (const { peer } of this.remotes.values()) peer.close();
    this.remotes.clear();
    for (const kind of ['audio', 'video'] as const) {
      this.tracks[kind]?.stop();
      this.tracks[kind] = undefined;
    }
    if (!wasConnected) return;
    this.events.onChange();
    this.events.onDisconnected(isReplaced);
  }
}

export const createRoom: CreateRoom = (_options, events) => new StandInRoom(events);
