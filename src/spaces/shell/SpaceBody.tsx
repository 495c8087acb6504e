/** The body of each type of space. Its code loads when a space of that type is first opened. */
import type { ComponentType } from 'react';
import type { SpaceType } from '#/model/records';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { lazyScreen } from '#/ui/frame/lazyScreen';

const BODIES: { [T in SpaceType]: ComponentType<SpaceBodyProps<T>> } = {
  notes: lazyScreen(async () => (await import('#/spaces/notes/NotesSpace')).NotesSpace),
  ledger: lazyScreen(async () => (await import('#/spaces/ledger/LedgerSpace')).LedgerSpace),
  draw: lazyScreen(async () => (await import('#/spaces/draws/DrawSpace')).DrawSpace),
  form: lazyScreen(async () => (await import('#/spaces/forms/FormSpace')).FormSpace),
};

/** A type that this version doesn't know gets no body, only the header and its menu. */
export function SpaceBody(props: SpaceBodyProps) {
  const { type } = props.space;
  if (!Object.hasOwn(BODIES, type)) return null;
  const Body = BODIES[type] as ComponentType<SpaceBodyProps>;
  return <Body {...props} />;
}
