/** What the server keeps about a space, beside the chat that carries its log and its members. */

import type { Module } from './modules/types';
import type { LedgerWebhook } from './webhooks/types';

export type SpaceType = 'notes' | 'ledger' | 'draw' | 'form';
export type GivenRole = 'admin' | 'editor' | 'viewer';
export type LinkRole = 'editor' | 'viewer';

/** A decision about one person, which counts before what a linked group gives them. */
export type PersonalSetting =
  { source: 'direct' | 'override'; role: GivenRole } | { source: 'excluded'; role?: undefined };

/** The public link of a form, with a copy of its questions and the answers given through it. */
export interface PublicForm {
  formId: string;
  token: string;
  makerId: string;
  closed: boolean;
  content: { title: string; description?: string; fields: Record<string, unknown>[] };
  responses: { id: string; createdAt: string; answers: Record<string, unknown> }[];
}

/** The chat's members are worked out from this by `updateRoster`. */
export interface Space {
  type: SpaceType;
  ownerId: string;
  personal: Map<string, PersonalSetting>;
  /** The role of each linked group's plain members, by group id. */
  links: Map<string, LinkRole>;
  /** People of linked groups for whom there is no place. */
  noRoom: number;
  /** By form id. */
  publicForms: Map<string, PublicForm>;
  modules: Map<string, Module>;
  ledgerWebhook?: LedgerWebhook;
}
