/** The own picture, with the buttons that change and remove it. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import { photoFailedText, pickSquarePhoto, type SquarePhoto } from '#/media/photos/squarePhoto';
import { auth } from '#/net/clients';
import { bytesOf } from '#/net/media/uploads';
import type { PageProps } from '#/settings/types';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { TextButton } from '#/ui/controls/TextButton';
import { Row } from '#/ui/layout/stacks';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { Avatar } from '#/ui/pictures/Avatar';
import { PhotoZoom } from '#/ui/pictures/PhotoZoom';
import { useMyPhoto } from '#/ui/pictures/photoSource';
import { useTheme } from '#/ui/theme/theme';
import { alpha, radius, space } from '#/ui/theme/tokens';

/**
 * Shows the user's avatar and, once the account record is there, the buttons that change or remove
 * its photo. Both actions live in usePhotoChanges and share one busy flag, which disables the
 * buttons and lays a spinner over the picture. They hand no new picture back: what is drawn comes
 * from useMyPhoto, and the choice of buttons from the account record.
 */
function usePhotoChanges() {
  const [isBusy, setBusy] = useState(false);

  // The busy flag is set only after a photo has been picked, so the picker opens without a spinner
  // behind it and cancelling shows none.
  async function changePhoto() {
    // Taken before the picker opens, so that the signal belongs to the session that began the
    // change. Read later, it could be that of the next user.
    const { signal } = auth.session();
    let photo: SquarePhoto | null = null;
    try {
      photo = await pickSquarePhoto();
      if (!photo) return;
      setBusy(true);
      const bytes = await bytesOf(photo.body);
      // The sign-in can end while the picker is open, and the photo is not the next user's.
      if (!signal.aborted) await auth.setAvatar(bytes, photo.type);
    } catch (error) {
      // An aborted request is no failure to tell the user about, so it ends silently.
      if (!isAbortError(error))
        Alert.alert(t('shared.profile.photoFailed'), photoFailedText(error));
    } finally {
      // Runs on success, failure and cancelling alike, which is why the photo is declared outside
      // the try block. It is still null if the picker returned nothing or threw.
      photo?.done();
      setBusy(false);
    }
  }

  async function dropPhoto() {
    const label = t('shared.profile.photoRemove');
    const question = t('shared.delete.profilePhoto');
    // The label serves as both the title and the confirming button; declining leaves everything as
    // it was.
    if (!(await confirmAsk(label, question, label, { destructive: true }))) return;
    setBusy(true);
    // The catch turns a failure into an alert, so the busy flag is cleared afterwards in that case
    // too.
    await auth.removeAvatar().catch(() => Alert.alert(t('shared.profile.saveFailed')));
    setBusy(false);
  }

  return { isBusy, changePhoto, dropPhoto };
}

/**
 * Two sources decide what can be done: the loaded photo makes the avatar open the zoom, while
 * me.avatar chooses between adding and changing and shows the remove button.
 */
export function ProfilePhoto({ profile: { name, hue }, me }: Pick<PageProps, 'profile' | 'me'>) {
  const { c } = useTheme();
  const photo = useMyPhoto();
  const { isBusy, changePhoto, dropPhoto } = usePhotoChanges();
  const [isZoomed, setZoomed] = useState(false);
  const avatar = <Avatar name={name} hue={hue} size={84} photo={photo} />;
  return (
    <View style={styles.block}>
      <View aria-live="polite">
        {photo ? (
          <Tap
            role="button"
            aria-label={t('mob.profile.zoomOpen', { name })}
            feedback="none"
            onPress={() => setZoomed(true)}
          >
            {avatar}
          </Tap>
        ) : (
          avatar
        )}
        {isBusy && (
          <View style={[styles.busy, { backgroundColor: alpha(c.surface, 0.6) }]}>
            <Spinner size={24} />
          </View>
        )}
      </View>
      {me && (
        <Row wrap style={styles.buttons}>
          <TextButton
            label={t(me.avatar ? 'shared.profile.photoChange' : 'shared.profile.photoAdd')}
            disabled={isBusy}
            onPress={changePhoto}
          />
          {!!me.avatar && (
            <TextButton
              tone="danger"
              label={t('shared.profile.photoRemove')}
              disabled={isBusy}
              onPress={dropPhoto}
            />
          )}
        </Row>
      )}
      <PhotoZoom target={isZoomed ? { name, hue, photo } : null} onClose={() => setZoomed(false)} />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: 'center', gap: space.xs, paddingTop: space.sm },
  busy: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
  },
  buttons: { justifyContent: 'center' },
});
