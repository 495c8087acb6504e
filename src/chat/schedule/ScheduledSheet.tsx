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
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { EditScheduled, type ScheduledChange } from './EditScheduled';
import { ScheduledCard } from './ScheduledCard';

export function ScheduledHost({ visible, onClose }: SheetHostProps<'scheduled'>) {
  const { chat, scheduleApi } = useChatProps();
  if (!visible || chat.removed) return null;
  return <ScheduledSheet chat={chat} api={scheduleApi} onClose={onClose} />;
}

function useScheduledList(api: ScheduleApi, chat: ChatRow) {
  const t = useT();
  const { list, failed, reload } = useScheduled(api, chat, true);
  const action = useAction();
  const [editingId, setEditingId] = useState<string>();
  /** The message whose delete button has been pressed once. */
  const [armedId, setArmedId] = useState<string>();

  function edit(id?: MessageId) {
    setArmedId(undefined);
    setEditingId(id);
  }
  function run(operation: () => Promise<unknown>) {
    setArmedId(undefined);
    const errorText = (error: unknown) => t(scheduleErrorKey(error));
    void action.run(() => operation().finally(reload), { onDone: () => edit(), errorText });
  }
  return {
    list,
    failed,
    reload,
    action,
    editingId,
    armedId,
    edit,
    remove: (id: MessageId) =>
      id === armedId ? run(() => api.cancelScheduled(id)) : setArmedId(id),
    sendNow: (id: MessageId) => run(() => api.sendScheduled(id)),
    save: (id: MessageId, change: ScheduledChange) =>
      change.body === undefined && !change.sendAt ? edit() : run(() => api.reschedule(id, change)),
  };
}

interface ScheduledSheetProps {
  chat: ChatRow;
  api: ScheduleApi;
  onClose(): void;
}

function ScheduledSheet({ chat, api, onClose }: ScheduledSheetProps) {
  const t = useT();
  const { list, failed, action, editingId, armedId, ...on } = useScheduledList(api, chat);
  const isEditing = list?.some(({ id }) => id === editingId);
  return (
    <Sheet
      title={t('shared.schedule.listTitle')}
      sticky={isEditing}
      onBack={isEditing ? () => on.edit() : undefined}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{action.error}</ErrorText>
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
            busy={action.busy}
            onSave={(change) => on.save(m.id, change)}
            onCancel={() => on.edit()}
          />
        ) : (
          <ScheduledCard
            key={m.id}
            m={m}
            busy={action.busy}
            isArmed={m.id === armedId}
            onDelete={() => on.remove(m.id)}
            onEdit={() => on.edit(m.id)}
            onSendNow={() => on.sendNow(m.id)}
          />
        ),
      )}
    </Sheet>
  );
}
