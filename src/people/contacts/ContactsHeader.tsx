/** The header of the contacts list: the connection state, the search and the create tiles. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { FindByPhone, type FindByPhoneProps } from '#/people/search/FindByPhone';
import type { ContactsScreenProps } from '#/people/types';
import { Spinner } from '#/ui/controls/Spinner';
import { Tile } from '#/ui/controls/Tile';
import { Muted } from '#/ui/controls/texts';
import { OfflineNotice } from '#/ui/feedback/OfflineNotice';
import { aboveList } from '#/ui/frame/listLayout';
import { GUTTER, space } from '#/ui/theme/tokens';

/**
 * The key on the notice mounts it afresh when the sync state changes, so nothing is carried over
 * from the state before. ContactsScreen wraps each picked text in a new prefill object, so picking
 * the same number twice still reaches the search field as a changed prop.
 */
export function ContactsHeader(props: ContactsScreenProps & Pick<FindByPhoneProps, 'prefill'>) {
  const { live, sync, discovery, onRetry, onOpen, focusFind, prefill } = props;
  return (
    <>
      {!live && sync && <OfflineNotice key={sync} state={sync} onRetry={onRetry} />}
      {discovery?.busy && <MatchingProgress />}
      <FindByPhone live={live} onOpen={onOpen} focus={focusFind} prefill={prefill} />
      <Tiles {...props} />
    </>
  );
}

/**
 * The view is one accessible element with its own label, so a screen reader meets the spinner and
 * the text as a single progress bar.
 */
function MatchingProgress() {
  const label = useT()('mob.contacts.matching');
  return (
    <View accessible role="progressbar" aria-label={label} style={[aboveList, styles.progress]}>
      <Spinner size={16} />
      <Muted>{label}</Muted>
    </View>
  );
}

/** Without a connection the tiles are disabled, but keep their place. */
function Tiles({ live, onNewGroup, onNewChannel, onNewSpace, onInvite }: ContactsScreenProps) {
  // Has to stay above the early return, since hooks must run in the same order on each render.
  const t = useT();
  // Only a live connection without a single handler hides the whole row. Offline with no handlers,
  // the group, space and invite tiles are still drawn, without an onPress. The channel tile
  // follows its handler alone, so it doesn't keep a place. Live with only onNewChannel, it is the
  // one tile shown.
  if (live && !onNewGroup && !onNewChannel && !onNewSpace && !onInvite) return null;
  return (
    <View style={styles.tiles}>
      {(onNewGroup || !live) && (
        <Tile icon="people" label={t('mob.group.new')} onPress={onNewGroup} />
      )}
      {onNewChannel && (
        <Tile icon="channel" label={t('web.onb.new.channel')} onPress={onNewChannel} />
      )}
      {(onNewSpace || !live) && (
        <Tile icon="notebook" label={t('mob.space.new')} onPress={onNewSpace} />
      )}
      {(onInvite || !live) && (
        <Tile
          icon="link"
          label={t('mob.contacts.tileInvite')}
          accessibilityLabel={t('shared.invite.entry')}
          onPress={onInvite}
        />
      )}
    </View>
  );
}

/**
 * Tiles that don't fit beside each other wrap to a further line, with the same gap between the
 * lines as between the tiles.
 */
const styles = StyleSheet.create({
  progress: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  tiles: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.sm,
    paddingHorizontal: GUTTER,
    paddingTop: space.xs,
    paddingBottom: space.sm,
  },
});
