/**
 * Tracks which received voice notes were played; the others show a dot. Notes older than a baseline
 * time count as played, so old dots don't return on first start or when the list is trimmed.
 */
import { useSyncExternalStore } from 'react';
import { createListeners } from '#/base/listeners';
import { readRecord } from '#/model/bodies/markerBody';
import type { MessageRow } from '#/model/records';

/** One text, read and written as a whole. */
export interface TextStore {
  read(): Promise<string | null | undefined>;
  write(text: string): Promise<void> | void;
}

interface PlayedNote {
  id: string;
  /** When it was sent, in milliseconds. */
  at: number;
}

const MAX_PLAYED = 500;

export function createVoicePlayed() {
  const { subscribe, notify } = createListeners();
  let store: TextStore | undefined;
  /** Nothing is unplayed before the record was read. */
  let since = Number.POSITIVE_INFINITY;
  let played = new Map<string, PlayedNote>();

  async function save() {
    try {
      await store?.write(JSON.stringify({ since, played: [...played.values()] }));
    } catch {
      // The marks in memory still apply until the app closes.
    }
  }

  return {
    subscribe,
    async init(from: TextStore, now = Date.now()) {
      store = from;
      const record = await readLog(from);
      const isKnown = typeof record.since === 'number';
      since = isKnown ? (record.since as number) : now;
      const notes = Array.isArray(record.played) ? record.played.filter(isNote) : [];
      played = new Map(notes.map(({ id, at }) => [id, { id, at }]));
      if (!isKnown) void save();
      notify();
    },
    mark({ id, at }: MessageRow) {
      if (!at || at <= since || played.has(id)) return;
      played.set(id, { id, at });
      if (played.size > MAX_PLAYED) {
        const notes = [...played.values()].sort((a, b) => a.at - b.at);
        for (const old of notes.splice(0, notes.length - MAX_PLAYED)) {
          since = Math.max(since, old.at);
        }
        played = new Map(notes.map((note) => [note.id, note]));
      }
      void save();
      notify();
    },
    isUnplayed: ({ kind, from, at, id }: MessageRow) =>
      kind === 'audio' && from !== 'me' && at !== undefined && at > since && !played.has(id),
  };
}

async function readLog(store: TextStore): Promise<Record<string, unknown>> {
  try {
    return readRecord((await store.read()) ?? '{}') ?? {};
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
