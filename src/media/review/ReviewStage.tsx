/** The item under review: a video with its player, or a photo. */
import { useCallback, useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { VideoView } from '#/platform/VideoView';
import type { ReviewItem } from './review';

export function ReviewStage({ item, label }: { item: ReviewItem; label: string }) {
  const { uri } = item.made ?? item.asset;
  if (item.asset.type === 'video') return <VideoView source={{ uri, headers: {} }} />;
  return (
    <View accessible role="img" aria-label={label} style={StyleSheet.absoluteFill}>
      <Photo uri={uri} />
    </View>
  );
}

/** Keeps the previous picture until the next has loaded, so that an edit doesn't flash black. */
function Photo({ uri }: { uri: string }) {
  const [settledUri, setSettledUri] = useState(uri);
  return [...new Set([settledUri, uri])].map((layer) => (
    <Layer key={layer} uri={layer} onSettled={setSettledUri} />
  ));
}

function Layer({ uri, onSettled }: { uri: string; onSettled(uri: string): void }) {
  // In the browser, an image loads again whenever its handler changes.
  const onLoadEnd = useCallback(() => onSettled(uri), [onSettled, uri]);
  return (
    <Image
      source={{ uri }}
      resizeMode="contain"
      resizeMethod="resize"
      fadeDuration={0}
      onLoadEnd={onLoadEnd}
      style={StyleSheet.absoluteFill}
    />
  );
}
