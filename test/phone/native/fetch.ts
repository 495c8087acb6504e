/** The native half of expo/fetch, answered by the local server without a socket. */
import { type Host, SharedObject, standIn } from '../harness/standIn';

interface RequestOptions {
  method: string;
  headers: [string, string][];
}

interface Network {
  isOnline: boolean;
  failedRequests: string[];
  /** The HTML of pages on other sites, by address. */
  pages: Map<string, string>;
}

function createClasses(host: Host, network: Network) {
  /** Never settles once the process has been killed. */
  const whileRunning = <T>(work: Promise<T>) =>
    new Promise<T>((resolve, reject) => {
      work.then(
        (value) => host.later(() => resolve(value)),
        (error) => host.later(() => reject(error)),
      );
    });

  // Expo's subclass reads the fields through `super`, so they must be getters.
  class NativeResponse extends SharedObject {
    received?: Response;
    #reader?: ReadableStreamDefaultReader<Uint8Array>;

    get status() {
      return this.received?.status;
    }
    get statusText() {
      return this.received?.statusText;
    }
    get url() {
      return this.received?.url;
    }
    get redirected() {
      return false;
    }
    get _rawHeaders() {
      return [...(this.received?.headers ?? [])];
    }
    arrayBuffer() {
      return whileRunning(this.received!.arrayBuffer());
    }
    text() {
      return whileRunning(this.received!.text());
    }
    async startStreaming() {
      this.#reader = (this.received!.body ?? new Blob().stream()).getReader();
      void this.#forward(this.#reader);
      return null;
    }
    cancelStreaming() {
      // Rejects when the stream has failed already, which `#forward` has reported.
      this.#reader?.cancel().catch(() => undefined);
    }
    async #forward(reader: ReadableStreamDefaultReader<Uint8Array>) {
      try {
        for (;;) {
          const { done, value } = await whileRunning(reader.read());
          if (done) return this.emit('didComplete');
          this.emit('didReceiveResponseData', value);
        }
      } catch (error) {
        this.emit('didFailWithError', String(error));
      }
    }
  }

  class NativeRequest extends SharedObject {
    #cancelled = new AbortController();

    constructor(private readonly response: NativeResponse) {
      super();
    }
    async start(url: string, { method, headers }: RequestOptions, body: BodyInit | null) {
      const send = async () => {
        if (!network.isOnline) {
          network.failedRequests.push(`${method} ${url}`);
          throw new Error('Unable to resolve host');
        }
        const page = network.pages.get(url);
        if (page) return new Response(page, { headers: { 'Content-Type': 'text/html' } });
        const signal = AbortSignal.any([this.#cancelled.signal, host.ended]);
        return host.fetch(new Request(url, { method, headers, body, signal }));
      };
      this.response.received = await whileRunning(send());
    }
    cancel() {
      this.#cancelled.abort();
      this.response.cancelStreaming();
    }
  }

  return { NativeRequest, NativeResponse };
}

/** While `isOnline` is false new requests fail; the server's `/stream` switch drops open streams. */
export const network = standIn({
  state: (): Network => ({ isOnline: true, failedRequests: [], pages: new Map() }),
  install: (host, state) => ({ expo: { ExpoFetchModule: createClasses(host, state) } }),
});
