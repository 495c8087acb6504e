/** What the server keeps about a space, beside the chat that carries its log and its members. */

import type { Module } from './modules/types';
import type { LedgerWebhook } from './webhooks/types';

export type SpaceType = 'notes' | 'ledger' | 'draw' | 'form';
export type GivenRole = 'admin' | 'editor' | 'viewer';
export type LinkRole = 'editor' | 'viewer';

/** A role or an exclusion set for one person. It overrides the role from a linked group. */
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
  /** Members of linked groups who are left out because the space is full. */
  noRoom: number;
  /** By form id. */
  publicForms: Map<string, PublicForm>;
  modules: Map<string, Module>;
  ledgerWebhook?: LedgerWebhook;
}
