/** The phone's pickers. Their packages load on first use. */
import type { ImagePickerAsset, ImagePickerResult } from 'expo-image-picker';
import { cacheFiles } from './cacheFiles';
import { permissionRequest } from './permissionRequest';
import type { PickedAsset, Pickers } from './pickers.types';

const imagePicker = () => import('expo-image-picker');

/**
 * Both coordinates must be numbers, or the asset gets no `location` at all. The test is on the
 * type rather than on truthiness, so a latitude of 0 on the equator still counts. Of the calls
 * here, only `pickMedia` asks for `exif`.
 */
function toAsset(picked: ImagePickerAsset): PickedAsset {
  const { GPSLatitude: latitude, GPSLongitude: longitude } = picked.exif ?? {};
  const hasLocation = typeof latitude === 'number' && typeof longitude === 'number';
  return {
    uri: picked.uri,
    width: picked.width,
    height: picked.height,
    type: picked.type === 'video' ? 'video' : 'image',
    mimeType: picked.mimeType ?? undefined,
    fileName: picked.fileName ?? undefined,
    // After re-encoding, the picker still reports the size of the source.
    fileSize: cacheFiles.info(picked.uri)?.size || picked.fileSize,
    ...(hasLocation && { location: { latitude, longitude } }),
  };
}

/**
 * A cancelled picker has null for `assets`, which becomes an empty list here. The other methods
 * rely on that and don't check for cancelling themselves.
 */
const assetsOf = (result: ImagePickerResult) => (result.assets ?? []).map(toAsset);

export const pickers: Pickers = {
  async pickMedia(limit) {
    const { launchImageLibraryAsync } = await imagePicker();
    return assetsOf(
      await launchImageLibraryAsync({
        mediaTypes: ['images', 'videos'],
        // Any lower quality re-encodes every picture, which flattens animated ones.
        quality: 1,
        exif: true,
        allowsMultipleSelection: true,
        selectionLimit: limit,
        orderedSelection: true,
      }),
    );
  },
  // The editor works on a single picture, so the first asset is the whole result, and an empty
  // list becomes null.
  async pickSquare(quality) {
    const { launchImageLibraryAsync } = await imagePicker();
    const result = await launchImageLibraryAsync({
      mediaTypes: ['images'],
      allowsEditing: true,
      aspect: [1, 1],
      quality,
    });
    return assetsOf(result)[0] ?? null;
  },
  async pickDocument() {
    const { getDocumentAsync } = await import('expo-document-picker');
    // Nothing is copied into the cache, so the result carries the address of the original
    // document, and a caller that needs the bytes later must read them in time.
    const result = await getDocumentAsync({ type: '*/*', copyToCacheDirectory: false });
    return result.assets?.[0] ?? null;
  },
  async askCamera() {
    const { requestCameraPermissionsAsync } = await imagePicker();
    return (await permissionRequest(requestCameraPermissionsAsync)).granted;
  },
  async capture(type, { quality, maxSeconds }) {
    const { launchCameraAsync } = await imagePicker();
    return assetsOf(
      await launchCameraAsync({
        mediaTypes: [type === 'video' ? 'videos' : 'images'],
        quality,
        // Camera apps may ignore it, and even a short recording can be too large to send.
        videoMaxDuration: maxSeconds,
      }),
    );
  },
  // The order of the checks matters. An error result has a `code` but no `canceled`, so if it got
  // as far as the last line it would pass for a successful pick with an empty list.
  async pendingResult() {
    const result = await (await imagePicker()).getPendingResultAsync();
    if (!result) return { kind: 'none' };
    if ('code' in result) return { kind: 'error' };
    return result.canceled ? { kind: 'canceled' } : { kind: 'assets', assets: assetsOf(result) };
  },
};
