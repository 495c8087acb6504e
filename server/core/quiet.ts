/**
 * Responses for features that the app asks about at start but this server doesn't implement.
 */
import { refuse } from './refusal';
import { route } from './routes';

export const quietRoutes = [
  route('GET /v1/push/config', () => refuse('not_found', { message: 'no push here' })),
];
