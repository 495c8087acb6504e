/** The open editor of the name, the username or the bio. */
import { StyleSheet } from 'react-native';
import { useStore } from '#/base/store';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { CardForm } from '#/settings/CardForm';
import type { PageProps } from '#/settings/types';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Field, type FieldProps } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { draftOf, type ProfileField, type ProfileTexts } from './profileEditor';

/**
 * Renders the form for whichever field the editor's store names, and nothing while none is open. A
 * keystroke goes to editor.type, which updates the store; the form then renders again and draftOf
 * judges the new text against the saved profile. That verdict supplies the error and decides
 * whether the save button is enabled.
 */
export const FIELD_LABELS: Record<ProfileField, TextKey> = {
  name: 'web.onb.set.account.name',
  username: 'mob.settings.usernameLabel',
  bio: 'web.onb.set.account.bio',
};

/**
 * The length limits apply to the raw input, before draftOf trims it.
 */
function inputOf(field: ProfileField, hasError: boolean): Partial<FieldProps> {
  if (field === 'name') return { maxLength: 60, autoCapitalize: 'words' };
  if (field === 'bio') {
    return { maxLength: 140, multiline: true, placeholder: t('shared.profile.bioPlaceholder') };
  }
  return {
    // One more than the longest username, for a leading "@".
    maxLength: 33,
    autoCapitalize: 'none',
    autoCorrect: false,
    placeholder: t('shared.profile.usernamePlaceholder'),
    hint: hasError ? undefined : t('shared.profile.usernameHelp'),
  };
}

export interface ProfileFormProps extends Pick<PageProps, 'editor' | 'reveal'> {
  saved: ProfileTexts;
  /**
   * Runs with the cleaned name once the server has accepted it, and not after saving a username or
   * bio.
   */
  onName(name: string): void;
}

/**
 * The key on CardForm remounts the form when another field is opened, so that autoFocus works
 * again. The bio gets no submit handler because its input has several lines.
 */
export function ProfileForm({ editor, reveal, saved, onName }: ProfileFormProps) {
  const { field, text, refusal, isSaving } = useStore(editor.state);
  if (!field) return null;
  const { problem, canSave } = draftOf(field, text, saved);
  // The server's refusal goes first; typing clears it and lets the local problem show again.
  const error = refusal ?? problem;
  // The keyboard can submit a draft that can't be saved, so editor.save checks it again.
  const save = () => editor.save(saved, onName);
  return (
    <Card flush>
      <CardForm key={field} reveal={reveal} id="profile">
        <Field
          autoFocus
          label={t(FIELD_LABELS[field])}
          value={text}
          error={error}
          onChangeText={editor.type}
          onSubmitEditing={field === 'bio' ? undefined : save}
          {...inputOf(field, !!error)}
        />
        {field === 'bio' && (
          <Muted style={styles.count}>{t('shared.profile.bioCount', { n: text.length })}</Muted>
        )}
        <ButtonRow>
          <Button variant="secondary" label={t('mob.common.cancel')} onPress={editor.stopEditing} />
          <Button
            label={t('web.onb.set.account.save')}
            busy={isSaving}
            disabled={!canSave}
            onPress={save}
          />
        </ButtonRow>
      </CardForm>
    </Card>
  );
}

const styles = StyleSheet.create({ count: { textAlign: 'right' } });
