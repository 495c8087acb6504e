/** What the uploads of a user's and of a chat's picture have in common. */
import { ApiError } from '#/base/errors';
import { asRecord } from '#/base/json';
import { readRefusal } from './refusal';
import type { TimedResponse } from './timedFetch';

export const AVATAR_MS = 60_000;

/** The id of the new picture. Throws if the server refused it or named no id. */
export async function readAvatarId(response: TimedResponse): Promise<string> {
  if (!response.ok) throw await readRefusal(response, { waitsOn: [] });
  // An unreadable body fails below, like one without an id.
  const { avatar } = asRecord(await response.json().catch(() => undefined));
  if (!avatar) throw new ApiError(response.status, 'error', response.statusText);
  return avatar as string;
}
