/**
 * Holds the English texts about forwarding, with their literal types kept.
 */
export const enWebMisc = {
  'web.misc.forwardTextOnly': 'Only text messages can be forwarded to this conversation',
  'web.misc.forwardedTo': 'Forwarded to {name}',
} as const;
