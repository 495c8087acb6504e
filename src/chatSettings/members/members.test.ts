/*
 * Checks which actions memberActions offers for each pairing of roles, and how the subscriber list
 * copes with overlapping and failing page requests. The paging tests hold every request open and
 * settle it by hand, so they decide the order in which answers arrive.
 */
import { expect, test } from 'vitest';
import { memberActions } from './roles';
import { createSubscriberList, type ReadPage } from './subscriberList';

// An owner may change anyone but themselves, an admin may only remove plain members, and a plain
// member may do nothing.
test.each([
  ['me', ['me', 'admin'], 'admin', ['revokeAdmin', 'makeOwner', 'removeMember']],
  ['me', ['me'], 'plain', ['makeAdmin', 'makeOwner', 'removeMember']],
  ['me', ['me'], 'me', []],
  ['boss', ['boss', 'me'], 'plain', ['removeMember']],
  ['boss', ['boss', 'me', 'admin'], 'admin', []],
  ['boss', ['boss', 'me'], 'boss', []],
  ['boss', ['boss'], 'plain', []],
])('with owner %s and admins %j, the row of %s offers %j', (owner, admins, id, actions) => {
  expect(memberActions({ owner, admins }, id)).toEqual(actions);
});

interface PageRequest {
  offset: number;
  resolve(page: Awaited<ReturnType<ReadPage>>): void;
  reject(error: Error): void;
}

/**
 * Requests are kept in the order they were made, so answer(1, …) settles the second one whatever
 * has been settled before.
 */
function pagedList() {
  const requests: PageRequest[] = [];
  const list = createSubscriberList(
    (offset) => new Promise((resolve, reject) => requests.push({ offset, resolve, reject })),
  );
  async function answer(at: number, ...refs: string[]) {
    requests[at]!.resolve({ subscribers: refs.map((ref) => ({ ref, name: ref })), total: 4 });
    // Gives load() a turn to store the page before the test reads the state.
    await Promise.resolve();
  }
  const refs = () => list.state.get().subscribers?.map(({ ref }) => ref);
  return { list, requests, answer, refs };
}

test('"Show more" is ignored while a page loads, and works again after a failure', async () => {
  const { list, requests, answer, refs } = pagedList();
  void list.reload();
  await answer(0, 'a', 'b');
  const failing = list.showMore();
  // Makes no request, because the call before it has already set isLoading. The retry below is
  // therefore request 2, and the offsets are 0, 2, 2.
  void list.showMore();
  requests[1]!.reject(new Error('offline'));
  await failing;
  expect([refs(), list.state.get().hasFailed]).toEqual([['a', 'b'], true]);
  void list.showMore();
  await answer(2, 'c');
  expect(requests.map(({ offset }) => offset)).toEqual([0, 2, 2]);
  expect([refs(), list.state.get().hasFailed]).toEqual([['a', 'b', 'c'], false]);
});

test('a page that was asked for before a reload is dropped', async () => {
  const { list, answer, refs } = pagedList();
  void list.reload();
  await answer(0, 'a', 'b');
  void list.showMore();
  void list.reload();
  // Request 2 is the second reload and is answered first. Request 1, the outdated "show more",
  // comes in last and must not add "c" and "d".
  await answer(2, 'b', 'c');
  await answer(1, 'c', 'd');
  expect(refs()).toEqual(['b', 'c']);
});
