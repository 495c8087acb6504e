/**
 * A layer over the whole window. On the phone it is the system's own dialog window, which can't
 * take the focus while it opens. Its fields learn from `WindowFocus` when it can.
 */
import { useEffect, useState } from 'react';
import { Modal, type ModalProps } from 'react-native';
import { WindowFocus } from './windowFocus';

/** Android gives the window the focus a few frames after it has shown it. */
const FOCUS_AFTER_MS = 100;

export function WindowModal({ visible = true, onShow, children, ...rest }: ModalProps) {
  const [phase, setPhase] = useState<'opening' | 'shown' | 'focusable'>('opening');
  useEffect(() => {
    if (!visible) setPhase('opening');
    if (!visible || phase !== 'shown') return;
    const timer = setTimeout(() => setPhase('focusable'), FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [visible, phase]);
  return (
    <Modal
      {...rest}
      visible={visible}
      onShow={(event) => {
        setPhase('shown');
        onShow?.(event);
      }}
    >
      <WindowFocus value={phase === 'focusable'}>{children}</WindowFocus>
    </Modal>
  );
}
