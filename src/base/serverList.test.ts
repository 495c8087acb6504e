/*
 * Checks how the stored server list is parsed, how storage names are scoped, and what a restart
 * makes of the list file. Parsing and naming are tested as plain functions. The restart test loads
 * the modules afresh, because the active server and the switch flag are read only while they load.
 */
import { expect, test, vi } from 'vitest';
import { BUILT_IN, parseServerList, type ServerEntry, scopedName } from './serverList';

const server = (id: string): ServerEntry => ({ id, name: id, url: `https://${id}.example` });

test('a damaged list keeps its valid entries', () => {
  const empty = { servers: [], activeId: BUILT_IN, removed: [] };
  for (const text of ['', 'broken', 'null', '7', '{}', '{"servers":7}']) {
    expect(parseServerList(text), text).toEqual(empty);
  }
  const good = server('abcdefgh');
  const bad = [
    server('ABCDEFGH'),
    server('abcdefg'),
    { ...good, url: 'ftp://x' },
    { ...good, name: 1 },
  ];
  // `good` is still listed, so it is dropped from `removed`; `gonegone` is not listed, so the
  // built-in server becomes active.
  const stored = {
    servers: [...bad, good],
    activeId: 'gonegone',
    removed: [good, server('removed1')],
  };
  expect(parseServerList(JSON.stringify({ ...stored, switched: 1 }))).toEqual({
    servers: [good],
    activeId: BUILT_IN,
    removed: [server('removed1')],
  });
  // The ids run from server10 to server21. The list is cut to ten before the active id is looked
  // up, and server10 survives the cut.
  const many = Array.from({ length: 12 }, (_, n) => server(`server${n + 10}`));
  const { servers, activeId } = parseServerList(
    JSON.stringify({ servers: many, activeId: 'server10' }),
  );
  expect([servers.length, activeId]).toEqual([10, 'server10']);
});

test('storage names of different servers never collide', () => {
  expect(scopedName('qm-session', BUILT_IN)).toBe('qm-session');
  expect(scopedName('qm-session', 'abcdefgh')).toBe('qm-session.s-abcdefgh');
});

test('a crash during a write leaves a complete list; the switch flag is seen once', async () => {
  const start = async () => {
    vi.resetModules();
    const { preloadPlatform } = await import('#/platform/preload');
    await preloadPlatform();
    return { ...(await import('./serverList')), ...(await import('#/platform/files')) };
  };
  const first = await start();
  const list = { servers: [server('abcdefgh')], activeId: 'abcdefgh', removed: [] };
  await first.writeServers({ ...list, switched: true });
  // Recreates the moment between the two steps of a write: the text is complete, but only under
  // the temporary name.
  await first.files.move('documents', 'servers.json', 'servers.json.tmp');

  const second = await start();
  expect([second.SWITCHED_SERVER, second.SCOPE, second.API_URL]).toEqual([
    true,
    'abcdefgh',
    'https://abcdefgh.example',
  ]);
  // Loading the module starts the write that clears the flag without awaiting it, so the third
  // start must wait until the file has changed.
  await vi.waitFor(() => expect(second.readServers()).toEqual(list));
  expect((await start()).SWITCHED_SERVER).toBe(false);
});
