/** The browser's pickers: a file input each, with `capture` for the camera. */
import { adoptBlob } from './cacheFiles.web';
import type { PickedAsset, Pickers } from './pickers.types';

type InputOptions = Partial<Pick<HTMLInputElement, 'accept' | 'multiple'>> & { capture?: boolean };

/**
 * Resolves with an empty list when the user cancels, and never rejects after the click. Everything
 * up to `click` runs synchronously, because browsers open a file chooser only shortly after a
 * user's gesture; an `await` before it could lose that.
 */
function chooseFiles({ accept = '', multiple = false, capture }: InputOptions): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  if (capture) input.setAttribute('capture', 'environment');
  input.hidden = true;
  document.body.append(input);
  return new Promise((resolve) => {
    // Exactly one of the two events ends the choice, and either one removes the input, so none
    // pile up in the page.
    input.onchange = input.oncancel = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.click();
  });
}

/** Pixel sizes stay unknown: finding them would mean decoding every picture. */
const toAsset = (file: File): PickedAsset => ({
  uri: adoptBlob('ImagePicker', file).uri,
  width: 0,
  height: 0,
  type: file.type.startsWith('video/') ? 'video' : 'image',
  mimeType: file.type || undefined,
  fileName: file.name,
  fileSize: file.size,
});

export const pickers: Pickers = {
  // A file input can't limit the number of files, so the surplus is cut off afterwards: with a
  // limit of 3 and five files chosen, the first three remain. Cutting before `toAsset` keeps the
  // others from being adopted.
  pickMedia: async (limit) =>
    (await chooseFiles({ accept: 'image/*,video/*', multiple: true })).slice(0, limit).map(toAsset),
  async pickSquare() {
    const [file] = await chooseFiles({ accept: 'image/*' });
    return file ? toAsset(file) : null;
  },
  async pickDocument() {
    const [file] = await chooseFiles({});
    if (!file) return null;
    const { uri, size } = adoptBlob('DocumentPicker', file);
    return { uri, size, name: file.name, mimeType: file.type || undefined };
  },
  // The input's camera belongs to the browser and needs no permission.
  askCamera: async () => true,
  capture: async (type) => (await chooseFiles({ accept: `${type}/*`, capture: true })).map(toAsset),
  pendingResult: async () => ({ kind: 'none' }),
};
