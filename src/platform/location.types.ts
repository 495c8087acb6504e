/** Where the device is. */
import type { Coordinates } from './pickers.types';

export interface DeviceLocation {
  /** Asks for the permission to read the position while the app is in use. */
  ask(): Promise<boolean>;
  servicesEnabled(): Promise<boolean>;
  lastKnown(limits: { maxAgeMs: number; accuracyMetres: number }): Promise<Coordinates | null>;
  /** A fresh, precise position. It has no time limit of its own. */
  current(): Promise<Coordinates>;
}
