/**
 * What runs behind the screens: waking the engine when the user comes back, resting it when the app
 * goes, push, and what an earlier server left behind. Each duty gives back what ends it.
 */
import type { Off } from '#/base/listeners';
import type { ChatOperations } from '#/engine/liveChats.types';
import { isFloating } from '#/lock/appLock';
import { createAwayGate } from '#/model/chats/awayGate';
import { clearDelivered, push } from '#/net/clients';
import { resumeMessengerReaders } from '#/net/http/readPolicy';
import { getMaintenance, onMaintenance } from '#/net/notices/maintenance';
import { freshSignIns } from '#/net/notices/signInAlerts';
import { purgeRemovedServers } from '#/net/servers/serverPurge';
import { appLife } from '#/platform/appLife';
import type { AppState } from '#/platform/appLife.types';
import { watchSignIns } from './signInWatch';

type Engine = Pick<ChatOperations, 'pause' | 'resume'>;

const onActive = (step: () => void) =>
  appLife.onState((state) => {
    if (state === 'active') step();
  });

/** For as long as the shell is there, whoever is signed in. */
export function startShellDuties(engine: Engine): Off {
  void purgeRemovedServers();
  void push.retryLeftToken();
  const away = createAwayGate(engine);
  away.update(appLife.state(), false);
  const offs = [
    onActive(() => void push.retryLeftToken()),
    appLife.onState((state: AppState) => away.update(state, false)),
    onActive(() => {
      engine.resume();
      resumeMessengerReaders();
    }),
    onMaintenanceEnd(engine.resume),
  ];
  return () => {
    for (const off of offs) off();
  };
}

function onMaintenanceEnd(step: () => void): Off {
  let wasOn = getMaintenance().on;
  return onMaintenance(() => {
    const { on } = getMaintenance();
    if (wasOn && !on) step();
    wasOn = on;
  });
}

/**
 * While an account is in use. News of other sign-ins need `showDevices`: a place where the user can
 * sign those devices out.
 */
export function startAccountDuties(userId: string, showDevices?: () => void): Off {
  const clear = () => {
    if (!isFloating()) void clearDelivered();
  };
  if (appLife.state() === 'active') clear();
  const offs = [push.keepPushRegistered(), onActive(clear)];
  if (showDevices) offs.push(watchSignIns(() => freshSignIns(userId), showDevices));
  return () => {
    for (const off of offs) off();
  };
}
