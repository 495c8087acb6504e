/** expo-sharing: the share sheet, and what other apps share into this one. */
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { standIn } from '../harness/standIn';
import { addFile, pathOf } from './fileSystem';
import { otherApp } from './otherApp';

/** For a file, `value` is its `content:` address (see `contentUriOf`). */
export interface Payload {
  value: string;
  shareType: 'text' | 'url' | 'image' | 'video' | 'file';
  mimeType: string;
  originalName?: string;
}

const COPIES = 'cache/expo-sharing';

/** The library reads no file from a single share of plain text. */
const isRead = ({ value, mimeType }: Payload, _index: number, { length }: Payload[]) =>
  length > 1 || mimeType !== 'text/plain' || !value.startsWith('content://');

export const sharing = standIn({
  /**
   * To share into the running app, fill `incoming` and open the link `quelmor://expo-sharing`. A
   * share that starts the app brings that link as the first one, and no event.
   */
  state: () => ({
    incoming: [] as Payload[],
    /** Copying the shared files ends when this resolves. */
    copied: Promise.resolve(),
    shared: [] as { uri: string; content: Buffer }[],
  }),
  install(host, state) {
    /** A file that can't be read is still listed, with the address that its copy would have. */
    function resolvePayload({ originalName = 'unknown', ...payload }: Payload) {
      if (!payload.value.startsWith('content://'))
        throw new Error('The app must not resolve a link');
      const name = `${COPIES}/${randomUUID()}/${originalName}`;
      const source = pathOf(payload.value);
      if (existsSync(source)) addFile(host, name, readFileSync(source));
      const contentUri = pathToFileURL(join(host.storage, name)).href.replace('file:///', 'file:/');
      return { ...payload, originalName, contentMimeType: payload.mimeType, contentUri };
    }

    return {
      expo: {
        ExpoSharing: {
          isAvailableAsync: async () => true,
          async shareAsync(uri: string) {
            state.shared.push({ uri, content: readFileSync(pathOf(uri)) });
            await otherApp(host, () => {});
          },
          getSharedPayloads: () =>
            state.incoming.filter(isRead).map(({ originalName: _, ...payload }) => payload),
          async getResolvedSharedPayloadsAsync() {
            const resolved = state.incoming.filter(isRead).map(resolvePayload);
            await state.copied;
            return resolved;
          },
          clearSharedPayloads() {
            state.incoming = [];
            rmSync(join(host.storage, COPIES), { recursive: true, force: true });
          },
        },
      },
    };
  },
});
