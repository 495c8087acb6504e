/** HTTP on the phone: Expo's client, whose bodies stream, and the system's own upload of a file. */
import { fetch as expoFetch } from 'expo/fetch';
import { File, UploadType } from 'expo-file-system';
import type { Fetch, Uploader } from './http.types';

const fetch: Fetch = async (input, init) => {
  try {
    const answer = await expoFetch(input, init as Parameters<typeof expoFetch>[1]);
    return answer as unknown as Response;
  } catch (error) {
    // The client wraps the reason; callers compare it with their own.
    throw init?.signal?.aborted ? init.signal.reason : error;
  }
};

const upload: Uploader = async (url, fileUri, headers, { signal, onProgress }) => {
  if (!fileUri.startsWith('file://')) return null;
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
