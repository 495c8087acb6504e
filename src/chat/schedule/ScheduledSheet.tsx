/** The messages of this chat that wait to be sent. Each can be edited, deleted or sent at once. */

import { useState } from 'react';
import type { MessageId } from '#/base/ids';
import { useChatProps } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import type { ScheduleApi } from '#/engine/liveChats.types';
import { scheduleErrorKey } from '#/engine/schedule/scheduleRules';
import { useScheduled } from '#/engine/schedule/useScheduled';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import type { ScheduledMessage } from '#/net/types';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { EditScheduled, type ScheduledChange } from './EditScheduled';
import { ScheduledCard } from './ScheduledCard';

/**
 * Lists the waiting messages of a chat and lets one at a time be edited in its place.
 * `useScheduledList` holds the state: the loaded list, the message being edited, the armed delete
 * button and the one action that all requests share. Each request passes through its `run`, which
 * reloads the list afterwards, so the cards follow what the list says and not a local guess. The
 * sheet itself only chooses between loading, failure, empty and filled, and wires each card to
 * these operations.
 */
export function ScheduledHost({ visible, onClose }: SheetHostProps<'scheduled'>) {
  const { chat, scheduleApi } = useChatProps();
  if (!visible || chat.removed) return null;
  return <ScheduledSheet chat={chat} api={scheduleApi} onClose={onClose} />;
}

/**
 * Joins the loaded list with the editing state, so the returned `list` can hold one message more
 * than was loaded.
 */
function useScheduledList(api: ScheduleApi, chat: ChatRow) {
  const t = useT();
  const { list, failed, reload } = useScheduled(api, chat, true);
  const action = useAction();
  /** As it was when the editing began. */
  const [editing, setEditing] = useState<ScheduledMessage>();
  /** The message whose delete button has been pressed once. */
  const [armedId, setArmedId] = useState<string>();

  // Opens the editor for a message, or closes it when called without one. Either way the armed
  // button and the old error are dropped, as they belong to the view being left.
  function edit(message?: ScheduledMessage) {
    setArmedId(undefined);
    action.setError();
    setEditing(message);
  }
  // The reload follows a failure as well as a success, because a refusal often means that the list
  // shown is out of date. It belongs to the operation, so the buttons stay disabled until it has
  // been started.
  function run(operation: () => Promise<unknown>, onDone?: () => void) {
    setArmedId(undefined);
    const errorText = (error: unknown) => t(scheduleErrorKey(error));
    void action.run(() => operation().finally(reload), { onDone, errorText });
  }
  // A message that is sent or deleted meanwhile leaves the list, but what was typed must stay.
  const missing = list?.some(({ id }) => id === editing?.id) ? undefined : editing;
  // Without a loaded list nothing can be said to be gone. While an action runs, the message may be
  // absent because of that very action, so the notice waits until it ends.
  const isGone = missing && list && !action.busy;
  return {
    list: missing ? [missing, ...(list ?? [])] : list,
    failed,
    reload,
    busy: action.busy,
    error: isGone ? t('shared.schedule.error.gone') : action.error,
    editingId: editing?.id,
    armedId,
    edit,
    // The first press arms the button and the second one cancels the message. Only one id is held:
    // pressing delete on A and then on B arms B and deletes nothing.
    remove: (id: MessageId) =>
      id === armedId ? run(() => api.cancelScheduled(id)) : setArmedId(id),
    // Asks for no second press, but disarms a delete button through `run`.
    sendNow: (id: MessageId) => run(() => api.sendScheduled(id)),
    // If neither the text nor the time changed, the editor closes without a request. Otherwise it
    // closes only on success, so a failed save keeps what was typed.
    save: (id: MessageId, change: ScheduledChange) =>
      change.body === undefined && !change.sendAt
        ? edit()
        : run(
            () => api.reschedule(id, change),
            () => edit(),
          ),
  };
}

interface ScheduledSheetProps {
  chat: ChatRow;
  api: ScheduleApi;
  onClose(): void;
}

/**
 * Cards and editor are keyed by the message's id. If [a, b, c] reloads as [a, c] while b is
 * edited, the list becomes [b, a, c], and the key lets the editor move to the front with its
 * state.
 */
function ScheduledSheet({ chat, api, onClose }: ScheduledSheetProps) {
  const t = useT();
  // `on` gathers what remains: `reload`, `edit`, `remove`, `sendNow` and `save`.
  const { list, failed, busy, error, editingId, armedId, ...on } = useScheduledList(api, chat);
  // While editing, the sheet is sticky, and going back leaves the editor instead of the sheet.
  const isEditing = editingId !== undefined;
  return (
    <Sheet
      title={t('shared.schedule.listTitle')}
      sticky={isEditing}
      onBack={isEditing ? () => on.edit() : undefined}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{error}</ErrorText>
          <Button variant="secondary" label={t('shared.invite.close')} onPress={onClose} />
        </>
      }
    >
      {!list && failed && <LoadFailed text={t('shared.schedule.loadFailed')} onRetry={on.reload} />}
      {!list && !failed && <EmptyText>{t('shared.schedule.loading')}</EmptyText>}
      {list?.length === 0 && <EmptyText>{t('shared.schedule.empty')}</EmptyText>}
      {list?.map((m) =>
        m.id === editingId ? (
          <EditScheduled
            key={m.id}
            m={m}
            busy={busy}
            onSave={(change) => on.save(m.id, change)}
            onCancel={() => on.edit()}
          />
        ) : (
          <ScheduledCard
            key={m.id}
            m={m}
            busy={busy}
            isArmed={m.id === armedId}
            onDelete={() => on.remove(m.id)}
            onEdit={() => on.edit(m)}
            onSendNow={() => on.sendNow(m.id)}
          />
        ),
      )}
    </Sheet>
  );
}
