/**
 * The lock around the stored rows of one conversation. Whoever reads rows, decides and writes
 * them back does so in here, in every part of the app. Work must not wait for its own key.
 */
import { createKeyedSerial } from '#/base/serial';

export const withRows = createKeyedSerial();
