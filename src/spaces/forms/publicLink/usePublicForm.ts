/**
 * A form's public link and its answers. The server keeps both and announces no answer, so the link's
 * record, which counts them, is read again and again while the form is on screen.
 */
import { useEffect } from 'react';
import type { ChatId } from '#/base/ids';
import { isSame } from '#/base/sameRecord';
import { useIsForeground } from '#/chat/useIsForeground';
import { t } from '#/i18n/t';
import { chatApi } from '#/net/clients';
import type { PublicForm, PublicFormResponse } from '#/net/records';
import { createSyncLoop } from '#/net/stream/syncLoop';
import type { Form } from '#/spaces/core/types';
import { formContent } from '#/spaces/forms/formContent';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';

const POLL_MS = 30_000;

export interface LoadedLink {
  /** Undefined when the form has no link. */
  link?: PublicForm;
  responses: PublicFormResponse[];
}

export interface PublicFormState {
  /** Undefined until the first load succeeds. */
  loaded?: LoadedLink;
  /** The last load failed. */
  failed: boolean;
  /** Of the three changes below, which run one at a time and resolve to whether they succeeded. */
  busy: boolean;
  error?: string;
  reload(): Promise<void>;
  /** Like `reload`, but gives what it read, and rejects when that fails. */
  readAgain(): Promise<LoadedLink>;
  publish(): Promise<boolean>;
  setClosed(closed: boolean): Promise<boolean>;
  revoke(): Promise<boolean>;
}

const findLink = async (spaceId: ChatId, formId: string) =>
  (await chatApi.publicForms(spaceId)).find((link) => link.formId === formId);

async function withResponses(link: PublicForm | undefined): Promise<LoadedLink> {
  const responses = link?.responses ? await chatApi.publicFormResponses(link.token) : [];
  // Anyone can post to the link, also without any answers.
  return { link, responses: responses.map((one) => ({ ...one, answers: one.answers ?? {} })) };
}

/** Only the form's maker and the space's owner may manage the link; for others nothing loads. */
export function usePublicForm(spaceId: ChatId, form: Form, mayManage: boolean): PublicFormState {
  const read = async () => withResponses(await findLink(spaceId, form.id));
  const {
    value: loaded,
    failed,
    reload,
    set,
    refreshQuietly,
  } = useLoad(mayManage ? read : undefined, [spaceId, form.id]);
  const isPolling = useIsForeground() && mayManage;
  useEffect(() => {
    if (!isPolling) return;
    const readNewer = async (known?: LoadedLink) => {
      const link = await findLink(spaceId, form.id);
      return known && isSame(link, known.link) ? known : withResponses(link);
    };
    const loop = createSyncLoop(() => refreshQuietly(readNewer).then(() => POLL_MS), POLL_MS);
    loop.arm(0);
    return loop.stop;
  }, [isPolling, refreshQuietly, spaceId, form.id]);
  const { run, busy, error } = useAction();
  const change = (task: () => Promise<void>) =>
    run(task, { errorText: () => t('mob.form.public.failed') });
  return {
    loaded,
    failed,
    busy,
    error,
    reload,
    async readAgain() {
      const fresh = await read();
      set(fresh);
      return fresh;
    },
    publish: () =>
      change(async () => {
        // Publishing again gives the existing link, which may have answers already.
        set(await withResponses(await chatApi.publishForm(spaceId, form.id, formContent(form))));
      }),
    setClosed: (closed) =>
      change(async () => {
        if (loaded?.link)
          await chatApi.setPublicFormClosed(loaded.link.token, closed).finally(reload);
      }),
    revoke: () =>
      change(async () => {
        // Looked up again: another device, or a request whose answer was lost, may have changed it.
        const link = await findLink(spaceId, form.id);
        if (link) await chatApi.revokePublicForm(link.token);
        set({ responses: [] });
      }),
  };
}
