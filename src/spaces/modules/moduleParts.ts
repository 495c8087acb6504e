/** Reads the parts of a module that a server may leave out or send as null. */
import type { ModuleEntry, ModuleField, SpaceModule } from '#/net/types';

/** One list for everything that is missing, so that memoized results stay valid. */
export const NONE: readonly never[] = [];

export const fieldsOf = (module: SpaceModule): readonly ModuleField[] => module.fields ?? NONE;

/** Newest first. */
export const entriesOf = (module: SpaceModule): readonly ModuleEntry[] => module.entries ?? NONE;

/** Entries can be submitted and decided. */
export const isLive = ({ available, state }: SpaceModule) => available && state === 'active';

export const isAttached = ({ available, state }: SpaceModule) => available && state !== 'detached';
