/** Which members of a group have read one of the user's messages. It follows new read marks. */
import { StyleSheet } from 'react-native';
import { useChatProps } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { type Reader, readersOf } from '#/model/messages/readers';
import { PEOPLE } from '#/model/people/people';
import { Label, Muted } from '#/ui/controls/texts';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Stack } from '#/ui/layout/stacks';
import { Sheet } from '#/ui/overlays/Sheet';
import type { SheetHostProps } from './chatSheet';

export function MessageInfoSheet({ sheet, visible, onClose }: SheetHostProps<'messageInfo'>) {
  const t = useT();
  const { read, unread } = readersOf(useChatProps().chat, sheet.seq);
  return (
    <Sheet
      title={t('shared.info.title')}
      visible={visible}
      onClose={onClose}
      footer={<Muted>{t('shared.info.note')}</Muted>}
    >
      <Readers title={t('shared.info.read')} readers={read} />
      <Readers title={t('shared.info.unread')} readers={unread} />
    </Sheet>
  );
}

function Readers({ title, readers }: { title: string; readers: Reader[] }) {
  return (
    <Stack gap="xxs">
      <Label heading={2} style={styles.title}>{`${title} · ${readers.length}`}</Label>
      {readers.map(({ id, name }) => (
        <PersonRow key={id} person={PEOPLE.get(id) ?? { name, hue: 0 }} />
      ))}
    </Stack>
  );
}

const styles = StyleSheet.create({ title: { textTransform: 'uppercase' } });
