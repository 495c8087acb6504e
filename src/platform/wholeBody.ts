/**
 * Reads a whole body, and calls `onData` whenever a part has arrived. It uses the stream, because the
 * phone's client returns a truncated body without an error in all other ways.
 */
export async function wholeBody(
  { body, headers }: Response,
  onData?: () => void,
): Promise<Uint8Array<ArrayBuffer>> {
  // In the browser it is the length of the compressed body, which for a small one is the longer one.
  const isCompressed = headers.has('Content-Encoding');
  const expected = isCompressed ? 0 : Number(headers.get('Content-Length'));
  // Usually the right size, so that a large file is in memory only once.
  let whole = new Uint8Array(expected);
  let length = 0;
  for (const reader = body?.getReader(); reader; ) {
    const { done, value } = await reader.read();
    if (done) break;
    onData?.();
    if (length + value.length > whole.length) {
      const larger = new Uint8Array(2 * (length + value.length));
      larger.set(whole);
      whole = larger;
    }
    whole.set(value, length);
    length += value.length;
  }
  // The stream reports no error if the connection broke before the first read. A body may be longer
  // than expected, because a browser hides from other origins that it was compressed.
  if (length < expected) throw new TypeError('the answer broke off');
  return length === whole.length ? whole : whole.slice(0, length);
}
