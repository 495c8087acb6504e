/** A headless client for tests: one signed-in device that talks to the service without a socket. */
import type { Service } from './handler';

/** A response body, left untyped so that tests can read any field. */
// biome-ignore lint/suspicious/noExplicitAny: the point of a test is to look at untyped answers
export type Json = any;

export interface Reply {
  status: number;
  headers: Headers;
  body: Json;
}

export interface TestClient {
  id: string;
  device: string;
  tokens: { accessToken: string; refreshToken: string };
  /** The reply, refusals included. */
  ask(address: string, body?: unknown, headers?: Record<string, string>): Promise<Reply>;
  /** The answer's body; a refusal fails the test. */
  get(address: string, body?: unknown): Promise<Json>;
  /** Opens the event stream; `next` gives its blocks in order. */
  events(): Promise<{ next(): Promise<Json>; close(): Promise<void> }>;
}

/**
 * Shared by all clients of this module, so that each default phone number is new and signs in a
 * separate account.
 */
let phones = 0;

/**
 * Takes the method and path as one text, such as 'GET /v1/me'. Bytes go out unchanged without a
 * default content type; other bodies are sent as JSON.
 */
export async function ask(
  service: Pick<Service, 'handle'>,
  address: string,
  body?: unknown,
  headers: Record<string, string> = {},
): Promise<Reply> {
  const [method, path] = address.split(' ');
  const isRaw = body instanceof Uint8Array;
  const response = await service.handle(
    new Request(`http://localhost${path}`, {
      method,
      headers: { ...(isRaw ? {} : { 'Content-Type': 'application/json' }), ...headers },
      body: isRaw ? (body as BodyInit) : body === undefined ? undefined : JSON.stringify(body),
    }),
  );
  // Anything but JSON comes back as bytes, so an empty answer is an empty array and not undefined.
  const isJson = response.headers.get('Content-Type')?.startsWith('application/json');
  const answer = isJson ? await response.json() : new Uint8Array(await response.arrayBuffer());
  return { status: response.status, headers: response.headers, body: answer };
}

export interface NewClient {
  name?: string;
  phone?: string;
  device?: string;
}

export async function signIn(
  service: Pick<Service, 'handle'>,
  { name, phone = `+62811${String(++phones).padStart(7, '0')}`, device }: NewClient = {},
): Promise<TestClient> {
  // The code has to be requested before it can be verified. Neither reply's status is checked, so
  // a refusal shows up only when the missing user is read below.
  await ask(service, 'POST /v1/auth/otp', { phone });
  const sent = { phone, code: '123456', device: 'Test' };
  const { body: tokens } = await ask(service, 'POST /v1/auth/verify', sent);
  // Derived from the account id, so signing in twice with one phone gives the same device. Pass
  // `device` to get a second one.
  const ownDevice = device ?? `d${tokens.user.id.slice(1)}`;
  const client: TestClient = {
    id: tokens.user.id,
    device: ownDevice,
    tokens,
    // The token is read at each call, so replacing `client.tokens` takes effect at once. The
    // caller's headers come last and can override both defaults.
    ask: (address, body, headers) =>
      ask(service, address, body, {
        Authorization: `Bearer ${client.tokens.accessToken}`,
        'X-Device': ownDevice,
        ...headers,
      }),
    async get(address, body) {
      const reply = await client.ask(address, body);
      if (reply.status < 300) return reply.body;
      throw new Error(`${address}: ${reply.status} ${JSON.stringify(reply.body)}`);
    },
    events: () => readEvents(service, client.tokens.accessToken),
  };
  if (name) await client.get('PATCH /v1/me', { name });
  return client;
}

async function readEvents(service: Pick<Service, 'handle'>, token: string) {
  const headers = { Authorization: `Bearer ${token}`, Accept: 'text/event-stream' };
  const request = new Request('http://localhost/v1/events?scoped=1', { headers });
  const { body, status } = await service.handle(request);
  if (!body || status !== 200) throw new Error(`no stream: ${status}`);
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  // Kept between calls to `next`, since one chunk may hold several blocks or only part of one.
  let text = '';
  return {
    async next() {
      while (!text.includes('\n\n')) {
        const { value, done } = await reader.read();
        // An ended stream gives undefined, and an unfinished block is dropped.
        if (done) return undefined;
        text += value;
      }
      const [block = ''] = text.split('\n\n', 1);
      // The 2 skips the blank line's two newlines, leaving the following block at the start.
      text = text.slice(block.length + 2);
      // The data's fields end up beside the name: 'conv' with {"c":"x"} gives { name: 'conv', c:
      // 'x' }. A block of another form gives an undefined name.
      const [, name, data] = block.match(/^event: (\w+)(?:\ndata: (.+))?$/) ?? [];
      return { name, ...(data ? JSON.parse(data) : {}) };
    },
    close: () => reader.cancel(),
  };
}

let messages = 0;
/**
 * Padding keeps every id 25 characters long, and the counter keeps them distinct within this
 * module.
 */
export const messageId = () => `m${String(++messages).padStart(24, '0')}`;
