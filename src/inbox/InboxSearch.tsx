/** The search field above the chat list. The back button clears it before it leaves the app. */
import { useEffect, useRef } from 'react';
import { Keyboard, type TextInput, View } from 'react-native';
import { useT } from '#/i18n/t';
import { SearchField } from '#/ui/fields/SearchField';
import { type BackHolder, inboxBack, useHolder } from '#/ui/frame/backHolder';
import { aboveList } from '#/ui/frame/listLayout';
import { usePaneShown } from '#/ui/frame/TabPane';

export interface InboxSearchProps {
  value: string;
  onChange(text: string): void;
  spacesOnly?: boolean;
}

/** On the spaces tab, back leads to the chats tab, so this handler is never called. */
const spacesBack: BackHolder = { current: null };

export function InboxSearch({ value, onChange, spacesOnly }: InboxSearchProps) {
  const t = useT();
  const field = useRef<TextInput>(null);
  const isShown = usePaneShown();
  useEffect(() => {
    if (!isShown) field.current?.blur();
  }, [isShown]);
  useHolder(spacesOnly ? spacesBack : inboxBack, () => {
    if (!value || !isShown) return false;
    onChange('');
    Keyboard.dismiss();
    return true;
  });
  const spacesLabel = spacesOnly ? t('shared.space.navigationSearch') : undefined;
  return (
    <View style={aboveList}>
      <SearchField
        ref={field}
        value={value}
        onChange={onChange}
        placeholder={spacesLabel ?? t('mob.inbox.searchPlaceholder')}
        label={spacesLabel ?? t('mob.inbox.searchLabel')}
        clearLabel={t('mob.inbox.clearSearch')}
      />
    </View>
  );
}
