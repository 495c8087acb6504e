/** Takes a sample of a sender's JSON, and offers to suggest paths from it. */
import { useT } from '#/i18n/t';
import { Button } from '#/ui/controls/Button';
import { Field } from '#/ui/fields/Field';
import { MAX_SAMPLE_LENGTH } from './payloadPaths';

/**
 * The parent owns the text and finds the paths. This component only reports edits and presses.
 */
export interface SampleFieldProps {
  sample: string;
  onChange(sample: string): void;
  error?: string;
  disabled: boolean;
  /**
   * False keeps the button disabled, for instance while the sample yields no paths.
   */
  canSuggest: boolean;
  /**
   * Passes nothing along, because the parent already holds the sample.
   */
  onSuggest(): void;
}

/**
 * `disabled` makes the field read-only and blocks the button too, so neither the sample nor the
 * paths taken from it can change from here during a request.
 */
export function SampleField(props: SampleFieldProps) {
  const { sample, onChange, error, disabled, canSuggest, onSuggest } = props;
  const t = useT();
  return (
    <>
      <Field
        multiline
        tall
        mono
        label={t('shared.modules.mappingSample')}
        value={sample}
        error={error}
        maxLength={MAX_SAMPLE_LENGTH}
        autoCapitalize="none"
        autoCorrect={false}
        readOnly={disabled}
        onChangeText={onChange}
      />
      <Button
        size="sm"
        variant="secondary"
        label={t('shared.modules.mappingAuto')}
        disabled={disabled || !canSuggest}
        onPress={onSuggest}
      />
    </>
  );
}
