import { useSyncExternalStore } from 'react';
import { getMaintenance, type MaintenanceState, onMaintenance } from './maintenance';

export const useMaintenance = (): MaintenanceState =>
  useSyncExternalStore(onMaintenance, getMaintenance, getMaintenance);
