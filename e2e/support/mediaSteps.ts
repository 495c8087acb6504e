/** Steps for journeys that send media. Pictures and videos are made in the browser. */
import { readFile } from 'node:fs/promises';
import { expect, type Locator, type Page } from '@playwright/test';

export interface TestFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true });

/** A 600 by 400 photo whose left and right halves have these colours. */
export async function makePhoto(page: Page, name: string, ...halves: string[]): Promise<TestFile> {
  const mimeType = name.endsWith('.png') ? 'image/png' : 'image/jpeg';
  const address = await page.evaluate(
    ([type, colours]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 600, height: 400 });
      const pen = canvas.getContext('2d')!;
      colours.forEach((colour, half) => {
        pen.fillStyle = colour;
        pen.fillRect(half * 300, 0, 600, 400);
      });
      return canvas.toDataURL(type);
    },
    [mimeType, halves] as const,
  );
  return { name, mimeType, buffer: Buffer.from(address.split(',')[1]!, 'base64') };
}

/** About a second of changing colours. */
export async function makeVideo(page: Page, name: string): Promise<TestFile> {
  const bytes = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 120 });
    const pen = canvas.getContext('2d')!;
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/mp4' });
    const recorded = new Promise<Blob>((resolve) => {
      recorder.ondataavailable = ({ data }) => resolve(data);
    });
    let framesLeft = Number.POSITIVE_INFINITY;
    // The encoder can take long to start on a busy machine.
    recorder.onstart = () => {
      framesLeft = 25;
    };
    recorder.start();
    for (let hue = 0; framesLeft-- > 0; hue += 10) {
      pen.fillStyle = `hsl(${hue}, 70%, 50%)`;
      pen.fillRect(0, 0, 160, 120);
      await new Promise((resolve) => setTimeout(resolve, 40));
    }
    recorder.stop();
    return [...new Uint8Array(await (await recorded).arrayBuffer())];
  });
  return { name, mimeType: 'video/mp4', buffer: Buffer.from(bytes) };
}

/**
 * Chooses a row of the attach sheet, once the sheet stands still. If the row moves away between the
 * mouse's down and up, the browser clicks nothing.
 */
export async function chooseAttach(page: Page, row: string): Promise<void> {
  await button(page, 'Attach').click();
  const panel = page.getByRole('dialog', { name: 'Attach' }).locator('[style*="translateY"]');
  await expect(panel).toHaveCSS('transform', 'matrix(1, 0, 0, 1, 0, 0)');
  await button(page, row).click();
}

export async function attachFiles(page: Page, row: string, ...files: TestFile[]): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await chooseAttach(page, row);
  await (await chooser).setFiles(files);
}

/** Presses the control and returns the file that the browser downloads. */
export async function downloadBy(control: Locator): Promise<{ name: string; buffer: Buffer }> {
  const started = control.page().waitForEvent('download');
  await control.click();
  const download = await started;
  return { name: download.suggestedFilename(), buffer: await readFile(await download.path()) };
}

/** The size of a picture, and the strongest channel near its top and its bottom. */
export const describePicture = (page: Page, picture: Buffer) =>
  page.evaluate(
    async (bytes) => {
      const bitmap = await createImageBitmap(new Blob([Uint8Array.from(bytes)]));
      const { width, height } = bitmap;
      const pen = new OffscreenCanvas(width, height).getContext('2d')!;
      pen.drawImage(bitmap, 0, 0);
      const colourAt = (y: number) => {
        const channels = [...pen.getImageData(width / 2, y, 1, 1).data.slice(0, 3)];
        return ['red', 'green', 'blue'][channels.indexOf(Math.max(...channels))];
      };
      return { width, height, top: colourAt(5), bottom: colourAt(height - 5) };
    },
    [...picture],
  );

/**
 * Tracks the page's object URLs from now on. The returned check skips the time for which unused
 * pictures are cached, expects all of them to be revoked, and returns how many there were.
 * The window must have been opened with `hasClock`.
 */
export async function trackObjectUrls(page: Page): Promise<() => Promise<number>> {
  const urls = await page.evaluateHandle(() => {
    const seen = { created: 0, alive: new Set<string>() };
    const { createObjectURL, revokeObjectURL } = URL;
    URL.createObjectURL = (source) => {
      const url = createObjectURL(source);
      seen.created += 1;
      seen.alive.add(url);
      return url;
    };
    URL.revokeObjectURL = (url) => {
      seen.alive.delete(url);
      revokeObjectURL(url);
    };
    return seen;
  });
  return async () => {
    async function aliveLater() {
      await page.clock.fastForward('11:00');
      return urls.evaluate(({ alive }) => [...alive]);
    }
    await expect.poll(aliveLater).toEqual([]);
    return urls.evaluate(({ created }) => created);
  };
}
