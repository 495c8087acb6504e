/** What a sync run does with the events of the server's stream. */
import { waitFor } from '#/base/wait';
import type { Engine } from '#/engine/types';
import type { StreamEvent } from '#/net/types';
import { showPresence } from './presence';
import { STREAM_OPENS_MS, type SyncRun } from './runState';

function setStreaming({ input }: Engine, run: SyncRun, on: boolean) {
  run.streaming = on;
  if (input.streamingRef) input.streamingRef.current = on;
}

function onSignal(engine: Engine, run: SyncRun, event: 'ready' | 'ready_history' | 'sync') {
  if (event !== 'sync') {
    // The list may be unchanged, and the rows outdated by events that came before the gap.
    if (run.connections > 0) engine.state.outdated.rowsChanged();
    run.connections += 1;
    setStreaming(engine, run, true);
    engine.input.onStreamReady?.(event === 'ready_history');
  }
  engine.kickPass();
  engine.input.onSignal?.();
}

export function onStreamEvent(engine: Engine, run: SyncRun, event: StreamEvent): void {
  const { input, parts } = engine;
  if (event === 'call_history') input.onCallHistory?.();
  else if (typeof event === 'string') onSignal(engine, run, event);
  else if (event.type === 'typing') parts.typing.noteTyping(event.conv, event.user, event.on);
  else if (event.type === 'presence') showPresence(engine, event.user, event.on, event.at);
  else {
    run.changedIds.add(event.conv);
    run.loop.wake();
  }
}

/** Does nothing unless the stream was ready. */
export function onStreamClosed(engine: Engine, run: SyncRun): void {
  if (!run.streaming) return;
  setStreaming(engine, run, false);
  run.ackWait = waitFor(STREAM_OPENS_MS);
  // The next pass was planned 25 seconds ahead, on the assumption that events would arrive.
  if (!engine.state.paused) run.loop.wake();
  engine.input.onStreamClosed?.();
}
