/** What the server keeps about a module of a space. */

import type { Body } from '../../core/input';
import type { Webhook } from '../webhooks/types';

export type ModuleKind = 'form' | 'approval' | 'business_report';
export type Grant = 'viewer' | 'submitter' | 'reviewer';

export interface Field {
  id: string;
  label: string;
  kind: 'text' | 'number' | 'date' | 'choice';
  required: boolean;
  options?: string[];
}

export type Answers = Record<string, string>;
export type Content = { answers: Answers } | { body: string };

export interface Entry {
  id: string;
  authorId: string;
  createdAt: string;
  status: 'submitted' | 'pending' | 'approved' | 'rejected';
  content: Content;
}

/** JSON Pointers into a sender's own payload. */
export interface Mapping {
  eventId: string;
  fields: Record<string, string>;
}

export interface Report {
  outletId?: string;
  keyHash?: string;
  syncedAt?: number;
  /** By shift id, oldest first. */
  shifts: Map<string, Body>;
}

export interface Module {
  id: string;
  kind: ModuleKind;
  title: string;
  prompt: string;
  state: 'active' | 'paused' | 'detached';
  installKey?: string;
  catalogId?: string;
  fields: Field[];
  /** By id, oldest first. */
  entries: Map<string, Entry>;
  grants: Map<string, Grant>;
  groupView?: { groupId: string; shortcutVisible: boolean };
  layout?: Body;
  webhook: Webhook;
  mapping?: Mapping;
  report?: Report;
}
