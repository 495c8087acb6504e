/** Edits the chat's name or description in place. A failed save leaves the editor open. */
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import { useT } from '#/i18n/t';
import { codePointCount } from '#/model/chats/limits';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Field } from '#/ui/fields/Field';
import { Stack } from '#/ui/layout/stacks';

/**
 * Edits one of two drafts in the view's state, chosen by field, and holds no copy of its own.
 * Typing writes the draft back through view.update, and Save passes it to onSave inside view.run.
 * A successful save and Cancel both set the draft to undefined, which makes the parent show its
 * normal content again.
 */
export interface TextEditorProps {
  view: SettingsView;
  field: 'editedName' | 'editedAbout';
  label: string;
  saved: string;
  maxLength: number;
  onSave(text: string): Promise<void>;
}

export function TextEditor({ view, field, label, saved, maxLength, onSave }: TextEditorProps) {
  const t = useT();
  const text = view.state[field] ?? '';
  const isName = field === 'editedName';
  // A name may not be blank, but a description may. With 'Team' saved, typing 'Team ' trims to the
  // same text and leaves nothing to save.
  const canSave = !view.busy && text.trim() !== saved && !(isName && !text.trim());
  const stop = () => view.update({ [field]: undefined });
  // Checks canSave again because the keyboard's submit bypasses the disabled button.
  async function save() {
    if (canSave && (await view.run(() => onSave(text)))) stop();
  }
  return (
    <Stack>
      <Field
        autoFocus
        multiline={!isName}
        label={label}
        placeholder={label}
        value={text}
        maxLength={maxLength}
        count={codePointCount(text)}
        onChangeText={(typed) => view.update({ [field]: typed })}
        onSubmitEditing={isName ? save : undefined}
      />
      <ButtonRow>
        <Button size="sm" variant="secondary" label={t('web.lock.cancel')} onPress={stop} />
        <Button
          size="sm"
          label={t('web.onb.set.account.save')}
          disabled={!canSave}
          onPress={save}
        />
      </ButtonRow>
    </Stack>
  );
}
