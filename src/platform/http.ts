/**
 * HTTP on the phone: Expo's streaming client, adjusted to behave like a browser's `fetch`, and the
 * native file upload.
 */
import { fetch as expoFetch } from 'expo/fetch';
import { File, UploadType } from 'expo-file-system';
import type { Fetch, Uploader } from './http.types';
import { wholeBody } from './wholeBody';

function headersOf(init?: RequestInit): Headers {
  const headers = new Headers(init?.headers);
  // The client ignores the `cache` option, and would store every response on disk unencrypted.
  headers.set('Cache-Control', 'no-store');
  // A range of a compressed body can't be decompressed.
  if (headers.has('Range')) headers.set('Accept-Encoding', 'identity');
  return headers;
}

const fetch: Fetch = async (input, init) => {
  try {
    const options = { ...init, headers: headersOf(init) } as Parameters<typeof expoFetch>[1];
    const answer = (await expoFetch(input, options)) as unknown as Response;
    return Object.assign(answer, { arrayBuffer: async () => (await wholeBody(answer)).buffer });
  } catch (error) {
    // The client wraps the reason; callers compare it with their own.
    throw init?.signal?.aborted ? init.signal.reason : error;
  }
};

const isDeviceFile = (address: string) => /^(file|content):\/\//.test(address);

const upload: Uploader = async (url, fileUri, headers, { signal, onProgress }) => {
  if (!isDeviceFile(fileUri)) return null;
  const answer = await new File(fileUri).upload(url, {
    httpMethod: 'POST',
    uploadType: UploadType.BINARY_CONTENT,
    headers,
    signal,
    onProgress: ({ bytesSent, totalBytes }) => onProgress?.(bytesSent, totalBytes),
  });
  const lowered = Object.entries(answer.headers).map(([name, value]) => [
    name.toLowerCase(),
    value,
  ]);
  return { status: answer.status, body: answer.body, headers: Object.fromEntries(lowered) };
};

export const http: { fetch: Fetch; upload: Uploader | null } = { fetch, upload };
