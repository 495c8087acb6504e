/*
 * Checks what submitDraft and saveLayout leave in the details state once a request has ended.
 * Callbacks stand in for the server: they change the state while the request is under way, then
 * succeed, fail or refuse. The rule under test is that finishing a request must not discard input
 * made during it.
 */
import { expect, test } from 'vitest';
import { ApiError } from '#/base/errors';
import { patch } from '#/base/store';
import type { DashboardLayout } from '#/net/types';
import { createDetailsState, saveLayout, submitDraft } from './detailsState';

const conflict = new ApiError(409, 'module_conflict', 'other content');
const offline = new Error('offline');

// The id is kept only when no answer came, so the same entry can be sent again. After a conflict
// the text stays but gets a new id, because the old one belongs to other content.
test.each([
  { name: 'accepted', body: '', isSameId: false },
  { name: 'accepted while more was typed', more: ', two', body: 'one, two', isSameId: false },
  { name: 'not answered', failure: offline, body: 'one', isSameId: true },
  { name: 'stored earlier with another text', failure: conflict, body: 'one', isSameId: false },
])('what is typed after an entry was $name', async ({ more, failure, body, isSameId }) => {
  const state = createDetailsState();
  patch(state, { draft: { ...state.get().draft, body: 'one' } });
  const { id } = state.get().draft;
  // The extra text is added before the callback ends, as if typed while waiting: 'one' becomes
  // 'one, two', and all of it must remain.
  const submitted = submitDraft(state, async (draft) => {
    if (more) patch(state, { draft: { ...draft, body: draft.body + more } });
    if (failure) throw failure;
  });
  // A failure must reach the caller as the very same error object, not be swallowed or wrapped.
  await (failure ? expect(submitted).rejects.toBe(failure) : submitted);
  expect(state.get().draft.body).toBe(body);
  expect(state.get().draft.id === id).toBe(isSameId);
});

test('the layout editor closes after saving, but not over a later change or a refusal', async () => {
  const state = createDetailsState();
  const layout: DashboardLayout = {};
  const later: DashboardLayout = { dateField: 'day' };
  // By default the callback writes back the same layout object, which counts as no change; passing
  // another one plays a later edit.
  const leftOpen = async (isSaved: boolean, edit = layout) => {
    patch(state, { editedLayout: layout });
    await saveLayout(state, layout, async () => {
      patch(state, { editedLayout: edit });
      return isSaved;
    });
    return state.get().editedLayout;
  };
  // The calls share one state, but each sets the edited layout anew, so no result depends on the
  // one before.
  expect([await leftOpen(true), await leftOpen(true, later), await leftOpen(false)]).toEqual([
    undefined,
    later,
    layout,
  ]);
});
