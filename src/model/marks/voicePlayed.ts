/**
 * Tracks which received voice notes were played; the others show a dot. Notes older than a baseline
 * time count as played, so old dots don't return on first start or when the list is trimmed.
 */

import { useSyncExternalStore } from 'react';
import { parseRecord } from '#/base/json';
import { createStore } from '#/base/store';
import type { MessageRow } from '#/model/records';

/** One text, read and written as a whole. */
interface TextStore {
  read(): Promise<string | null | undefined>;
  write(text: string): Promise<void> | void;
}

interface PlayedNote {
  id: string;
  /** When it was sent, in milliseconds. */
  at: number;
}

const MAX_PLAYED = 500;

interface PlayedLog {
  /** Notes sent up to this time count as played. */
  since: number;
  played: ReadonlyMap<string, PlayedNote>;
}

const byId = (notes: PlayedNote[]) => new Map(notes.map(({ id, at }) => [id, { id, at }]));

/** Adds a note. Past the limit the oldest are dropped, and the baseline moves up to cover them. */
function withPlayed({ since, played }: PlayedLog, note: PlayedNote): PlayedLog {
  const notes = [...played.values(), note];
  if (notes.length <= MAX_PLAYED) return { since, played: byId(notes) };
  const dropped = notes.sort((a, b) => a.at - b.at).splice(0, notes.length - MAX_PLAYED);
  return { since: Math.max(since, dropped.at(-1)!.at), played: byId(notes) };
}

export function createVoicePlayed() {
  // Nothing counts as unplayed until the stored log has been read.
  const log = createStore<PlayedLog>({ since: Number.POSITIVE_INFINITY, played: new Map() });
  let store: TextStore | undefined;

  function isNew({ id, at }: MessageRow) {
    const { since, played } = log.get();
    return at !== undefined && at > since && !played.has(id);
  }

  async function save() {
    const { since, played } = log.get();
    try {
      await store?.write(JSON.stringify({ since, played: [...played.values()] }));
    } catch {
      // The marks in memory still apply until the app closes.
    }
  }

  return {
    subscribe: log.subscribe,
    async init(from: TextStore, now = Date.now()) {
      store = from;
      const { since, played } = await readLog(from);
      const isKnown = typeof since === 'number';
      const notes = Array.isArray(played) ? played.filter(isNote) : [];
      log.set({ since: isKnown ? since : now, played: byId(notes) });
      if (!isKnown) void save();
    },
    mark(message: MessageRow) {
      const { id, at } = message;
      if (!at || !isNew(message)) return;
      log.change((before) => withPlayed(before, { id, at }));
      void save();
    },
    isUnplayed: (message: MessageRow) =>
      message.kind === 'audio' && message.from !== 'me' && isNew(message),
  };
}

async function readLog(store: TextStore): Promise<Record<string, unknown>> {
  try {
    return parseRecord((await store.read()) ?? '{}') ?? {};
  } catch {
    return {};
  }
}

function isNote(entry: unknown): entry is PlayedNote {
  const note = entry as Partial<PlayedNote> | null;
  return typeof note?.id === 'string' && typeof note.at === 'number';
}

/** The marks for the active server. Switching servers restarts the app. */
const marks = createVoicePlayed();

export const initVoicePlayed = marks.init;
export const markVoicePlayed = marks.mark;

export function useVoiceUnplayed(message: MessageRow): boolean {
  const isUnplayed = () => marks.isUnplayed(message);
  return useSyncExternalStore(marks.subscribe, isUnplayed, isUnplayed);
}
