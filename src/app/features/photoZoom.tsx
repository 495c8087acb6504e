/** The enlarged picture of a person or a group. */
import { useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { useStorePart } from '#/base/store';
import { PhotoZoom } from '#/ui/pictures/PhotoZoom';

/**
 * Shows the picture that the navigation state names as its zoom target, and closes it by calling
 * zoom without a target. It keeps no state of its own.
 */
function ZoomedPhoto() {
  const { navigation } = useAccount();
  const target = useStorePart(navigation.state, ({ zoom }) => zoom);
  return <PhotoZoom target={target} onClose={() => navigation.zoom()} />;
}

export const photoZoom: Feature = { Overlay: ZoomedPhoto };
