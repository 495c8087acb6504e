export const enWebMisc: Record<string, string> = {
  'web.misc.forwardTextOnly': 'Only text messages can be forwarded to this conversation',
  'web.misc.forwardedTo': 'Forwarded to {name}',
};
