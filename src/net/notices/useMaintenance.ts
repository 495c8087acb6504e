/** Whether the server is in maintenance. The caller renders again when that changes. */
import { useSyncExternalStore } from 'react';
import { getMaintenance, type MaintenanceState, onMaintenance } from './maintenance';

export const useMaintenance = (): MaintenanceState =>
  useSyncExternalStore(onMaintenance, getMaintenance, getMaintenance);
