/*
 * Checks the rules behind the chat settings without rendering anything: who can clear which
 * copies, which changes ask first, when a failed save is reported, and how secrets are quoted in
 * shell examples. The storage and auto-delete tests share one helper that declines every question,
 * so a single string tells whether a change asked or saved. Alerts are replaced by spies
 * throughout.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ChatRow } from '#/model/records';
import { Alert } from '#/ui/overlays/dialogs';
import { chat } from '#test/sampleRows';
import { clearTarget } from './clear/clearTarget';
import { botLoginExample, hookExample } from './integrations/integrationTexts';
import { changeRetention, changeStorage } from './privacy/privacyChanges';
import { createSettingsState } from './sheet/settingsState';
import type { ChatSettingsHandlers } from './types';

/**
 * In seconds: 24 × 60 × 60.
 */
const DAY = 86_400;
// Puts the real Alert back, so that a spy and its call count don't carry over into the next test.
afterEach(() => void vi.restoreAllMocks());

// Rows without a list expect no scopes at all, as for a group where someone else is the admin.
test.each<[Partial<ChatRow>, string[]?]>([
  [{}, ['everyone']],
  [{ deviceOnly: true }, ['device', 'everyone']],
  [{ type: 'group', deviceOnly: true }, ['device']],
  [{ type: 'channel', admins: ['me'] }, ['everyone']],
  [{ type: 'group', admins: ['u1'] }, undefined],
  [{ live: undefined, deviceOnly: true }, undefined],
])('%j can be cleared in %j', (row, scopes) => {
  expect(clearTarget(chat(row), { device: vi.fn(), everyone: vi.fn() })?.scopes).toEqual(scopes);
});

/** Declines every question. Resolves to the question's title, or to "saved" if none was asked. */
async function outcome(
  row: Partial<ChatRow>,
  defaults: Partial<ChatSettingsHandlers>,
  change: (view: Parameters<typeof changeStorage>[0]) => Promise<void>,
) {
  // Collects question titles and saves in order. A change that saved in spite of a declined
  // question would give "title,saved" and fail the exact comparison.
  const seen: string[] = [];
  vi.spyOn(Alert, 'alert').mockImplementation((title, _body, buttons) => {
    seen.push(title);
    // Presses the first button, which is the one that declines.
    buttons?.[0]?.onPress?.();
  });
  const save = async () => void seen.push('saved');
  const settings = {
    general: 'server',
    onStorage: save,
    onRetention: save,
    ...defaults,
  } as ChatSettingsHandlers;
  // Uses the real run, so the changes pass through the same code as in the sheet.
  await change({ chat: chat(row), settings, run: createSettingsState().run });
  return seen.join();
}

// The general setting is "server" here, so null on a chat kept on the device counts as a move,
// while null on one kept on the server doesn't.
test.each([
  [false, 'device', 'Store on this device only'],
  [true, null, 'Store on the server'],
  [true, 'device', 'saved'],
  [false, null, 'saved'],
] as const)(
  'storage: on device %s, choosing %s gives "%s"',
  async (deviceOnly, choice, expected) => {
    expect(await outcome({ deviceOnly }, {}, (view) => changeStorage(view, choice))).toBe(expected);
  },
);

// The period in effect is 7 days, so one day asks. Null takes the general period: none at all
// asks, but 0 doesn't count as shorter. Picking 7 days again saves at once, even with a general
// period of one day.
test.each([
  [DAY, undefined, 'Shorten auto-delete?'],
  [null, undefined, 'Shorten auto-delete?'],
  [null, 0, 'saved'],
  [7 * DAY, DAY, 'saved'],
])(
  'auto-delete: choosing %s with the general period %s gives "%s"',
  async (seconds, generalRetention, expected) => {
    // The two periods differ on purpose: measured against the user's own 30 days, choosing 7 would
    // wrongly ask.
    const row = { effRetention: 7 * DAY, ownRetention: 30 * DAY };
    expect(await outcome(row, { generalRetention }, (view) => changeRetention(view, seconds))).toBe(
      expected,
    );
  },
);

test('an aborted save is reported only while the sheet is mounted', async () => {
  const alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  const { mount, run } = createSettingsState();
  const aborted = () => Promise.reject(new DOMException('ended', 'AbortError'));
  const unmount = mount();
  // A failed save makes run resolve to false instead of throwing.
  expect(await run(aborted)).toBe(false);
  unmount();
  await run(aborted);
  // One alert for two aborted saves: the first came while mounted, the second after unmounting.
  expect(alert).toHaveBeenCalledTimes(1);
});

test('a hostile secret cannot add a command to the examples', () => {
  // Each quote inside the address becomes '\'' in the shell text: it closes the quoted part, adds
  // a literal quote and opens a new part. The "rm x" thus stays within the address.
  expect(hookExample("http://h/a'; rm x; '")).toContain("POST 'http://h/a'\\''; rm x; '\\''' -H");
  expect(botLoginExample('a; rm x')).toBe("quelmor-connect login --token 'a; rm x'");
  // A token of plain characters is left without quotes, unlike the one above with its semicolon
  // and spaces.
  expect(botLoginExample('aZ_0-')).toBe('quelmor-connect login --token aZ_0-');
});
