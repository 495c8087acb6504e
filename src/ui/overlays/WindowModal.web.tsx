/**
 * A layer over the whole page, in place of react-native-web's modal. That one ignores Escape until
 * it has faded in, and takes the focus back after it has faded out, from whatever has it by then.
 */
import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { type ModalProps, StyleSheet, View } from 'react-native';
import { beginOpening, isTopModal, type Opening, openModal } from './modalStack.web';

type Layer = RefObject<HTMLDivElement | null>;

const BASE_Z_INDEX = 10_000;
const TIMING = { duration: 250, easing: 'ease-out' };
/** How a modal looks before it has appeared, and after it has left. */
const AWAY: Record<string, Keyframe | undefined> = {
  fade: { opacity: 0 },
  slide: { transform: 'translateY(100%)' },
};

export function WindowModal(props: ModalProps) {
  const { visible = true } = props;
  // Stays set while the modal fades out.
  const [opening, setOpening] = useState<Opening>();
  const [wasVisible, setWasVisible] = useState(false);
  if (visible !== wasVisible) {
    setWasVisible(visible);
    if (visible) setOpening(beginOpening());
  }
  if (!opening) return null;
  return createPortal(
    <ModalLayer {...props} opening={opening} onGone={() => setOpening(undefined)} />,
    document.body,
  );
}

function ModalLayer(props: ModalProps & { opening: Opening; onGone(): void }) {
  const { visible = true, animationType = 'none', opening, onGone, onRequestClose } = props;
  const layer: Layer = useRef(null);
  useLayoutEffect(
    () => (visible ? openModal(layer.current!, opening) : undefined),
    [visible, opening],
  );
  useTransition(layer, visible, AWAY[animationType], onGone);
  useEscape(layer, onRequestClose as (() => void) | undefined);
  return (
    <div
      ref={layer}
      role="dialog"
      aria-modal={visible}
      aria-hidden={!visible || undefined}
      aria-label={props['aria-label']}
      tabIndex={-1}
      style={{ ...LAYER, zIndex: BASE_Z_INDEX + opening.order }}
    >
      <View style={styles.content}>{props.children}</View>
    </div>
  );
}

function useTransition(
  layer: Layer,
  visible: boolean,
  away: Keyframe | undefined,
  onGone: () => void,
) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: only showing and hiding start one.
  useLayoutEffect(() => {
    if (!away) return visible ? undefined : onGone();
    const animation = visible
      ? layer.current!.animate([{ ...away, offset: 0 }], TIMING)
      : layer.current!.animate([away], { ...TIMING, fill: 'forwards' });
    if (!visible) animation.onfinish = onGone;
    return () => animation.cancel();
  }, [visible]);
}

/** As on Android, the top modal gets the key itself, and the screens behind it never do. */
function useEscape(layer: Layer, onRequestClose: (() => void) | undefined) {
  const latest = useRef(onRequestClose);
  latest.current = onRequestClose;
  useEffect(() => {
    function onKeyUp(event: KeyboardEvent) {
      if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
      if (!isTopModal(layer.current)) return;
      event.preventDefault();
      latest.current?.();
    }
    document.addEventListener('keyup', onKeyUp);
    return () => document.removeEventListener('keyup', onKeyUp);
  }, [layer]);
}

const LAYER: CSSProperties = { position: 'fixed', inset: 0, display: 'flex' };

const styles = StyleSheet.create({ content: { flex: 1 } });
