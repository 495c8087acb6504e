/**
 * Long work would freeze the app, because it shares its only thread with the screen. Work that calls
 * this between its steps stops for a moment after every 50 ms, so that the screen can draw and react.
 */
import { sleep } from './retry';

const TURN_MS = 50;

export type GiveWay = () => Promise<void>;

export function createScreenTurns(): GiveWay {
  let since = Date.now();
  return async () => {
    const passed = Date.now() - since;
    // It is negative after the clock was set back.
    if (passed >= 0 && passed < TURN_MS) return;
    await sleep(0);
    since = Date.now();
  };
}
