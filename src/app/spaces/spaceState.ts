/** What the spaces of one account share. */
import { accountState } from '#/app/account/useAccount';
import { createOutbox, SPACE_OUTBOX } from '#/engine/sending/outbox';
import type { SpaceRosterCache } from '#/spaces/shell/types';

export const spaceOutbox = accountState(({ local }) => local && createOutbox(local, SPACE_OUTBOX));

export const spaceRosters = accountState((): SpaceRosterCache => new Map());
