/**
 * Downloads a file once for all who need it at about the same time, such as the screen and the
 * device's own copy. Nobody depends on somebody else's request: if it fails or stands still, they
 * send their own.
 */
import { sleep } from '#/base/retry';
import { isWaiting, msLeft, type Wait, waitFor } from '#/base/wait';
import type { AccountRequests } from '#/net/http/accountRequests';
import { linkSignals, reasonOf } from '#/net/http/linkedSignal';
import { type Content, download } from './mediaDownload';

/** Others wait this long for a server that doesn't answer, and then for each part of the file. */
const ANSWER_MS = 5_000;
const PART_MS = 20_000;
/** The device needs a moment to store what it has downloaded. Until then the screen finds it here. */
const HELD_MS = 5_000;
const MOST_HELD = 4;
const LARGEST_HELD = 4 * 1024 * 1024;

interface Transfer {
  readonly id: string;
  readonly account: AbortSignal;
  readonly content: Promise<Content>;
  /** Once it is over, others send their own request. */
  patience: Wait;
  hasEnded: boolean;
  /** Zero until the server has named it. */
  size: number;
  /** Forgets it some time after it has ended. */
  expiry?: ReturnType<typeof setTimeout>;
  readers: number;
  stop(): void;
}

export function createSharedDownloads({ scope, bind }: AccountRequests) {
  /** Under way or just ended. */
  const transfers = new Map<string, Transfer>();

  const forget = (transfer: Transfer) => {
    // Until it fires, the timer keeps the bytes in memory.
    clearTimeout(transfer.expiry);
    if (transfers.get(transfer.id) === transfer) transfers.delete(transfer.id);
  };

  function hold(transfer: Transfer, { bytes }: Content) {
    const isForgotten = transfers.get(transfer.id) !== transfer;
    if (isForgotten || bytes.length > LARGEST_HELD) return forget(transfer);
    transfer.hasEnded = true;
    transfer.expiry = setTimeout(() => forget(transfer), HELD_MS);
    const [oldest, ...others] = [...transfers.values()].filter(({ hasEnded }) => hasEnded);
    if (oldest && others.length >= MOST_HELD) forget(oldest);
  }

  function start(id: string, timeoutMs: number): Transfer {
    const account = scope.capture();
    const request = new AbortController();
    const onProgress = (size: number) => {
      transfer.patience = waitFor(PART_MS);
      transfer.size = size;
    };
    const transfer: Transfer = {
      id,
      account,
      content: bind(account).run(request.signal, (operation) =>
        download(operation, id, timeoutMs, onProgress),
      ),
      patience: waitFor(ANSWER_MS),
      hasEnded: false,
      size: 0,
      readers: 0,
      stop: () => request.abort(),
    };
    transfers.set(id, transfer);
    transfer.content.then(
      (content) => hold(transfer, content),
      () => forget(transfer),
    );
    return transfer;
  }

  /** The request ends when all its readers have given up. */
  async function follow(transfer: Transfer, signal: AbortSignal): Promise<Content> {
    let leave = () => {};
    const left = new Promise<never>((_, reject) => {
      leave = () => reject(reasonOf(signal));
    });
    signal.addEventListener('abort', leave, { once: true });
    transfer.readers += 1;
    try {
      const { type, bytes } = await Promise.race([transfer.content, left]);
      // Readers may change what they get.
      const isShared = transfer.readers > 1 || transfers.get(transfer.id) === transfer;
      return { type, bytes: isShared ? bytes.slice() : bytes };
    } finally {
      signal.removeEventListener('abort', leave);
      transfer.readers -= 1;
      if (transfer.readers === 0) transfer.stop();
    }
  }

  async function outlast(transfer: Transfer, signal: AbortSignal) {
    while (isWaiting(transfer.patience)) await sleep(msLeft(transfer.patience), signal);
  }

  async function read(id: string, timeoutMs: number, caller: AbortSignal): Promise<Content> {
    const running = transfers.get(id);
    if (running?.account !== scope.capture()) return follow(start(id, timeoutMs), caller);
    if (running.hasEnded) return follow(running, caller);
    const { signal, abort, close } = linkSignals(caller);
    let own: Promise<Content> | undefined;
    const readAgain = () => {
      if (signal.aborted) throw reasonOf(signal);
      forget(running);
      own ??= read(id, timeoutMs, signal);
      return own;
    };
    try {
      // A slow download may still end first.
      return await Promise.race([
        follow(running, signal).catch(readAgain),
        outlast(running, signal).then(readAgain, readAgain),
      ]);
    } finally {
      abort(undefined);
      close();
    }
  }

  return {
    read,
    /** Whether a file of at most this size is being downloaded. */
    isLoading(id: string, largest = Number.POSITIVE_INFINITY) {
      const transfer = transfers.get(id);
      return transfer?.account === scope.capture() && transfer.size <= largest;
    },
    /** Who asks from now on gets nothing that was downloaded or requested before. */
    clear() {
      for (const transfer of transfers.values()) forget(transfer);
    },
  };
}
