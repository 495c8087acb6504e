/** Turns a text into the vector path of its QR code. */
import { encode } from 'uqr';

export interface QrDrawing {
  /** Modules on each side, including the quiet zone. */
  size: number;
  path: string;
}

/** One rectangle for each horizontal run of dark modules keeps the path short. */
export function qrPath(text: string, quiet = 4): QrDrawing {
  const rows = encode(text, { border: 0, ecc: 'M' }).data;
  let path = '';
  rows.forEach((row, y) => {
    for (let x = row.indexOf(true); x >= 0; ) {
      const light = row.indexOf(false, x);
      const end = light < 0 ? row.length : light;
      path += `M${x + quiet} ${y + quiet}h${end - x}v1h-${end - x}z`;
      x = row.indexOf(true, end);
    }
  });
  return { size: rows.length + 2 * quiet, path };
}
