/**
 * The full-screen viewer of a chat's pictures and videos. It owns no data: it shows one of the
 * given rows and reports paging, sharing, saving and closing.
 */

import { useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { MediaWindow } from '#/media/MediaWindow';
import { PEOPLE } from '#/model/people/people';
import type { MessageRow } from '#/model/records';
import { joinFacts } from '#/model/text/joinFacts';
import { AppText } from '#/ui/controls/AppText';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { IDENTITY, type Size, type ZoomView } from '#/ui/pictures/zoomView';
import { GUTTER, space, TOUCH } from '#/ui/theme/tokens';
import { Caption } from './Caption';
import { PageSwipe } from './PageSwipe';
import { PictureStage } from './PictureStage';
import { isZoomed } from './pictureGesture';
import { StageButton } from './StageButton';
import { VIDEO_CONTROLS, VideoStage } from './VideoStage';
import { ViewerActions } from './ViewerActions';

/** The header is higher when its lines wrap. */
const HEADER_HEIGHT = 64;
/** With more, a long name would run off a low window, such as half of a phone's screen. */
const TITLE_LINES = 4;

export interface ImageViewerProps {
  /** From `viewerItems`. */
  items: readonly MessageRow[];
  /** Nothing shows when there is no item at this index. */
  index: number;
  /**
   * Called only with an index that has an item. The viewer stays where it is until the owner
   * passes the new index back.
   */
  onIndex(index: number): void;
  onClose(): void;
  /** Both are left out in a chat that protects its content. */
  onShare?(item: MessageRow): void;
  /** True when saved. */
  onSave?(item: MessageRow): Promise<boolean>;
}

/**
 * Picks the row once and leaves the state to `Content`, whose hooks therefore run only while there
 * is an item. An empty list, or index 3 of three items, renders nothing.
 */
export function ImageViewer(props: ImageViewerProps) {
  const t = useT();
  const item = props.items[props.index];
  if (!item) return null;
  const label = t(item.kind === 'video' ? 'mob.media.video' : 'mob.media.photo');
  return (
    <MediaWindow label={label} onBack={props.onClose}>
      <Content {...props} item={item} />
    </MediaWindow>
  );
}

/**
 * `item` is the row at `index`, already known to exist.
 */
type ContentProps = ImageViewerProps & { item: MessageRow };

/**
 * Lays out header, stage and caption, and holds what they share: the measured sizes and the zoom.
 * The header reports its height, which moves the origin of the stage; the stage reports the zoom,
 * which the header shows as a percentage.
 */
function Content(props: ContentProps) {
  const { item, items, index, onIndex } = props;
  const t = useT();
  const insets = useWindowInsets();
  const { width, height } = useWindowDimensions();
  // Starts at the header's minimum height and is corrected by its first layout, for instance when
  // a long name wraps.
  const [headerHeight, setHeaderHeight] = useState(HEADER_HEIGHT);
  // The stage's top left corner in window coordinates, the system in which touches report `pageX`
  // and `pageY`. With a top inset of 40 and a header of 64, `y` is 104.
  const origin = { x: insets.left, y: insets.top + headerHeight };
  // An estimate from the window, so that the first render has a size to work with: a height of 800
  // with `origin.y` 104 and a bottom inset of 20 gives 676. It leaves out the caption; `onLayout`
  // then sets the real size.
  const [box, setBox] = useState<Size>({ w: width, h: height - origin.y - insets.bottom });
  // Reset here rather than by a key, so that the arrow buttons keep the focus while paging.
  const [zoom, setZoom] = useState({ id: item.id, view: IDENTITY });
  // Setting state while rendering makes React render again before it goes on to the children, so a
  // new picture never appears with the zoom of the previous one. The comparison of ids ends the
  // repetition.
  if (zoom.id !== item.id) setZoom({ id: item.id, view: IDENTITY });
  // Swipes and arrow buttons both page through here. At either end there is no row to go to, so a
  // swipe back from index 0 does nothing.
  const go = (step: number) => items[index + step] && onIndex(index + step);

  // Stage and caption are keyed by the item, so loading, playback and an opened caption start
  // afresh on each page. The video's swipe area ends above the player's controls: with `origin.y`
  // 104, a box height of 676 and controls of 96, a swipe must begin above 684.
  return (
    <View style={styles.fill}>
      <Header {...props} view={zoom.view} onHeight={setHeaderHeight} />
      <View
        style={styles.fill}
        onLayout={({ nativeEvent: { layout } }) => setBox({ w: layout.width, h: layout.height })}
      >
        {item.kind === 'video' ? (
          <PageSwipe startsAbove={origin.y + box.h - VIDEO_CONTROLS} onPage={go}>
            <VideoStage key={item.id} m={item} />
          </PageSwipe>
        ) : (
          <PictureStage
            key={item.id}
            m={item}
            box={box}
            origin={origin}
            view={zoom.view}
            onView={(view) => setZoom({ id: item.id, view })}
            onPage={go}
          />
        )}
        {index > 0 && (
          <StageButton
            icon="chevronLeft"
            label={t('mob.image.prev')}
            onPress={() => go(-1)}
            style={[styles.arrow, styles.previous]}
          />
        )}
        {index < items.length - 1 && (
          <StageButton
            icon="chevronRight"
            label={t('mob.image.next')}
            onPress={() => go(1)}
            style={[styles.arrow, styles.next]}
          />
        )}
      </View>
      {item.text ? <Caption key={item.id} text={item.text} /> : null}
    </View>
  );
}

/**
 * Shows who sent the item and when, its position, its file size and the zoom. `onHeight` must
 * report every layout, because the stage's origin is computed from it.
 */
function Header(props: ContentProps & { view: ZoomView; onHeight(height: number): void }) {
  const { item, items, index, view, onShare, onSave, onClose, onHeight } = props;
  const t = useT();
  const sender = item.from === 'me' ? t('mob.image.you') : PEOPLE.get(item.from)?.name;
  // `false` while the picture isn't zoomed, so no percentage is given then. A scale of 1.5 reads
  // "150%".
  const percent = isZoomed(view) && `${Math.round(view.scale * 100)}%`;
  // The actions are keyed by the item, so that the "saved" mark of one picture isn't carried over
  // to the next. Sharing and saving need a `mediaId` as well as the owner's callback; without
  // either, the button is left out.
  return (
    <View style={styles.header} onLayout={({ nativeEvent }) => onHeight(nativeEvent.layout.height)}>
      <View style={styles.fill}>
        <AppText size="input" weight="600" cap="chrome" numberOfLines={TITLE_LINES}>
          {joinFacts(sender && isolate(sender), `${item.day} ${item.time}`)}
        </AppText>
        <AppText size="meta" tone="fg-2" cap="chrome">
          {joinFacts(`${index + 1} / ${items.length}`, item.fileSize, percent)}
        </AppText>
      </View>
      <ViewerActions
        key={item.id}
        onShare={item.mediaId && onShare ? () => onShare(item) : undefined}
        onSave={item.mediaId && onSave ? () => onSave(item) : undefined}
        onClose={onClose}
      />
    </View>
  );
}

/**
 * `arrow` puts its top edge at half the stage's height and moves up by half of TOUCH, which
 * centres a button of that height. The header's `minHeight` must stay equal to the first value of
 * `headerHeight`, or the stage would shift after the first layout.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  header: {
    minHeight: HEADER_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    paddingVertical: space.xs,
    paddingLeft: GUTTER,
    paddingRight: space.xs,
  },
  arrow: { position: 'absolute', top: '50%', marginTop: -TOUCH / 2 },
  previous: { left: space.sm },
  next: { right: space.sm },
});
