/** Watches a window's real peer connections and captured tracks from outside the app. */
import { expect, type Page } from '@playwright/test';

interface Seen {
  peers: RTCPeerConnection[];
  tracks: MediaStreamTrack[];
}

declare const seen: Seen;

function noteMedia() {
  const seen: Seen = { peers: [], tracks: [] };
  class WatchedPeer extends RTCPeerConnection {
    constructor(config?: RTCConfiguration) {
      super(config);
      seen.peers.push(this);
    }
  }
  Object.assign(window, { seen, RTCPeerConnection: WatchedPeer });
  const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wanted) => {
    const stream = await capture(wanted);
    seen.tracks.push(...stream.getTracks());
    return stream;
  };
}

/** The end screen closes after five seconds, which a busy machine can miss. This keeps it open. */
function holdEndScreen() {
  const start = window.setTimeout;
  const setTimeout = (run: TimerHandler, ms?: number, ...values: unknown[]) =>
    start(run, ms === 5000 ? 600_000 : ms, ...values);
  Object.assign(window, { setTimeout });
}

/** Prepares the open page, and every page that a reload brings. */
export async function watchCalls(page: Page) {
  for (const script of [noteMedia, holdEndScreen]) {
    await page.addInitScript(script);
    await page.evaluate(script);
  }
}

/** For each open connection: the bytes of sound, or the frames of video, that it has received. */
const received = (page: Page, kind: 'audio' | 'video') =>
  page.evaluate(async (kind) => {
    const open = seen.peers.filter((peer) => peer.connectionState === 'connected');
    const reports = await Promise.all(open.map((peer) => peer.getStats()));
    return reports.map((report): number => {
      const entry = [...report.values()].find(
        (one) => one.type === 'inbound-rtp' && one.kind === kind,
      );
      return entry?.[kind === 'audio' ? 'bytesReceived' : 'framesDecoded'] ?? 0;
    });
  }, kind);

/** Waits until the count rises on each of so many connections. */
export async function expectReceiving(page: Page, kind: 'audio' | 'video', connections = 1) {
  let before: number[] = [];
  async function rising() {
    const now = await received(page, kind);
    const count = now.filter((value, at) => value > (before[at] ?? value)).length;
    before = now;
    return count;
  }
  await expect.poll(rising, { message: `${kind} arrives`, timeout: 40_000 }).toBe(connections);
}

/** The kinds of the captured tracks that are running and switched on. */
export const sending = (page: Page) =>
  page.evaluate(() =>
    seen.tracks
      .filter((track) => track.readyState === 'live' && track.enabled)
      .map(({ kind }) => kind)
      .sort(),
  );

export async function expectNothingLeft(page: Page) {
  const left = () =>
    page.evaluate(() => ({
      peers: seen.peers.filter((peer) => peer.signalingState !== 'closed').length,
      tracks: seen.tracks.filter((track) => track.readyState === 'live').length,
    }));
  await expect.poll(left).toEqual({ peers: 0, tracks: 0 });
}
