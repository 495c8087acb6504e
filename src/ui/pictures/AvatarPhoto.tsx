/** The photo over an avatar's initials. One that failed to load is fetched again after an outage. */
import { useState } from 'react';
import type { ImageStyle, StyleProp } from 'react-native';
import type { PhotoRef } from '#/model/records';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { usePhotoSource } from './photoSource';
import { TokenImage } from './TokenImage';

interface AvatarPhotoProps {
  photo: PhotoRef;
  style: StyleProp<ImageStyle>;
}

export function AvatarPhoto(props: AvatarPhotoProps) {
  const [attempt, setAttempt] = useState(0);
  return <Attempt key={attempt} {...props} onRetry={() => setAttempt(attempt + 1)} />;
}

function Attempt({ photo, style, onRetry }: AvatarPhotoProps & { onRetry(): void }) {
  const source = usePhotoSource(photo);
  const [hasFailed, setFailed] = useState(false);
  // Without a connection, an expired token can't be renewed, and then there is no source.
  useRetryOnResume(hasFailed || !source ? onRetry : undefined);
  if (!source) return null;
  return (
    <TokenImage
      source={source}
      resizeMode="cover"
      style={style}
      alt=""
      onError={() => setFailed(true)}
    />
  );
}
