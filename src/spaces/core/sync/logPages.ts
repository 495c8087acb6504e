/**
 * Gives the pages of a space's log in order. Several are requested at once, because a long log is
 * mostly waiting for answers.
 */
import type { ServerMessage } from '#/model/records';

export const PAGE_SIZE = 100;
const MAX_ASKED = 4;

export interface LogPage {
  messages: ServerMessage[];
  isLast: boolean;
}

export interface LogPagesOptions {
  /** Everything up to here is known. */
  after: number;
  /** The number of the last operation, or 0. Only the page that is due is requested beyond it. */
  lastSeq: number;
  /** Asks the server for the operations that follow a sequence number. */
  request(after: number): Promise<ServerMessage[]>;
  /** Whether the server may be asked now. */
  mayAsk(): boolean;
}

interface AskedPage {
  after: number;
  answer: Promise<ServerMessage[]>;
  hasFailed: boolean;
}

export function createLogPages({ after, lastSeq, request, mayAsk }: LogPagesOptions) {
  let asked: AskedPage[] = [];

  function ask(from: number): AskedPage {
    const page = { after: from, answer: request(from), hasFailed: false };
    // Whoever takes the page gets the failure. Nobody may take it after a stop.
    page.answer.catch(() => {
      page.hasFailed = true;
    });
    return page;
  }

  function askAhead() {
    // A page that holds an operation twice ends before the one behind it begins.
    if (!asked[0] || asked[0].after > after) asked = mayAsk() ? [ask(after), ...asked] : [];
    while (asked.length < MAX_ASKED && !asked.some(({ hasFailed }) => hasFailed)) {
      const last = asked.at(-1);
      if (!last || last.after + PAGE_SIZE >= lastSeq || !mayAsk()) return;
      asked.push(ask(last.after + PAGE_SIZE));
    }
  }

  return {
    /** Undefined when the server must not be asked now. */
    async next(): Promise<LogPage | undefined> {
      if (!asked[0]) askAhead();
      const page = asked.shift();
      if (!page) return undefined;
      const messages = await page.answer;
      const top = messages.reduce((highest, { seq }) => Math.max(highest, seq), page.after);
      const isLast = messages.length < PAGE_SIZE;
      if (!isLast && top <= page.after) throw new Error('space page did not advance');
      // Pages overlap where the log holds other messages than operations.
      after = Math.max(after, top);
      if (!isLast) askAhead();
      return { messages, isLast };
    },
  };
}
