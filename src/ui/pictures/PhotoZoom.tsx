/** One profile picture over the whole screen; a tap anywhere closes it. */

import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { PhotoRef } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { AppModal, overWindow } from '#/ui/overlays/AppModal';
import { alpha, radius, space } from '#/ui/theme/tokens';
import { Avatar } from './Avatar';
import { usePhotoSource } from './photoSource';
import { TokenImage } from './TokenImage';

/**
 * What the zoom shows. Without `photo`, or while no source for it is available, the initials
 * avatar is drawn from `name` and `hue` instead.
 */
export interface ZoomTarget {
  name: string;
  hue: number;
  photo?: PhotoRef;
}

export interface PhotoZoomProps {
  /**
   * Decides alone whether the zoom is open: null or undefined renders nothing.
   */
  target?: ZoomTarget | null;
  /**
   * Called for a tap on the backdrop, for the close button and for the modal's own close request.
   * No open state is kept here, so the owner has to clear `target` to make the zoom go away.
   */
  onClose(): void;
}

/** Room for the name and for the close button. */
const AROUND = 96 + 56;

/**
 * Returns early without breaking the order of hooks, because the hooks sit in `Zoomed`, which is
 * mounted only while there is a target.
 */
export function PhotoZoom({ target, onClose }: PhotoZoomProps) {
  if (!target) return null;
  return (
    <AppModal {...overWindow} aria-label={target.name} transparent={false} onRequestClose={onClose}>
      <Zoomed target={target} onClose={onClose} />
    </AppModal>
  );
}

function Zoomed({ target, onClose }: { target: ZoomTarget; onClose(): void }) {
  const t = useT();
  const { width, height } = useWindowDimensions();
  const insets = useWindowInsets();
  const source = usePhotoSource(target.photo);
  // The largest square that leaves room for the insets, the name and the button. In a window of
  // 400 by 800 with insets of 40 and 20, the height leaves 800 - 60 - 152 = 588, so the width of
  // 400 decides; turned to 800 by 400, the height decides with 188.
  const side = Math.min(width, height - insets.top - insets.bottom - AROUND);
  return (
    <View style={styles.fill}>
      <Tap
        feedback="none"
        role="button"
        aria-label={t('mob.profile.zoomPhoto', { name: target.name })}
        onPress={onClose}
        style={styles.backdrop}
      >
        {source ? (
          <TokenImage
            source={source}
            resizeMode="contain"
            alt={target.name}
            style={{ width: side, height: side }}
          />
        ) : (
          <Avatar name={target.name} hue={target.hue} size={Math.min(side, 240)} dark />
        )}
        <AppText size="title" weight="600" numberOfLines={2} style={styles.name}>
          {target.name}
        </AppText>
      </Tap>
      <Tap
        feedback="onFill"
        role="button"
        aria-label={t('mob.profile.zoomClose')}
        onPress={onClose}
        style={[styles.close, { top: insets.top + 8 }]}
      >
        <Icon name="close" color="#ffffff" />
      </Tap>
    </View>
  );
}

/**
 * The close button is positioned absolutely and comes after the backdrop, so it lies over it and
 * takes its own taps.
 */
const styles = StyleSheet.create({
  fill: { flex: 1, backgroundColor: '#000000' },
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.lg },
  name: { color: '#ffffff', textAlign: 'center', paddingHorizontal: space.xl },
  close: {
    position: 'absolute',
    right: 12,
    width: 44,
    height: 44,
    borderRadius: radius.xl,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: alpha('#ffffff', 0.18),
  },
});
