/** The people of the demo chats, known from the start. */
import type { PersonEntry } from '#/model/people/people';

/**
 * The ids must match those in the demo chats, where they name private chats, members, admins and
 * senders. 'tono' and 'putu' appear in groups only. The user, 'me', and the channel have no entry
 * here.
 */
export const DEMO_PEOPLE: readonly PersonEntry[] = [
  { id: 'sari', name: 'Sari Wulandari', hue: 335, online: true },
  { id: 'bagas', name: 'Bagas Pratama', hue: 210, online: true },
  { id: 'ibu', name: 'Ibu', hue: 28 },
  { id: 'yuki', name: '\u9ad8\u6a4b \u7531\u7d00', hue: 265 },
  { id: 'minjun', name: '\uae40\ubbfc\uc900', hue: 165 },
  { id: 'dewi', name: 'Dewi Anggraini', hue: 300, online: true },
  { id: 'tono', name: 'Hartono Kusuma', hue: 95 },
  { id: 'clara', name: 'Clara Simanjuntak-Hutagalung', hue: 12 },
  { id: 'rizal', name: 'Rizal Maulana', hue: 190 },
  { id: 'putu', name: 'Putu Ayu', hue: 50 },
];
