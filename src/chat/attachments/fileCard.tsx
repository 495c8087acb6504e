/** The card of a file, a video, or a picture that can't be shown: an icon, the name and the size. */
import { StyleSheet, View } from 'react-native';
import type { CardProps, MessageCard } from '#/chat/cards/messageCard';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { radius, space, TOUCH } from '#/ui/theme/tokens';
import { UploadRing } from './upload';

/**
 * How one kind of message looks on the card. `describe` turns the two keys into finished texts.
 */
interface FileLook {
  icon: IconName;
  /** Text keys. */
  meta: TextKey;
  /**
   * Read out by screen readers and used for the card's primary action; it takes the file's name.
   */
  label: TextKey;
}

const FILE: FileLook = { icon: 'file', meta: 'mob.bubble.fileMeta', label: 'mob.bubble.openFile' };
/**
 * Kinds without an entry fall back to FILE.
 */
const LOOKS: Partial<Record<MessageRow['kind'], FileLook>> = {
  video: { icon: 'film', meta: 'mob.bubble.videoMeta', label: 'mob.bubble.playVideo' },
  image: { icon: 'imageOff', meta: 'mob.image.unshownMeta', label: 'mob.image.openAsFile' },
};

/**
 * Gives the row and the primary action the same wording. A file of '2 MB' without a media id shows
 * just '2 MB'; once it has the id, the size is put into the longer text. A picture gets the longer
 * text either way, and a missing size counts as empty.
 */
function describe({ kind, fileName, fileSize = '', mediaId }: MessageRow) {
  const { icon, meta, label } = LOOKS[kind] ?? FILE;
  const isPicture = kind === 'image';
  const name = fileName || t(isPicture ? 'mob.image.fallback' : 'mob.chat.fileFallback');
  // The longer text of files and videos invites to a tap, which needs the content.
  const details = mediaId || isPicture ? t(meta, { size: fileSize }) : fileSize;
  // From here on `meta` and `label` are translated texts and no longer keys.
  return { icon, name, meta: details, label: t(label, { name }) };
}

function FileRow({ bubble: { m, onOpenFile }, look, upload, onMenu }: CardProps) {
  const { icon, name, meta, label } = describe(m);
  // Opening needs both the stored content and a handler. Without either the row is disabled and
  // says so to screen readers.
  const canOpen = Boolean(m.mediaId && onOpenFile);
  // Only a video shows its upload here. The icon is left out meanwhile, since the ring lies over
  // the same square.
  const ring = m.kind === 'video' ? upload : undefined;
  return (
    <View style={styles.card}>
      <Tap
        role="button"
        feedback={look.feedback}
        aria-label={label}
        aria-disabled={!canOpen}
        disabled={!canOpen}
        onPress={onOpenFile}
        onLongPress={onMenu}
        style={styles.row}
      >
        <View style={[styles.square, { backgroundColor: look.tint }]}>
          {!ring && <Icon name={icon} color={look.accent} />}
        </View>
        <View style={styles.lines}>
          <AppText size="bodyLg" weight="600" numberOfLines={2} style={{ color: look.ink }}>
            {name}
          </AppText>
          <AppText size="meta" style={{ color: look.metaInk }}>
            {meta}
          </AppText>
        </View>
      </Tap>
      {/* Beside the row and not inside it, because the row is disabled until the upload ends. */}
      {ring && (
        <View style={styles.ring}>
          <UploadRing {...ring} />
        </View>
      )}
    </View>
  );
}

export const fileCard: MessageCard = {
  Content: FileRow,
  hasCaption: true,
  // Keeps to the same condition as `canOpen` in FileRow, so the card offers no action that its row
  // would refuse.
  primaryAction: ({ m, onOpenFile: run }) =>
    m.mediaId && run ? { label: describe(m).label, run } : undefined,
};

/**
 * The ring's column is as wide as the square and starts at the same left edge, so the two
 * coincide. `minWidth: 0` lets a long name shrink and wrap instead of widening the row.
 */
const styles = StyleSheet.create({
  card: { width: 250, maxWidth: '100%', marginVertical: space.xs },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  square: {
    width: TOUCH,
    height: TOUCH,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  lines: { flex: 1, minWidth: 0 },
  ring: { position: 'absolute', top: 0, bottom: 0, left: 0, width: TOUCH },
});
