/** expo-sharing: the share sheet, and what other apps share into this one. */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { standIn } from '../harness/standIn';
import { addFile, pathOf } from './fileSystem';

/** For a file, `value` is its `content:` address (see `contentUriOf`). */
export interface Payload {
  value: string;
  shareType: 'text' | 'url' | 'image' | 'video' | 'file';
  mimeType: string;
  originalName?: string;
}

export const sharing = standIn({
  /** To share into the app, fill `incoming` and open the link `quelmor://expo-sharing`. */
  state: () => ({ incoming: [] as Payload[], shared: [] as { uri: string; content: Buffer }[] }),
  install: (host, state) => ({
    expo: {
      ExpoSharing: {
        isAvailableAsync: async () => true,
        async shareAsync(uri: string) {
          state.shared.push({ uri, content: readFileSync(pathOf(uri)) });
        },
        getSharedPayloads: () => state.incoming,
        getResolvedSharedPayloadsAsync: async () =>
          state.incoming.map((payload, i) => ({
            ...payload,
            contentMimeType: payload.mimeType,
            contentUri: addFile(host, `cache/incoming/${i}`, readFileSync(pathOf(payload.value))),
          })),
        clearSharedPayloads() {
          state.incoming = [];
          rmSync(join(host.storage, 'cache/incoming'), { recursive: true, force: true });
        },
      },
    },
  }),
});
