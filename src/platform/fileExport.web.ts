/** In a browser a file leaves the app as a download, and the browser finds a free name for it. */
import type { LocalFile } from './cacheFiles.types';
import type { FileExport } from './fileExport.types';

async function download({ uri, name }: LocalFile): Promise<void> {
  Object.assign(document.createElement('a'), { href: uri, download: name }).click();
}

export const fileExport: FileExport = {
  canShare: async () => true,
  share: download,
  open: download,
  askGallery: async () => true,
  addToGallery: download,
  pickFolder: async () => ({
    names: async () => [],
    save: (file, name) => download({ ...file, name }),
  }),
};
