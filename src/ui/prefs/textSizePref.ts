/** How large the texts of messages are drawn. */
import { textSizeId, textSizePx } from '#/model/chats/chatLooks';
import { createPreference, readStored, writeStored } from './preference';

export type TextSizeId = ReturnType<typeof textSizeId>;

const NAME = 'qm-text-size';
const preference = createPreference<TextSizeId>('normal');

export async function initTextSizePref(): Promise<void> {
  preference.set(textSizeId(await readStored(NAME)));
}

export function setTextSizePref(id: TextSizeId): void {
  preference.set(id);
  writeStored(NAME, id);
}

export const useTextSizePref = preference.use;

/** The size itself, in pixels. */
export const useTextSizePx = (): number => textSizePx(useTextSizePref());
