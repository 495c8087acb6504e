/** The faults of the search. Each hits one request or one write of a device. */
import type { Device } from '#test/simulation/device';
import { delay, type Exchange } from '#test/simulation/network';

const LATE_MS = 5000;
const STORE_FULL_MS = 5000;

const lose = () => Promise.reject(new TypeError('network request failed'));

type RequestFault = (exchange: Exchange, device: Device) => Promise<Response>;
type WriteFault = (device: Device) => void;

export const requestFaults: Record<string, RequestFault> = {
  'lost-request': lose,
  async 'lost-answer'({ send }) {
    await send();
    return lose();
  },
  /** The connection ends after the headers. */
  async 'cut-answer'({ send }) {
    const { status, headers, body } = await send();
    const cut = new ReadableStream({ pull: (stream) => stream.error(new TypeError('terminated')) });
    return new Response(body && cut, { status, headers });
  },
  async 'late-answer'({ send, signal }) {
    const answer = await send();
    await delay(LATE_MS, signal);
    return answer;
  },
  /** The server gets the request twice. */
  async 'repeated-answer'({ send }) {
    await send();
    return send();
  },
  /** The server has carried the request out, but the app doesn't learn of it. */
  async 'kill-in-request'({ send }, device) {
    await send();
    device.kill();
    return lose();
  },
};

/** These happen when the write is complete. */
export const writeFaults: Record<string, WriteFault> = {
  'kill-after-write': (device) => device.kill(),
  'full-storage': (device) => device.fillStore(STORE_FULL_MS),
};
