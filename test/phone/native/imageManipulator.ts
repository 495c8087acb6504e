/** expo-image-manipulator. Every source counts as 800 by 600; a result is a few bytes long. */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { SharedObject, standIn } from '../harness/standIn';
import { addFile, pathOf } from './fileSystem';

/**
 * Tracks only the size of a picture through a chain of edits, without touching pixels. Each edit
 * updates the context and returns it; `renderAsync` then checks the source file and hands out an
 * object with the final size, whose `saveAsync` writes a tiny file to the cache.
 */
interface Size {
  width: number;
  height: number;
}

interface Area extends Size {
  originX: number;
  originY: number;
}

/** The first bytes of what Android decodes: JPEG, PNG, GIF, WebP and HEIC. */
const DECODABLE = /^(\xff\xd8\xff|\x89PNG|GIF8|RIFF.{4}WEBP|.{4}ftyp(heic|heix|mif1))/s;
/**
 * Each value starts with bytes that `DECODABLE` accepts, so a saved result can serve as a source
 * again.
 */
const RESULTS: Record<string, string> = {
  jpg: '\xff\xd8\xff\xd9',
  png: '\x89PNG\r\n\x1a\n',
  webp: 'RIFF\x04\0\0\0WEBP',
};

export const imageManipulator = standIn({
  install(host) {
    class Context extends SharedObject {
      #size: Size = { width: 800, height: 600 };
      #isReleased = false;
      #error: Error | undefined;

      constructor(private readonly uri: string) {
        super();
      }
      rotate(degrees: number) {
        const { width, height } = this.#size;
        // A quarter turn swaps the sides, 800 by 600 becoming 600 by 800; a half turn changes
        // nothing.
        return degrees % 180 === 0 ? this : this.resize({ width: height, height: width });
      }
      crop({ originX, originY, width, height }: Area) {
        const isInside =
          originX + width <= this.#size.width && originY + height <= this.#size.height;
        // Kept until `renderAsync`, so the chain goes on. The area is measured against the current
        // size: at a width of 800, `originX` 700 with width 200 reaches 900 and fails.
        if (!isInside) this.#error = new Error('Invalid crop options has been passed');
        return this.resize({ width, height });
      }
      resize({ width, height }: Size) {
        this.#size = { width, height };
        return this;
      }
      async renderAsync() {
        if (this.#isReleased) throw new Error('The shared object has been released');
        if (!DECODABLE.test(readFileSync(pathOf(this.uri), 'latin1'))) {
          throw new Error(`Could not load the image from ${this.uri}`);
        }
        if (this.#error) throw this.#error;
        // Later edits replace `#size` instead of changing it, so this result keeps its own.
        const size = this.#size;
        const saveAsync = async ({ format = 'jpeg' } = {}) => {
          const ending = format.replace('jpeg', 'jpg');
          const content = Buffer.from(RESULTS[ending]!, 'latin1');
          return {
            ...size,
            uri: addFile(host, `cache/ImageManipulator/${randomUUID()}.${ending}`, content),
          };
        };
        return Object.assign(new SharedObject(), size, { saveAsync });
      }
      override release() {
        this.#isReleased = true;
      }
    }
    const manipulate = (uri: string) => new Context(uri);
    return { expo: { ExpoImageManipulator: { Context, manipulate } } };
  },
});
