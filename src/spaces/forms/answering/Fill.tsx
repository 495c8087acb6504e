/** The sheet on which a form is answered. Problems are marked from the first try to send. */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import type { Answers, FormField } from '#/spaces/core/types';
import { useScrollToBlock } from '#/spaces/forms/FormBody';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';
import { useOpenPicker } from '#/ui/state/useOpenPicker';
import { space } from '#/ui/theme/tokens';
import { firstEntries, readSheet } from './answerSheet';
import { Question } from './Question';

export interface FillProps {
  fields: FormField[];
  /** Read only when the sheet mounts. */
  initial?: Answers;
  submitLabel: string;
  busy?: boolean;
  error?: string;
  onSubmit(answers: Answers): void;
  /** Called with whether the answers differ from the initial ones, and with false on unmount. */
  onDirty?(isDirty: boolean): void;
}

/**
 * The entries are the one thing stored; visible questions, problems, answers and fingerprint are
 * derived from them by `readSheet` on every change, so they can't drift apart.
 */
function useSheet({ fields, initial, onDirty }: FillProps) {
  const lang = useLocale();
  // Passed as a function, so the starting entries are built on mount and not on each render.
  const [entries, setEntries] = useState(() => firstEntries(fields, lang, initial));
  const sheet = useMemo(() => readSheet(fields, entries, lang), [fields, entries, lang]);
  // Kept from the first render as the base for comparison. It covers answers, not keystrokes: a
  // space typed after a phone number is trimmed away and doesn't make the sheet dirty, and undoing
  // a change makes it clean again.
  const [firstFingerprint] = useState(sheet.fingerprint);
  const isDirty = sheet.fingerprint !== firstFingerprint;
  // The cleanup also runs before each new report, so a change to dirty calls `onDirty` with false
  // and then true. `onDirty` should keep its identity between renders, or the effect repeats.
  useEffect(() => {
    onDirty?.(isDirty);
    return () => onDirty?.(false);
  }, [isDirty, onDirty]);
  return { ...sheet, entries, setEntries };
}

export function Fill(props: FillProps) {
  const { submitLabel, busy, error, onSubmit } = props;
  const t = useT();
  const { visible, problems, answers, entries, setEntries } = useSheet(props);
  // Problems are known from the start but stay hidden until a failed try. After that they follow
  // each change, and the flag stays set until the sheet mounts anew.
  const [hasTried, setTried] = useState(false);
  const picker = useOpenPicker();
  // Held in state for a stable identity and changed in place, because recording a view must not
  // cause a render.
  const [blocks] = useState(() => new Map<string | undefined, View | null>());
  const scrollTo = useScrollToBlock();

  // `answers` is null while a problem remains, so a non-null value can be sent as it is. Otherwise
  // the problems are revealed and the first of them is scrolled to. Outside a `FormBody` there is
  // no scroll function, and the marks alone appear.
  function submit() {
    if (answers) return onSubmit(answers);
    setTried(true);
    // With no problems the key would be undefined, which is why the Map's key type allows it.
    const firstBlock = blocks.get([...problems.keys()][0]);
    if (firstBlock) scrollTo?.(firstBlock);
  }

  // A change copies the entries Map, since one changed in place would neither render again nor
  // recompute the sheet. Entries of questions that become hidden stay in it, so their input is
  // back when the question reappears.
  return (
    <Stack gap="xl">
      {visible.map((field) => (
        <View
          key={field.id}
          ref={(block) => void blocks.set(field.id, block)}
          collapsable={false}
          style={styles.block}
        >
          <Question
            field={field}
            entry={entries.get(field.id) ?? {}}
            problem={hasTried ? problems.get(field.id) : undefined}
            onChange={(entry) => setEntries((now) => new Map(now).set(field.id, entry))}
            {...picker(field.id)}
          />
        </View>
      ))}
      <Stack gap="sm">
        {hasTried && problems.size > 0 && (
          <ErrorText>{t('mob.form.checkAnswers', { n: problems.size })}</ErrorText>
        )}
        <ErrorText>{error}</ErrorText>
        <Button label={submitLabel} busy={busy} onPress={submit} />
      </Stack>
    </Stack>
  );
}

const styles = StyleSheet.create({
  block: { gap: space.xs },
});
