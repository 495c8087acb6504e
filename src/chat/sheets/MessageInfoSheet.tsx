/** Which members of a group have read one of the user's messages. It follows new read marks. */
import { View } from 'react-native';
import { useChatProps } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { type Reader, readersOf } from '#/model/messages/readers';
import { PEOPLE } from '#/model/people/people';
import { Muted } from '#/ui/controls/texts';
import { PersonRow } from '#/ui/layout/PersonRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Sheet } from '#/ui/overlays/Sheet';
import type { SheetHostProps } from './chatSheet';

/**
 * Both lists are derived from the chat on each render, with `seq` naming the message. No copy is
 * held in state, so a member moves from unread to read as soon as a changed chat is passed down.
 */
export function MessageInfoSheet({ sheet, visible, onClose }: SheetHostProps<'messageInfo'>) {
  const t = useT();
  const { read, unread } = readersOf(useChatProps().chat, sheet.seq);
  return (
    <Sheet title={t('shared.info.title')} visible={visible} onClose={onClose}>
      <Readers title={t('shared.info.read')} readers={read} />
      <Readers title={t('shared.info.unread')} readers={unread} />
      <Muted>{t('shared.info.note')}</Muted>
    </Sheet>
  );
}

/**
 * The heading ends in the number of readers, for example `· 3`, or `· 0` for an empty list. A
 * reader who is missing from `PEOPLE` is still listed, by the name in the reader entry and with
 * hue 0.
 */
function Readers({ title, readers }: { title: string; readers: Reader[] }) {
  return (
    <RowGroup bare title={`${title} · ${readers.length}`}>
      <View>
        {readers.map(({ id, name }) => (
          <PersonRow key={id} person={PEOPLE.get(id) ?? { name, hue: 0 }} numberOfLines={0} />
        ))}
      </View>
    </RowGroup>
  );
}
