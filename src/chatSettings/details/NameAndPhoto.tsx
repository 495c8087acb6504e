/** Lets an admin rename a group or channel, and set or remove its photo. */

import { StyleSheet } from 'react-native';
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import { t, useT } from '#/i18n/t';
import { photoFailedText, pickSquarePhoto } from '#/media/photos/squarePhoto';
import { bytesOf } from '#/net/media/uploads';
import { Tile } from '#/ui/controls/Tile';
import { Row } from '#/ui/layout/stacks';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { TextEditor } from './TextEditor';

/**
 * Offers an admin tiles for renaming a chat and for setting or removing its photo, each tied to
 * the handler it needs. Tapping rename copies the current name into state.editedName, and while
 * that is defined a TextEditor takes the place of all the tiles. Photo work goes through the
 * view's run, and the photo tiles lose their press handler while the view is busy.
 */
const NAME_MAX = 60;

type OnPhoto = NonNullable<ChatSettingsHandlers['onPhoto']>;

/**
 * Ends quietly if nothing was picked. After a pick, done() sits in a finally, so it is called
 * whether reading the bytes or onPhoto succeeds or throws, and an error still travels on to the
 * run that started this.
 */
async function pickPhoto(onPhoto: OnPhoto) {
  const photo = await pickSquarePhoto();
  if (!photo) return;
  try {
    await onPhoto({ bytes: await bytesOf(photo.body), type: photo.type });
  } finally {
    photo.done();
  }
}

const alertPhotoFailed = (error: unknown) =>
  Alert.alert(t('shared.group.photoFailed'), photoFailedText(error));

/**
 * The handler that sets a photo also removes it, when called without an argument. run is entered
 * only after the user has confirmed.
 */
async function removePhoto({ run }: SettingsView, onPhoto: OnPhoto) {
  const label = t('shared.group.photoRemove');
  const question = t('shared.group.photoRemoveConfirm');
  if (await confirmAsk(label, question, label, { destructive: true })) await run(() => onPhoto());
}

export function NameAndPhoto({ view }: { view: SettingsView }) {
  const t = useT();
  const { chat, settings, state, busy, run, update } = view;
  const { isAdmin, onRename, onPhoto } = settings;
  if (!isAdmin || (!onRename && !onPhoto)) return null;
  if (onRename && state.editedName !== undefined) {
    const label = t('shared.group.renamePlaceholder');
    return (
      <TextEditor
        view={view}
        field="editedName"
        label={label}
        saved={chat.name}
        maxLength={NAME_MAX}
        onSave={onRename}
      />
    );
  }
  const isChannel = chat.type === 'channel';
  // Used only while the chat has no photo; the text for changing one is the same for groups and
  // channels.
  const addPhoto = isChannel ? 'shared.channel.photoAdd' : 'shared.group.photoAdd';
  const unlessBusy = (step: () => unknown) => (busy ? undefined : step);
  return (
    <Row wrap style={styles.tiles}>
      {onRename && (
        <Tile
          icon="edit"
          label={t(isChannel ? 'shared.channel.rename' : 'shared.group.rename')}
          onPress={() => update({ editedName: chat.name })}
        />
      )}
      {onPhoto && (
        <Tile
          icon="camera"
          label={t(chat.photo ? 'shared.group.photoChange' : addPhoto)}
          onPress={unlessBusy(() => run(() => pickPhoto(onPhoto), alertPhotoFailed))}
        />
      )}
      {onPhoto && chat.photo && (
        <Tile
          danger
          icon="trash"
          label={t('shared.group.photoRemove')}
          onPress={unlessBusy(() => removePhoto(view, onPhoto))}
        />
      )}
    </Row>
  );
}

const styles = StyleSheet.create({ tiles: { alignItems: 'stretch' } });
