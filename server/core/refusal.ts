/**
 * Error responses in the service's format: a status, a code and a message. Any other thrown error
 * is a bug in the server.
 */
const statusByCode: Record<string, number> = {
  invalid_request: 400,
  invalid_op: 400,
  invalid_code: 400,
  invalid_email: 400,
  invalid_phone: 400,
  invalid_username: 400,
  invalid_password: 400,
  unauthorized: 401,
  forbidden: 403,
  reauth_required: 403,
  blocked: 403,
  group_frozen: 403,
  account_disabled: 403,
  registration_closed: 403,
  wrong_password: 403,
  two_step_locked: 403,
  ticket_expired: 403,
  channel_not_allowed: 403,
  not_found: 404,
  invite_invalid: 404,
  quota_exceeded: 413,
  too_large: 413,
  message_too_large: 413,
  invalid_image: 415,
  rate_limited: 429,
  callee_rate_limited: 429,
  maintenance: 503,
  livekit_not_configured: 503,
  auth_not_configured: 503,
  channel_unavailable: 503,
  otp_unavailable: 503,
  otp_busy: 503,
};

/**
 * What a caller may set besides the code. Everything is optional, since `Refusal` derives the rest
 * from the code.
 */
export interface RefusalDetails {
  status?: number;
  message?: string;
  retryAfter?: number;
  /** Extra top-level fields next to `error`. */
  beside?: Record<string, unknown>;
}

export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  readonly details: RefusalDetails;

  constructor(code: string, details: RefusalDetails = {}) {
    // Without a message, the code itself is made readable: `not_found` becomes "not found".
    super(details.message ?? code.replaceAll('_', ' '));
    this.code = code;
    // An explicit status wins over the table, and a code missing from the table gets 409. So
    // `history_limit` alone gives 409, but 413 when the caller passes that status.
    this.status = details.status ?? statusByCode[code] ?? 409;
    this.details = details;
  }

  toResponse(): Response {
    const headers = new Headers();
    // Compared with undefined rather than tested for truth, so a wait of 0 seconds still sends the
    // header.
    if (this.details.retryAfter !== undefined) {
      headers.set('Retry-After', String(this.details.retryAfter));
    }
    const error = { code: this.code, message: this.message };
    return Response.json({ error, ...this.details.beside }, { status: this.status, headers });
  }
}

/**
 * The return type `never` lets callers write `value ?? refuse(...)` and have the compiler treat
 * the value as present afterwards.
 */
export function refuse(code: string, details?: RefusalDetails): never {
  throw new Refusal(code, details);
}
