/** Whether the composer fetches a preview of a link that is being typed. */
import { createPreference, readStored, writeStored } from './preference';

const NAME = 'qm-link-preview';
const preference = createPreference(true);

export async function initLinkPreviewPref(): Promise<void> {
  preference.set((await readStored(NAME)) !== 'off');
}

export function setLinkPreviewPref(isOn: boolean): void {
  preference.set(isOn);
  writeStored(NAME, isOn ? 'on' : 'off');
}

export const useLinkPreviewPref = preference.use;
