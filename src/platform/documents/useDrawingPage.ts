/** The message exchange with the drawing page, which is the same in a web view and in a frame. */
import { useCallback, useEffect, useState } from 'react';
import type { DiagramViewProps } from './DiagramView.types';

/** Sends the diagram whenever the page is ready for it. Returns the handler of the page's messages. */
export function useDrawingPage(
  { diagram, onResult }: DiagramViewProps,
  post: (message: string) => void,
): (message: unknown) => void {
  const [starts, setStarts] = useState(0);
  useEffect(() => {
    if (starts > 0) post(JSON.stringify(diagram));
  }, [starts, diagram, post]);
  return useCallback(
    (message) => {
      if (message === 'ready') setStarts((count) => count + 1);
      else if (message === 'drawn' || message === 'failed') onResult(message);
    },
    [onResult],
  );
}
