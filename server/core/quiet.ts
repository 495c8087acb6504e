/**
 * What the app asks early on about features that have no work here yet: the smallest answers
 * that say "there is nothing".
 */
import { refuse } from './refusal';
import { route } from './routes';

export const quietRoutes = [
  route('GET /v1/push/config', () => refuse('not_found', { message: 'no push here' })),
  route('GET /v1/history-transfers', () => ({ transfers: [] })),
  route('GET /v1/history-shares', () => ({ shares: [] })),
  route('GET /v1/conversations/:chat/dashboards', () => ({ dashboards: [] })),
];
