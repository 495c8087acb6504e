/*
 * Checks which of six actions abilitiesIn allows in nine kinds of chat. Each case lays a few
 * fields over a shared base chat, so it shows just what sets that chat apart. The group and the
 * first channel have another admin, so pinning is missing there, while the own channel has it.
 */
import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { chat, group } from '#test/openChatView';
import { abilitiesIn } from './abilities';

test.each<[string, Partial<ChatRow>, string[]]>([
  ['the demo', { live: undefined }, ['forward', 'write']],
  ['a direct chat', {}, ['delete', 'edit', 'forward', 'pin', 'write']],
  ['an encrypted chat', { e2ee: true }, ['delete', 'forward', 'pin', 'write']],
  ['a chat kept on the device', { deviceOnly: true }, ['delete', 'forward', 'pin', 'write']],
  ['a blocked person', { blocked: true }, ['delete', 'edit', 'forward', 'pin']],
  ['a group', { ...group, admins: ['u2'] }, ['delete', 'edit', 'forward', 'leave', 'write']],
  ['a removed group', { ...group, removed: true }, []],
  ['a channel', { type: 'channel', admins: ['u2'] }, ['delete', 'edit', 'forward']],
  [
    'an own channel',
    { type: 'channel', admins: ['me'] },
    ['delete', 'edit', 'forward', 'pin', 'write'],
  ],
])('what may be done in %s', (_, part, allowed) => {
  const can = abilitiesIn({ ...chat, ...part });
  const asked = ['delete', 'edit', 'forward', 'leave', 'pin', 'write'] as const;
  // The filter keeps the order of asked, so the expected names must be in alphabetical order too.
  expect(asked.filter((name) => can[name])).toEqual(allowed);
});
