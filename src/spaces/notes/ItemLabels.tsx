/** The labels of a note, a checklist line or a task, and the field that adds one. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { IconButton } from '#/ui/controls/IconButton';
import { keepFocus } from '#/ui/controls/keepFocus';
import { ErrorText, Label } from '#/ui/controls/texts';
import { Badge } from '#/ui/feedback/Badge';
import { TextField } from '#/ui/fields/TextField';
import { Row, Stack } from '#/ui/layout/stacks';

/** Labels that can't be changed here. Renders nothing without any. */
export function LabelBadges({ labels = [] }: { labels?: readonly string[] }) {
  if (labels.length === 0) return null;
  return (
    <Row wrap gap="xs">
      {labels.map((label) => (
        <Badge key={label} label={label} />
      ))}
    </Row>
  );
}

export interface ItemLabelsProps {
  /**
   * Must hold no duplicates: the texts serve as React keys, and removing one label removes every
   * equal one.
   */
  labels: readonly string[];
  onChange(labels: string[]): void;
  /** Shown above the labels, and names the field. */
  heading?: string;
}

/**
 * Holds only the text being typed. The labels belong to the parent, which gets a whole new array
 * through onChange and has to pass it back for the chips to change.
 */
export function ItemLabels({ labels, onChange, heading }: ItemLabelsProps) {
  const t = useT();
  const [typed, setTyped] = useState('');
  // Inner runs of whitespace become one space, so "to  do" can't stand beside "to do" as a label
  // that looks the same.
  const wanted = typed.trim().replace(/\s+/g, ' ');
  // The comparison is exact, so "Home" and "home" are two labels.
  const isNew = wanted !== '' && !labels.includes(wanted);
  // Only a new label can go over the limit. In a full list, typing one that is already there shows
  // no error.
  const isOverLimit = isNew && labels.length >= LIMITS.labels;
  function add() {
    // The button is disabled in this case, but the keyboard's submit also lands here. The typed
    // text stays, so it can be added after another label is removed.
    if (isOverLimit) return;
    if (isNew) onChange([...labels, wanted]);
    // Also clears a blank text or a duplicate, which add nothing.
    setTyped('');
  }
  const placeholder = t('mob.space.note.addLabel');
  return (
    <Stack gap="xs">
      {!!heading && <Label>{heading}</Label>}
      {labels.length > 0 && (
        <ChipRow>
          {labels.map((label) => (
            <Chip
              key={label}
              label={label}
              endIcon="close"
              accessibilityLabel={t('mob.space.note.removeLabel', { label })}
              onPress={() => onChange(labels.filter((other) => other !== label))}
            />
          ))}
        </ChipRow>
      )}
      <TextField
        aria-label={heading ?? placeholder}
        placeholder={placeholder}
        maxLength={LIMITS.label}
        returnKeyType="done"
        submitBehavior="submit"
        // Browsers know only the older prop.
        blurOnSubmit={false}
        invalid={isOverLimit}
        value={typed}
        onChangeText={setTyped}
        onSubmitEditing={add}
        end={
          <IconButton
            {...keepFocus}
            icon="plus"
            label={t('mob.space.note.addLabelDo')}
            disabled={!wanted || isOverLimit}
            onPress={add}
          />
        }
      />
      <ErrorText>
        {isOverLimit && t('mob.space.note.tooManyLabels', { n: LIMITS.labels })}
      </ErrorText>
    </Stack>
  );
}
