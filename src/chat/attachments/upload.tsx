/** The progress of an attachment that is being sent: a ring over its picture, and a line of text. */
import { StyleSheet, View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';
import { useUploadProgress } from '#/engine/sending/uploadProgress';
import { useT } from '#/i18n/t';
import { ON_MEDIA } from '#/media/onMedia';
import type { MessageRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { alpha, radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * Such an object exists only while the upload runs, so callers test the object itself and never
 * compare `pct` with 100. Without `onCancel` the progress is shown but can't be stopped.
 */
export interface Upload {
  /** From 0 to 100; null while the size is unknown. */
  pct: number | null;
  onCancel?(): void;
}

/** Undefined unless the message's attachment is being uploaded. */
export function useUpload(m: MessageRow, onCancel?: () => void): Upload | undefined {
  // The hook runs for every message, also for those of others, because React needs the same hooks
  // on each render. The filter comes after it.
  const pct = useUploadProgress(m.id);
  // `undefined` means that no progress is known for this id, while `null` passes the test and
  // stands for a running upload of unknown size. A plain truth test would also drop an upload at
  // 0.
  const isUploading = m.from === 'me' && m.status === 'sending' && pct !== undefined;
  return isUploading ? { pct, onCancel } : undefined;
}

/**
 * The stroke is centred on the radius, so the ring reaches 17 + 1.5 = 18.5 from its centre. That
 * must stay within half of `TOUCH`, or the edge of the `Svg` cuts it.
 */
const RING = { cx: TOUCH / 2, cy: TOUCH / 2, r: 17, strokeWidth: 3, fill: 'none' };
/**
 * The circumference, about 106.8, in the same units as the dashes below.
 */
const RING_LENGTH = 2 * Math.PI * RING.r;

/** Centred over its parent, whose other content stays pressable. */
export function UploadRing({ pct, onCancel }: Upload) {
  const t = useT();
  // An unknown size shows a fixed quarter of the ring. A known one never falls below 4%, so that a
  // dot is visible at 0. At 50 the dash is about 53.4 long, and the gap after it is as long as the
  // whole ring, so no second dash appears.
  const part = pct === null ? 0.25 : Math.max(pct / 100, 0.04);
  const ring = (
    <View style={styles.ring}>
      <Svg width={TOUCH} height={TOUCH}>
        <Circle {...RING} stroke={alpha(ON_MEDIA.ink, 0.3)} />
        <Circle
          {...RING}
          stroke={ON_MEDIA.ink}
          strokeLinecap="round"
          strokeDasharray={`${part * RING_LENGTH} ${RING_LENGTH}`}
        />
      </Svg>
    </View>
  );
  return (
    <View style={styles.over}>
      {onCancel ? (
        <Tap
          role="button"
          feedback="onFill"
          aria-label={t('mob.bubble.cancelUpload')}
          hitSlop={6}
          onPress={onCancel}
          style={styles.disc}
        >
          {ring}
          <Icon name="close" size={16} stroke={2.4} color={ON_MEDIA.ink} />
        </Tap>
      ) : (
        <View style={styles.disc}>{ring}</View>
      )}
    </View>
  );
}

/**
 * As a polite live region, the line is read out when it changes, without interrupting other
 * speech.
 */
export function UploadText({ pct, color }: Upload & { color: string }) {
  const t = useT();
  return (
    <AppText aria-live="polite" size="caption" cap="chrome" style={[styles.text, { color }]}>
      {pct === null ? t('mob.bubble.uploading') : t('mob.bubble.uploadingPct', { pct })}
    </AppText>
  );
}

export function CancelUpload({ onPress, color }: { onPress(): void; color: string }) {
  const t = useT();
  return (
    <Tap
      role="button"
      feedback="onFill"
      aria-label={t('mob.bubble.cancelUpload')}
      hitSlop={10}
      onPress={onPress}
      style={styles.pill}
    >
      <Icon name="close" size={12} stroke={2.4} color={color} />
      <AppText size="caption" cap="chrome" weight="600" style={[styles.text, { color }]}>
        {t('mob.bubble.cancelUploadShort')}
      </AppText>
    </Tap>
  );
}

/**
 * Without `as const` the values would widen to `string`, which the style types don't accept.
 */
const centred = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  over: { ...StyleSheet.absoluteFill, ...centred, pointerEvents: 'box-none' },
  disc: {
    ...centred,
    width: TOUCH,
    height: TOUCH,
    borderRadius: radius.pill,
    overflow: 'hidden',
    backgroundColor: alpha(ON_MEDIA.backdrop, 0.45),
  },
  // A circle's stroke starts at its right; turned, it starts at the top.
  ring: { ...StyleSheet.absoluteFill, transform: [{ rotate: '-90deg' }] },
  text: { fontVariant: ['tabular-nums'] },
  pill: {
    ...centred,
    flexDirection: 'row',
    gap: space.xs,
    minHeight: 24,
    paddingHorizontal: space.sm,
    borderRadius: radius.pill,
    overflow: 'hidden',
    backgroundColor: alpha(ON_MEDIA.backdrop, 0.22),
  },
});
