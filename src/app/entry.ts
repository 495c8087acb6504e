/**
 * The process starts here. Nothing of the app loads before the random source is installed and the
 * entries that modules read while loading have been loaded.
 */
import '#/platform/preload';
import '#/platform/notifyKit';

import { registerRootComponent } from 'expo';
import { scheduleSendTask } from '#/engine/schedule/scheduleReminders';
import { timedWake } from '#/platform/timedWake';
import { Root } from './start/Root';

// The system may start the process for this alone, without a screen.
timedWake?.onWake(scheduleSendTask);

registerRootComponent(Root);
