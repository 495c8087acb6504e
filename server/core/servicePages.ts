/** Routes that need no sign-in: the health check, what this server offers, and the static pages. */
import { refuse } from './refusal';
import { openRoute } from './routes';

/**
 * Keyed by the address without `.html`. The plain name is the Indonesian page and `-en` the
 * English one, so a new page needs both entries.
 */
const pages: Record<string, string> = {
  terms: 'Ketentuan layanan',
  'terms-en': 'Terms of service',
  privacy: 'Kebijakan privasi',
  'privacy-en': 'Privacy policy',
  licenses: 'Lisensi',
  'licenses-en': 'Licences',
  help: 'Bantuan',
  'help-en': 'Help',
};

/**
 * Puts both strings into the HTML unchanged, so pass fixed text that is already valid HTML, never
 * parts of a request.
 */
function page(title: string, text: string): Response {
  const html = `<!doctype html><meta charset="utf-8"><title>${title}</title><h1>${title}</h1><p>${text}</p>`;
  return new Response(html, { headers: { 'Content-Type': 'text/html; charset=utf-8' } });
}

const localNote = 'This is the local development server. The service itself has the full text.';

export const serviceRoutes = [
  openRoute('GET /healthz', () => ({ status: 'ok', version: 'local', checks: { database: 'ok' } })),
  openRoute('GET /v1/mobile/features', () => ({ serverPicker: true })),
  openRoute('GET /v1/push/config', () => refuse('not_found', { message: 'no push here' })),
  openRoute('GET /legal/:page', ({ ids }) => {
    // Removes one trailing `.html`, so `/legal/terms` and `/legal/terms.html` give the same page.
    const title = pages[(ids.page ?? '').replace(/\.html$/, '')];
    return title ? page(title, localNote) : refuse('not_found');
  }),
  openRoute('GET /changelog.html', () => page('Changelog', localNote)),
];
