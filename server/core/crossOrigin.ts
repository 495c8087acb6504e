/** The CORS headers that let a page of another origin call this server. */
const exposed = 'Date, ETag, Retry-After, Content-Range, X-Quelmor-Maintenance';

export function allowOtherOrigins(headers: Headers): void {
  headers.set('Access-Control-Allow-Origin', '*');
  headers.set('Access-Control-Expose-Headers', exposed);
}

export function answerPreflight(): Response {
  const headers = new Headers({
    'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
    'Access-Control-Allow-Headers': 'Authorization, Content-Type, X-Device, If-None-Match, Range',
    'Access-Control-Max-Age': '600',
  });
  allowOtherOrigins(headers);
  return new Response(null, { status: 204, headers });
}
