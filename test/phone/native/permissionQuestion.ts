/** The system's question for a permission. */
import { expoPermission, type Host } from '../harness/standIn';
import { otherApp } from './otherApp';

type Status = Parameters<typeof expoPermission>[0];

export const permissionQuestion = <Answer>(host: Host, answer: Answer): Promise<Answer> =>
  otherApp(host, () => answer);

/** The request function of an Expo module. The system asks the first time only. */
export function expoRequest(host: Host, status: () => Status) {
  let isAsked = false;
  return async () => {
    if (isAsked) return expoPermission(status());
    isAsked = true;
    return permissionQuestion(host, expoPermission(status()));
  };
}
