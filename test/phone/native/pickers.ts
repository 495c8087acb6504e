/** expo-image-picker and expo-document-picker. Journeys put files on the phone with `addFile`. */
import { standIn } from '../harness/standIn';
import { otherApp } from './otherApp';
import { expoRequest } from './permissionQuestion';

interface Asset {
  uri: string;
  type: 'image' | 'video';
  mimeType?: string;
  fileName?: string;
}

interface Options {
  mediaTypes?: string[];
  allowsMultipleSelection?: boolean;
  selectionLimit?: number;
}

/** What the user can pick at all with these options. */
function pickable(assets: Asset[], options: Options): Asset[] {
  const { mediaTypes = ['images'], allowsMultipleSelection, selectionLimit } = options;
  const offered = assets.filter(({ type }) => mediaTypes.includes(`${type}s`));
  return offered.slice(0, allowsMultipleSelection ? selectionLimit || undefined : 1);
}

const resultOf = (assets: object[]) =>
  assets.length > 0
    ? { canceled: false, assets: assets.map((asset) => ({ width: 800, height: 600, ...asset })) }
    : { canceled: true, assets: null };

export const pickers = standIn({
  /** Each list is handed out once; an empty one cancels the picker. */
  state: () => ({
    gallery: [] as Asset[],
    /** Copying the picked files ends when this resolves. The user is back by then. */
    copied: Promise.resolve(),
    camera: [] as Asset[],
    documents: [] as { uri: string; name: string; mimeType?: string; size?: number }[],
    /** What the camera produced while the app was killed. */
    pending: [] as Asset[],
    cameraPermission: 'granted' as 'granted' | 'denied',
    /** Keeps the camera from returning, so that a journey can kill the app meanwhile. */
    cameraStaysOpen: false,
  }),
  install: (host, state) => ({
    expo: {
      ExponentImagePicker: {
        requestCameraPermissionsAsync: expoRequest(host, () => state.cameraPermission),
        async launchImageLibraryAsync(options: Options) {
          await otherApp(host, () => {});
          await state.copied;
          return resultOf(pickable(state.gallery.splice(0), options));
        },
        launchCameraAsync: (options: Options) =>
          otherApp(host, () =>
            state.cameraStaysOpen
              ? new Promise(() => {})
              : resultOf(pickable(state.camera.splice(0), options)),
          ),
        getPendingResultAsync: async () =>
          state.pending.length > 0 ? resultOf(state.pending.splice(0)) : null,
      },
      ExpoDocumentPicker: {
        getDocumentAsync: () => otherApp(host, () => resultOf(state.documents.splice(0))),
      },
    },
  }),
});
