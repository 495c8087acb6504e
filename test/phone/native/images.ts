/** React Native's pictures. Android's image library keeps what it downloads, unencrypted. */
import { createHash } from 'node:crypto';
import { standIn } from '../harness/standIn';
import { addFile } from './fileSystem';

/**
 * Downloads a mounted image's source through the host and stores the bytes in the cache under a
 * hash of the address, so the same address overwrites its file.
 */
interface Source {
  uri: string;
  headers?: Record<string, string>;
}

export const images = standIn({
  install: (host) => ({
    views: {
      RCTImageView: {
        async onMount({ props }) {
          // Accepts one source, a list or none; only the first of a list is loaded.
          const [source] = [props.source ?? []].flat() as Source[];
          if (!source?.uri.startsWith('http')) return;
          const { uri, headers } = source;
          const response = await host.fetch(new Request(uri, { headers }));
          const name = createHash('sha1').update(uri).digest('base64url');
          const bytes = new Uint8Array(await response.arrayBuffer());
          if (response.ok && !host.ended.aborted) {
            addFile(host, `cache/image_cache/v2/${name}.cnt`, bytes);
          }
        },
      },
    },
  }),
});
