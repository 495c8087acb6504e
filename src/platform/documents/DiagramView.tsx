/** The drawing page in a web view that has no access to files, storage or the network. */
import { Asset } from 'expo-asset';
import { File } from 'expo-file-system';
import { useCallback, useEffect, useRef, useState } from 'react';
import { WebView } from 'react-native-webview';
import type { DiagramViewProps } from './DiagramView.types';
import { useDrawingPage } from './useDrawingPage';

/** Any address outside this list would be opened in the system's browser instead of refused. */
const EVERY_ORIGIN = ['*'];

async function readPage(): Promise<{ html: string }> {
  const asset = await Asset.fromModule(require('../../../assets/drawing.html')).downloadAsync();
  return { html: await new File(asset.localUri!).text() };
}

export function DiagramView(props: DiagramViewProps) {
  const { label, onResult } = props;
  const view = useRef<WebView>(null);
  const [page, setPage] = useState<{ html: string }>();
  const post = useCallback((message: string) => view.current?.postMessage(message), []);
  const onMessage = useDrawingPage(props, post);
  const fail = useCallback(() => onResult('failed'), [onResult]);
  useEffect(() => void readPage().then(setPage, fail), [fail]);
  if (!page) return null;
  return (
    <WebView
      ref={view}
      aria-label={label}
      source={page}
      originWhitelist={EVERY_ORIGIN}
      onShouldStartLoadWithRequest={() => false}
      allowFileAccess={false}
      domStorageEnabled={false}
      cacheEnabled={false}
      setSupportMultipleWindows={false}
      onMessage={({ nativeEvent }) => onMessage(nativeEvent.data)}
      onError={fail}
      onRenderProcessGone={fail}
      style={{ backgroundColor: 'transparent' }}
    />
  );
}
