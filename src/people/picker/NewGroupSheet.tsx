/**
 * Makes a group of a name and people. What was chosen stays while the sheet is closed; only a
 * created group clears it.
 */

import { type RefObject, useEffect, useRef, useState } from 'react';
import { KeyboardAvoidingView, ScrollView, StyleSheet, type TextInput, View } from 'react-native';
import { useT } from '#/i18n/t';
import { codePointCount } from '#/model/chats/limits';
import { saveFailedText } from '#/model/chats/saveFailedText';
import type { Person } from '#/model/people/person';
import type { NewGroupSheetProps } from '#/people/types';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { FieldLabel } from '#/ui/fields/FieldLabel';
import { TextField } from '#/ui/fields/TextField';
import { WhileSeen } from '#/ui/frame/TabPane';
import { useWindowInsets } from '#/ui/frame/WindowInsets';
import { AppModal, overWindow } from '#/ui/overlays/AppModal';
import { SheetBackdrop, SheetPanel, SheetTitle, sheetPanelStyle } from '#/ui/overlays/SheetPanel';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER } from '#/ui/theme/tokens';
import { PeoplePicker } from './PeoplePicker';

const MAX_NAME = 60;
/** Until the menu that led here has closed and given the focus back. */
const FOCUS_AFTER_MS = 350;

export function NewGroupSheet({ visible, people, lookup, onCreate, onClose }: NewGroupSheetProps) {
  const t = useT();
  const { c } = useTheme();
  const { bottom } = useWindowInsets();
  const { name, setName, chosen, setChosen, ...creation } = useNewGroup(onCreate, onClose);
  const field = useFirstField(visible);
  const label = t('shared.group.renamePlaceholder');
  const close = t('shared.invite.close');
  return (
    <AppModal
      {...overWindow}
      aria-label={t('mob.group.new')}
      visible={visible}
      onRequestClose={onClose}
    >
      <WhileSeen seen={visible}>
        <KeyboardAvoidingView behavior="padding" style={styles.fill}>
          <SheetBackdrop onDismiss={onClose} label={close}>
            <SheetPanel
              onClose={onClose}
              closeLabel={close}
              headerInset={8}
              heading={<SheetTitle inset={10}>{t('mob.group.new')}</SheetTitle>}
              style={[sheetPanelStyle(c, bottom, '92%'), styles.panel]}
            >
              <View style={styles.name}>
                <FieldLabel n={codePointCount(name)} max={MAX_NAME} top={4}>
                  {label}
                </FieldLabel>
                <TextField
                  ref={field}
                  value={name}
                  onChangeText={setName}
                  maxLength={MAX_NAME}
                  placeholder={label}
                  aria-label={label}
                />
              </View>
              <Chosen
                people={chosen}
                onRemove={(gone) => setChosen(chosen.filter((person) => person !== gone))}
              />
              <PeoplePicker
                people={people}
                exclude={chosen.map(({ id }) => id)}
                lookup={lookup}
                onPick={(person) => setChosen([...chosen, person])}
              />
              <Foot {...creation} />
            </SheetPanel>
          </SheetBackdrop>
        </KeyboardAvoidingView>
      </WhileSeen>
    </AppModal>
  );
}

function useFirstField(visible: boolean) {
  const field = useRef<TextInput>(null);
  useEffect(() => {
    if (!visible || !hasKeyboard()) return;
    const timer = setTimeout(() => field.current?.focus(), FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [visible]);
  return field;
}

function useNewGroup(onCreate: NewGroupSheetProps['onCreate'], onClose: () => void) {
  const t = useT();
  const [name, setName] = useState('');
  const [chosen, setChosen] = useState<readonly Person[]>([]);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const create = async () => {
    setBusy(true);
    setError(undefined);
    try {
      await onCreate(
        name.trim(),
        chosen.map(({ id }) => id),
      );
      setName('');
      setChosen([]);
      onClose();
    } catch (failure) {
      setError(saveFailedText(failure, t('mob.group.createFailed')));
    }
    setBusy(false);
  };
  const isReady = name.trim() !== '' && chosen.length > 0;
  return { name, setName, chosen, setChosen, isReady, busy, error, create };
}

/** Whoever was picked last shows, also when the choice is higher than its place. */
function useLatestInView(list: RefObject<ScrollView | null>, count: number) {
  const before = useRef(count);
  useEffect(() => {
    if (count > before.current) list.current?.scrollToEnd();
    before.current = count;
  }, [list, count]);
}

interface ChosenProps {
  people: readonly Person[];
  onRemove(person: Person): void;
}

function Chosen({ people, onRemove }: ChosenProps) {
  const t = useT();
  const { c } = useTheme();
  const list = useRef<ScrollView>(null);
  useLatestInView(list, people.length);
  if (people.length === 0) return null;
  return (
    <ScrollView
      ref={list}
      keyboardShouldPersistTaps="handled"
      style={styles.chosen}
      contentContainerStyle={styles.chips}
    >
      {people.map((person) => (
        <Tap
          key={person.id}
          role="button"
          aria-label={t('mob.group.removeChosen', { name: person.name })}
          onPress={() => onRemove(person)}
          style={[styles.chip, { backgroundColor: c['accent-soft'] }]}
        >
          <AppText size="ui" weight="500" numberOfLines={1} style={styles.chipName}>
            {person.name}
          </AppText>
          <Icon name="close" size={15} color={c['fg-2']} />
        </Tap>
      ))}
    </ScrollView>
  );
}

type FootProps = Pick<ReturnType<typeof useNewGroup>, 'isReady' | 'busy' | 'error' | 'create'>;

function Foot({ isReady, busy, error, create }: FootProps) {
  const t = useT();
  return (
    <View style={styles.foot}>
      {error ? (
        <AppText role="alert" size="small" tone="danger" cap="none">
          {error}
        </AppText>
      ) : (
        !isReady && (
          <AppText size="small" tone="fg-2" cap="none">
            {t('mob.group.needNameAndPeople')}
          </AppText>
        )
      )}
      <Button label={t('mob.group.create')} disabled={!isReady} busy={busy} onPress={create} />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  // Always as high: the field one types in must not move when fewer people match.
  panel: { height: '92%' },
  name: { paddingHorizontal: GUTTER, paddingBottom: 12 },
  chosen: { flexGrow: 0, flexShrink: 0, maxHeight: 96, marginBottom: 12 },
  chips: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    paddingHorizontal: GUTTER,
  },
  chip: {
    maxWidth: '100%',
    minHeight: 34,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingLeft: 12,
    paddingRight: 9,
    borderRadius: 17,
    overflow: 'hidden',
  },
  chipName: { flexShrink: 1 },
  foot: { gap: 10, paddingHorizontal: GUTTER, paddingTop: 10 },
});
