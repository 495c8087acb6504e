/** Edits the text and the time of a waiting message, in place of its card. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { editedBody, splitPreview } from '#/model/bodies/linkPreview';
import { MAX_BODY } from '#/model/chats/limits';
import type { ScheduledMessage } from '#/net/types';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { WhenFields } from '#/ui/fields/WhenFields';
import { Card } from '#/ui/layout/Card';
import { useKeptState } from '#/ui/overlays/keptState';
import {
  dateOf,
  HOUR_MS,
  problemText,
  type SendTime,
  sendTimeOf,
  whenFieldsProps,
} from './sendTime';

/** What the user left unchanged is undefined. */
export interface ScheduledChange {
  body?: string;
  sendAt?: Date;
}

/**
 * The parent owns the request: `busy` comes from it, and `onSave` only hands over the change.
 */
interface EditScheduledProps {
  m: ScheduledMessage;
  busy: boolean;
  onSave(change: ScheduledChange): void;
  onCancel(): void;
}

/**
 * `newTime` stays undefined until the user touches the time of a message that hasn't failed. The
 * fields then show the message's own `sendAt`, but saving passes no time, so a correction of the
 * text doesn't move the message.
 */
export function EditScheduled({ m, busy, onSave, onCancel }: EditScheduledProps) {
  const t = useT();
  // Only the text part of the body is offered for editing. `save` gives the original body to
  // `editedBody` along with this text.
  const [text, setText] = useKeptState('scheduled text', () => splitPreview(m.body).text);
  // The time of a failed message has passed, so saving always gives it a new one.
  const [newTime, setNewTime] = useKeptState('scheduled time', () =>
    m.failed ? sendTimeOf(new Date(Date.now() + HOUR_MS)) : undefined,
  );
  const [problem, setProblem] = useState<string>();
  // A new time makes the old complaint about the time obsolete, so both change together. Typing in
  // the text field leaves the complaint, as it concerns the time alone.
  function change(next: SendTime) {
    setNewTime(next);
    setProblem(undefined);
  }
  function save() {
    // Both lines are skipped for an untouched time, which therefore isn't checked again.
    const sendAt = newTime && dateOf(newTime);
    const found = newTime && problemText(sendAt);
    if (found) setProblem(found);
    else onSave({ body: editedBody(m.body, text), sendAt });
  }
  // Saving is disabled while the text is empty or only white space, so `save` needn't check for
  // that.
  return (
    <Card>
      <Field
        multiline
        label={t('shared.schedule.textLabel')}
        value={text}
        onChangeText={setText}
        maxLength={MAX_BODY}
      />
      <WhenFields {...whenFieldsProps(newTime ?? sendTimeOf(new Date(m.sendAt)), change)} />
      <ErrorText>{problem}</ErrorText>
      <ButtonRow>
        <Button variant="secondary" label={t('shared.schedule.cancelEdit')} onPress={onCancel} />
        <Button
          label={t('shared.schedule.save')}
          disabled={!text.trim()}
          busy={busy}
          onPress={save}
        />
      </ButtonRow>
    </Card>
  );
}
