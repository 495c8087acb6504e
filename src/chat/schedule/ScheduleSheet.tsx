/** Chooses when the text in the composer is sent: a preset, or a day and a time. */
import { useState } from 'react';
import { abilitiesIn } from '#/chat/abilities';
import { useChatProps, useChatView } from '#/chat/chatContext';
import type { SheetHostProps } from '#/chat/sheets/chatSheet';
import {
  scheduleErrorKey,
  scheduleNoteKey,
  schedulePresetKey,
  schedulePresets,
} from '#/engine/schedule/scheduleRules';
import { useT } from '#/i18n/t';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { WhenFields } from '#/ui/fields/WhenFields';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import {
  dateOf,
  HOUR_MS,
  problemText,
  type SendTime,
  sendTimeOf,
  whenFieldsProps,
  whenText,
} from './sendTime';

/**
 * Lets the user pick a moment and schedules the composer's text for it. The host shows nothing in
 * a chat that doesn't allow scheduling, and mounts the sheet anew for each opening, so the
 * suggested time is fresh. Presets and the day and time fields both end in `pick`, which checks
 * the date and then runs `onSchedule` through the shared action. That action supplies the busy
 * state and the error text, and closes the sheet once the scheduling is done.
 */
export function ScheduleHost({ visible, onClose }: SheetHostProps<'schedule'>) {
  const t = useT();
  const { composing } = useChatView();
  const { chat } = useChatProps();
  if (!visible || !abilitiesIn(chat).schedule) return null;
  const note = t(scheduleNoteKey(chat));
  return <ScheduleSheet note={note} onSchedule={composing.schedule} onClose={onClose} />;
}

interface ScheduleSheetProps {
  note: string;
  /**
   * A rejection means that nothing should close: its error is turned into the text in the footer.
   */
  onSchedule(date: Date): Promise<void>;
  onClose(): void;
}

function ScheduleSheet({ note, onSchedule, onClose }: ScheduleSheetProps) {
  const t = useT();
  const action = useAction();
  // The initializer function runs only on mount, so the suggestion of two `HOUR_MS` from now
  // doesn't move while the sheet is open.
  const [when, setWhen] = useState(() => sendTimeOf(new Date(Date.now() + 2 * HOUR_MS)));
  // Clears the error as well, whether it came from the check of the date or from a failed request,
  // since it belonged to the earlier choice.
  function change(next: SendTime) {
    setWhen(next);
    action.setError();
  }
  // Takes undefined too, because `dateOf` may find no date in the fields.
  function pick(date: Date | undefined) {
    // Presets are checked like typed times. They are computed during rendering, so one may have
    // come too close or passed by the time it is pressed.
    const problem = problemText(date);
    if (!date || problem) return action.setError(problem);
    const errorText = (error: unknown) => t(scheduleErrorKey(error));
    // The promise is dropped on purpose; the outcome reaches the user through `onDone` or
    // `errorText`.
    void action.run(() => onSchedule(date), { onDone: onClose, errorText });
  }
  // The confirm button and the presets share one action, so while a request runs, the button is
  // busy and the presets are disabled.
  return (
    <Sheet
      sticky
      title={t('shared.schedule.title')}
      onClose={onClose}
      footer={
        <>
          <ErrorText>{action.error}</ErrorText>
          <ButtonRow>
            <Button variant="secondary" label={t('mob.common.cancel')} onPress={onClose} />
            <Button
              label={t('shared.schedule.confirm')}
              busy={action.busy}
              onPress={() => pick(dateOf(when))}
            />
          </ButtonRow>
        </>
      }
    >
      <Muted>{note}</Muted>
      <RowGroup>
        {schedulePresets(new Date()).map(({ preset, at }) => (
          <ListRow
            key={preset}
            title={t(schedulePresetKey(preset))}
            value={whenText(at)}
            chevron={false}
            disabled={action.busy}
            onPress={() => pick(at)}
          />
        ))}
      </RowGroup>
      <WhenFields {...whenFieldsProps(when, change)} />
    </Sheet>
  );
}
