/** Lists the values of a sample payload with their JSON Pointers, for the owner to choose from. */
import { isRecord, parseJson } from '#/base/json';
import { isLongerThan } from '#/spaces/core/values/texts';

export const MAX_SAMPLE_LENGTH = 8192;
export const MAX_PATH_LENGTH = 256;
const MAX_DEPTH = 12;
const MAX_PATHS = 256;

export interface WebhookPayloadPath {
  path: string;
  /** The last member name, unescaped, or the array index. */
  key: string;
  kind: 'string' | 'number' | 'boolean';
}

const parseSample = (sample: string) =>
  sample.length > MAX_SAMPLE_LENGTH ? undefined : parseJson(sample);

/** Undefined when the sample is too long or not a JSON object. */
export function webhookPayloadPaths(sample: string): WebhookPayloadPath[] | undefined {
  const root = parseSample(sample);
  if (!isRecord(root)) return undefined;
  const leaves: WebhookPayloadPath[] = [];

  function visit(parent: object, parentPath: string, depth: number) {
    for (const [key, value] of Object.entries(parent)) {
      if (leaves.length === MAX_PATHS) return;
      const path = `${parentPath}/${key.replaceAll('~', '~0').replaceAll('/', '~1')}`;
      if (value === null || key.includes('\0') || isLongerThan(path, MAX_PATH_LENGTH)) continue;
      const kind = typeof value;
      if (kind === 'string' || kind === 'number' || kind === 'boolean') {
        leaves.push({ path, key, kind });
      } else if (depth < MAX_DEPTH) {
        visit(value, path, depth + 1);
      }
    }
  }

  visit(root, '', 1);
  return leaves;
}
