/** Pauses the engine in the background unless a call runs, and resumes it when it can work again. */

import { type Off, offAll } from '#/base/listeners';
import type { Store } from '#/base/store';
import type { LiveChatsEngine } from '#/engine/createLiveChats';
import type { ChatOperations } from '#/engine/liveChats.types';
import { createAwayGate } from '#/model/chats/awayGate';
import { resumeMessengerReaders } from '#/net/http/readPolicy';
import { getMaintenance, onMaintenance } from '#/net/notices/maintenance';
import { appLife } from '#/platform/appLife';
import type { AccountEvents } from './events';

/** Runs the step whenever the app returns to the foreground. */
export const onForeground = (step: () => void): Off =>
  appLife.onState((state) => {
    if (state === 'active') step();
  });

export function followAppState(
  engine: Pick<ChatOperations, 'pause' | 'resume'>,
  inCall: Store<boolean>,
): Off {
  const away = createAwayGate(engine);
  away.update(appLife.state(), inCall.get());
  return offAll(
    appLife.onState((state) => away.update(state, inCall.get())),
    inCall.subscribe(() => away.update(appLife.state(), inCall.get())),
    onForeground(() => {
      engine.resume();
      resumeMessengerReaders();
    }),
    onMaintenanceEnd(engine.resume),
  );
}

/** Runs the step whenever the engine reaches the server, at first or after an outage. */
export function onConnected(engine: LiveChatsEngine, step: () => void): Off {
  let wasConnected = false;
  return engine.subscribe(() => {
    const { live, offline } = engine.snapshot();
    const isNew = live && !offline && !wasConnected;
    wasConnected = live && !offline;
    if (isNew) step();
  });
}

/** Runs the step when the event stream is back, even after an outage too short to count as offline. */
export function onStreamReopened({ streamReady }: AccountEvents, step: () => void): Off {
  let wasOpen = false;
  return streamReady.subscribe(() => {
    if (wasOpen) step();
    wasOpen = true;
  });
}

function onMaintenanceEnd(step: () => void): Off {
  let wasOn = getMaintenance().on;
  return onMaintenance(() => {
    const { on } = getMaintenance();
    if (wasOn && !on) step();
    wasOn = on;
  });
}
