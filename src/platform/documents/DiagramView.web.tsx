/** The drawing page in a sandboxed frame, which has an origin of its own. */
import { useCallback, useLayoutEffect, useRef } from 'react';
import page from '../../../assets/drawing.html?raw';
import type { DiagramViewProps } from './DiagramView.types';
import { useDrawingPage } from './useDrawingPage';

export function DiagramView(props: DiagramViewProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  // The sandbox gives the frame an opaque origin, which no target address can name, hence the `*`.
  const post = useCallback(
    (text: string) => frame.current?.contentWindow?.postMessage(text, '*'),
    [],
  );
  const onMessage = useDrawingPage(props, post);
  // A layout effect listens as soon as the frame is in the document, before its page can say
  // "ready".
  useLayoutEffect(() => {
    const listener = ({ source, data }: MessageEvent) => {
      // Other windows can post here too, so the sender is compared with the frame.
      if (source === frame.current?.contentWindow) onMessage(data);
    };
    window.addEventListener('message', listener);
    return () => window.removeEventListener('message', listener);
  }, [onMessage]);
  return (
    <iframe
      ref={frame}
      title={props.label}
      sandbox="allow-scripts"
      srcDoc={page}
      style={{ flex: 1, border: 0, colorScheme: 'light' }}
    />
  );
}
