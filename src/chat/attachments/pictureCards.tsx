/** The cards that fill their bubble from edge to edge: a photo, and the demo's drawn stand-in. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { hasHead } from '#/chat/bubble/BubbleHead';
import { BUBBLE_SIDE, BUBBLE_TOP, FRAME_EDGE } from '#/chat/bubble/bubbleLook';
import type { CardProps, MessageCard } from '#/chat/cards/messageCard';
import type { BubbleProps } from '#/chat/types';
import { t, useT } from '#/i18n/t';
import { radius, space } from '#/ui/theme/tokens';
import { LiveImage } from './LiveImage';
import { Scene } from './Scene';
import { UploadRing } from './upload';
import { VideoMarks } from './VideoMarks';

/**
 * Clips its content to rounded corners. Below a head the later style replaces the negative top
 * margin, which would otherwise pull the picture up into the head.
 */
function Frame({ bubble, children }: { bubble: BubbleProps; children: ReactNode }) {
  return <View style={[styles.frame, hasHead(bubble) && styles.belowHead]}>{children}</View>;
}

/**
 * The upload ring follows the picture so that it is drawn over it. `onBroken` is passed down
 * because only LiveImage learns that the bytes can't be rendered.
 */
function Picture({ bubble, upload, onMenu, onBroken }: CardProps) {
  const label = useT()('mob.bubble.openImage');
  return (
    <Frame bubble={bubble}>
      <LiveImage
        m={bubble.m}
        label={label}
        onPress={bubble.onOpenImage}
        onLongPress={onMenu}
        onBroken={onBroken}
      />
      {upload && <UploadRing {...upload} />}
    </Frame>
  );
}

/**
 * Scene has no height of its own, so the ratio set here gives the card its size: 16:9 for a video,
 * 4:3 for anything else.
 */
function Placeholder({ bubble }: CardProps) {
  const { kind, scene, duration } = bubble.m;
  const isVideo = kind === 'video';
  return (
    <Frame bubble={bubble}>
      <Scene seed={scene} style={{ aspectRatio: isVideo ? 16 / 9 : 4 / 3 }}>
        {isVideo && <VideoMarks duration={duration} at="top" />}
      </Scene>
    </Frame>
  );
}

export const pictureCard: MessageCard = {
  Content: Picture,
  hasCaption: true,
  isFramed: true,
  // This is a plain function and not a component, so it uses `t` and not the hook. Without a
  // handler there is no action.
  primaryAction: ({ onOpenImage: run }) => run && { label: t('mob.bubble.openImage'), run },
};

/**
 * Has no primary action, as a drawn scene has nothing to open.
 */
export const sceneCard: MessageCard = { Content: Placeholder, hasCaption: true, isFramed: true };

/**
 * The margins are differences: they take back the bubble's own inset until just FRAME_EDGE is
 * left. The radius shrinks by the same edge, which keeps the inner corners parallel to the
 * bubble's.
 */
const styles = StyleSheet.create({
  frame: {
    marginHorizontal: FRAME_EDGE - BUBBLE_SIDE,
    marginTop: FRAME_EDGE - BUBBLE_TOP,
    marginBottom: space.xs,
    borderRadius: radius.bubble - FRAME_EDGE,
    overflow: 'hidden',
  },
  belowHead: { marginTop: space.xs },
});
