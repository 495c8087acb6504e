/*
 * Checks how failures become texts. A known code decides first, then the status, and what neither
 * covers gets a general text. One person is registered beforehand because the group text looks up
 * names by id.
 */
import { expect, test } from 'vitest';
import { t } from '#/i18n/t';
import { pollVoteError } from '#/model/messages/polls';
import { registerPeople } from '#/model/people/people';
import { channelErrorKey } from './channels';
import { directE2eeError, groupE2eeError, sendRefusedText } from './refusals';

test('the text for a refusal depends on its code first, then on its status', () => {
  registerPeople([{ userId: 't1', name: 'Zoe' }], 'me');
  const voteError = (error?: object) => pollVoteError(error, t);
  // This and the next case share status 404, so the code alone tells a closed poll from one that
  // is gone.
  expect(voteError({ status: 404, code: 'poll_closed' })).toBe(t('shared.poll.closed'));
  expect(voteError({ status: 404, code: 'x' })).toBe(t('shared.poll.gone'));
  expect(voteError({ status: 403, code: 'group_frozen' })).toBe(t('shared.group.frozen'));
  expect(voteError()).toBe(t('shared.poll.failed'));
  expect(channelErrorKey({ code: 'channel_limit' })).toBe('shared.channel.limit');
  expect(channelErrorKey(null)).toBe('shared.channel.failed');
  // Names keep the order of the ids, and the unregistered 'nobody' reads as 'The other person'.
  expect(groupE2eeError({ code: 'members_without_keys', userIds: ['t1', 'nobody'] })).toContain(
    'Zoe, The other person',
  );
  expect(directE2eeError({ code: 'members_without_keys' })).toBeTruthy();
  expect(directE2eeError({ code: 'forbidden' })).toBeUndefined();
  expect(sendRefusedText({ status: 413 })).toContain('too large');
});
