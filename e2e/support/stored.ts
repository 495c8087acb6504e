/** The app shows a choice at once and stores it afterwards. A reload in between would lose it. */
import { expect, type Page } from '@playwright/test';

/** The names of the page's secrets, which include most preferences, and the paths of its files. */
const storedNames = (page: Page) =>
  page.evaluate(async () => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const database = await answer(indexedDB.open('quelmor'));
    const names = ['secrets', 'fileIndex'].map((store) =>
      answer(database.transaction(store).objectStore(store).getAllKeys()),
    );
    database.close();
    return (await Promise.all(names)).flat();
  });

/** Waits until a secret or a file whose name contains `name` has been written for the first time. */
export const untilStored = (page: Page, name: string) =>
  expect.poll(() => storedNames(page)).toContainEqual(expect.stringContaining(name));
