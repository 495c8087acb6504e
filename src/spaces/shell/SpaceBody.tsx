/** The body of each type of space. Its code loads when a space of that type is first opened. */
import { type ComponentType, memo } from 'react';
import type { SpaceType } from '#/model/records';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import { lazyScreen } from '#/ui/frame/lazyScreen';

const BODIES: { [T in SpaceType]: ComponentType<SpaceBodyProps<T>> } = {
  notes: lazyScreen(async () => (await import('#/spaces/notes/NotesSpace')).NotesSpace),
  ledger: lazyScreen(async () => (await import('#/spaces/ledger/LedgerSpace')).LedgerSpace),
  draw: lazyScreen(async () => (await import('#/spaces/draws/DrawSpace')).DrawSpace),
  form: lazyScreen(async () => (await import('#/spaces/forms/FormSpace')).FormSpace),
};

interface TodaysBodyProps extends SpaceBodyProps {
  /** Bodies ask the clock themselves. A new day renders them again. */
  today: string;
}

/**
 * Renders only when something in the space has changed. A type that this version doesn't know gets
 * no body, only the header and its menu.
 */
export const SpaceBody = memo(function SpaceBody({ today, ...props }: TodaysBodyProps) {
  const { type } = props.space;
  if (!Object.hasOwn(BODIES, type)) return null;
  const Body = BODIES[type] as ComponentType<SpaceBodyProps>;
  return <Body {...props} />;
});
