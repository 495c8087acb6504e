/** The body of a draw space: the list of draws, the form for a new one, or one open draw. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { drawStatus, listDraws, namesOf } from '#/spaces/core/draws/drawQueries';
import { createDraw } from '#/spaces/core/ops/builders';
import { ItemList } from '#/spaces/kit/ItemList';
import { ShareSnapshotSheet } from '#/spaces/kit/ShareSnapshotSheet';
import { SpaceLoading } from '#/spaces/kit/SpaceLoading';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { useItemBody } from '#/spaces/kit/useItemBody';
import { DrawDetail } from './detail/DrawDetail';
import { NewDraw } from './NewDraw';

/**
 * Chooses one of four screens in a fixed order: loading, an open draw, the form, the list. An open
 * draw wins over the form.
 */
export function DrawSpace({ chat, meId, space }: SpaceBodyProps<'draw'>) {
  const { state, confirmed, canWrite } = space;
  const t = useT();
  // Without a host there is nobody to look up, so every member is shown under the same general
  // word.
  const nameOf = useSpaceHost()?.nameOf ?? (() => t('mob.space.someone'));
  const { openId, isCreating, error, send, ...body } = useItemBody(space, 'mob.draw.failed');
  // Undefined means that the sheet is closed. An empty text would still open it, which is why the
  // test below compares with undefined.
  const [shareText, setShareText] = useState<string>();
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (!space.ready) return <SpaceLoading space={space} />;

  // The id may name a draw that is no longer in the state, for example after its deletion. Then
  // this is undefined and the form or the list is shown instead.
  const draw = openId && state.draws.get(openId);
  // The key gives each draw its own component state, so names typed for one can't turn up in
  // another.
  if (draw) {
    return (
      <>
        <DrawDetail
          key={draw.id}
          chatId={chat.id}
          {...{ draw, state, confirmed, meId, canWrite, nameOf, send, error }}
          onBack={body.showList}
          onShare={setShareText}
        />
        {shareText !== undefined && (
          <ShareSnapshotSheet text={shareText} onClose={() => setShareText(undefined)} />
        )}
      </>
    );
  }
  if (isCreating) {
    return (
      <NewDraw
        error={error}
        onCancel={body.showList}
        onCreate={(title, winners) => body.create(() => createDraw({ title, winners }))}
      />
    );
  }
  // The status takes the confirmed state into account, while the names are counted in `state`.
  return (
    <ItemList
      space={space}
      items={listDraws(state)}
      describe={(one) => [
        t(`mob.draw.status.${drawStatus(one, confirmed)}`),
        t('mob.draw.names', { n: namesOf(state, one.id).length }),
        t('mob.draw.winnersCount', { n: one.winners }),
      ]}
      icon="gift"
      texts={{
        empty: t('mob.draw.empty'),
        emptyHint: t('mob.draw.emptyHelp'),
        note: t('mob.draw.honest'),
        create: t('mob.draw.new'),
      }}
      error={error}
      onOpen={body.open}
      onNew={body.startCreating}
    />
  );
}
