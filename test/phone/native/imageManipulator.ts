/** expo-image-manipulator. Every source counts as 800 by 600; a result is a few bytes of JPEG. */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { SharedObject, standIn } from '../harness/standIn';
import { addFile, pathOf } from './fileSystem';

interface Size {
  width: number;
  height: number;
}

const EMPTY_JPEG = Uint8Array.of(0xff, 0xd8, 0xff, 0xd9);

export const imageManipulator = standIn({
  install(host) {
    class Context extends SharedObject {
      #size: Size = { width: 800, height: 600 };

      constructor(private readonly uri: string) {
        super();
      }
      rotate(degrees: number) {
        const { width, height } = this.#size;
        return degrees % 180 === 0 ? this : this.resize({ width: height, height: width });
      }
      crop(area: Size) {
        return this.resize(area);
      }
      resize({ width, height }: Size) {
        this.#size = { width, height };
        return this;
      }
      async renderAsync() {
        if (!existsSync(pathOf(this.uri))) throw new Error('Could not load the image');
        const size = this.#size;
        const saveAsync = async () => ({
          ...size,
          uri: addFile(host, `cache/ImageManipulator/${randomUUID()}.jpg`, EMPTY_JPEG),
        });
        return Object.assign(new SharedObject(), size, { saveAsync });
      }
    }
    const manipulate = (uri: string) => new Context(uri);
    return { expo: { ExpoImageManipulator: { Context, manipulate } } };
  },
});
