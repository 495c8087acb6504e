/** Notes and task lists as plain text, for sending into a chat or another app. */
import { storedText } from '#/i18n/t';
import type { ChecklistItem, Note, Task } from '#/spaces/core/types';
import { dueLabel } from './dueDates';

const checkLine = (done: boolean, text: string) => `${done ? '☑' : '☐'} ${text}`;

/**
 * Empty parts are dropped before joining, so a note without a body gets no extra blank lines:
 * "Shop", "" and "☑ Eggs" give "Shop\n\n☑ Eggs".
 */
const paragraphs = (...texts: string[]) => texts.filter(Boolean).join('\n\n');

export function noteShareText(
  { title, body }: Pick<Note, 'title' | 'body'>,
  items: readonly Pick<ChecklistItem, 'done' | 'text'>[],
): string {
  return paragraphs(
    title.trim() || storedText('shared.space.ui.untitled'),
    body.trim(),
    items.map(({ done, text }) => checkLine(done, text)).join('\n'),
  );
}

export function tasksShareText(listTitle: string, tasks: readonly Task[], today: string): string {
  // Done tasks are only counted, not listed. The open ones keep the order in which the caller
  // passes them.
  const open = tasks.filter(({ done }) => !done);
  const doneCount = tasks.length - open.length;
  const lines = open.map(({ title, due, dueTime }) =>
    checkLine(false, due ? `${title} (${dueLabel(due, dueTime, today)})` : title),
  );
  // Without open tasks a fixed sentence takes the place of the list, and a count of zero becomes
  // an empty part that `paragraphs` removes.
  return paragraphs(
    listTitle.trim() || storedText('shared.space.ui.tasks'),
    lines.join('\n') || storedText('shared.space.ui.share.noOpen'),
    doneCount > 0 ? storedText('shared.space.ui.share.doneCount', { n: doneCount }) : '',
  );
}
