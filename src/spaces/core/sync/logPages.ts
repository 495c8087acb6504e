/**
 * Gives the pages of a space's log in order. The next page is requested as soon as one has arrived,
 * so that the server answers while the device works on it.
 */
import type { ServerMessage } from '#/model/records';

export const PAGE_SIZE = 100;

export interface LogPage {
  messages: ServerMessage[];
  isLast: boolean;
}

export interface LogPagesOptions {
  /** Everything up to here is known. */
  after: number;
  /** Asks the server for the operations that follow a sequence number. */
  request(after: number): Promise<ServerMessage[]>;
  /** Whether the server may be asked now. */
  mayAsk(): boolean;
}

export function createLogPages({ after, request, mayAsk }: LogPagesOptions) {
  let coming: Promise<ServerMessage[]> | undefined;

  function askAhead() {
    if (!mayAsk()) return;
    coming = request(after);
    // Whoever takes the page gets the failure. Nobody may take it after a stop.
    coming.catch(() => {});
  }

  return {
    /** Undefined when the server must not be asked now. */
    async next(): Promise<LogPage | undefined> {
      if (!coming) askAhead();
      const asked = coming;
      if (!asked) return undefined;
      coming = undefined;
      const messages = await asked;
      const top = messages.reduce((highest, { seq }) => Math.max(highest, seq), after);
      const isLast = messages.length < PAGE_SIZE;
      if (!isLast && top <= after) throw new Error('space page did not advance');
      after = top;
      if (!isLast) askAhead();
      return { messages, isLast };
    },
  };
}
