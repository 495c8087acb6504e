/** The body of a form space: the list of forms, the builder for a new one, or one open form. */
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { formStatus, listForms, responsesOf } from '#/spaces/core/forms/formQueries';
import { createForm } from '#/spaces/core/ops/builders';
import { ItemList } from '#/spaces/kit/ItemList';
import { SpaceLoading } from '#/spaces/kit/SpaceLoading';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { useItemBody } from '#/spaces/kit/useItemBody';
import { NewForm } from './builder/NewForm';
import { FormDetail } from './FormDetail';
import { formContent } from './formContent';

/**
 * Picks one screen in a fixed order: an open form comes before the builder, and the builder before
 * the list. `useItemBody` supplies the open id, the creating flag, the error and the actions that
 * move between the screens.
 */
export function FormSpace({ chat, meId, space }: SpaceBodyProps<'form'>) {
  const { state, canWrite } = space;
  const t = useT();
  const host = useSpaceHost();
  const { openId, isCreating, error, send, ...body } = useItemBody(space, 'mob.form.failed');
  // Must stay below the hooks above, because React needs the same hooks to run in every render,
  // whether the space is ready or not.
  if (!space.ready) return <SpaceLoading space={space} />;

  // Falls back to a general word when there is no host or the host has no name for the member.
  const nameOf = (userId: UserId) =>
    userId === meId ? t('mob.form.you') : (host?.nameOf(userId) ?? t('mob.space.someone'));
  // An id whose form isn't in the state gives undefined, so the code falls through to the builder
  // or the list instead of opening an empty page.
  const form = openId && state.forms.get(openId);
  if (form) {
    // The key binds the page to one form: opening another one mounts it afresh, with its editing
    // and dirty flags back at false. `isConfirmed` is looked up in the confirmed forms, while the
    // form itself comes from the current state.
    return (
      <FormDetail
        key={form.id}
        chatId={chat.id}
        isConfirmed={space.confirmed.forms.has(form.id)}
        isOwner={chat.role === 'owner'}
        {...{ form, state, meId, canWrite, nameOf, send, error }}
        onBack={body.showList}
      />
    );
  }
  // The builder hands over its content, which `formContent` converts before `createForm` builds
  // the operation. That happens inside the callback given to `body.create`, not during rendering.
  if (isCreating) {
    return (
      <NewForm
        error={error}
        onCancel={body.showList}
        onCreate={(content) => body.create(() => createForm(formContent(content)))}
      />
    );
  }
  // The status and the counts are worked out from the current state on each render, so a row
  // follows new responses without any stored total.
  return (
    <ItemList
      space={space}
      items={listForms(state)}
      describe={(one) => [
        t(`mob.form.status.${formStatus(one)}`),
        t('mob.form.questionsCount', { n: one.fields.length }),
        t('mob.form.responsesCount', { n: responsesOf(state, one.id).length }),
      ]}
      icon="clipboard"
      texts={{
        empty: t('mob.form.empty'),
        emptyHint: t('mob.form.emptyHelp'),
        note: t('mob.form.honest'),
        create: t('mob.form.new'),
      }}
      error={error}
      onOpen={body.open}
      onNew={body.startCreating}
    />
  );
}
