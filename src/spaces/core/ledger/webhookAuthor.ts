/** The author that the server names on the transactions that a cash book's webhook creates. */
export const ledgerWebhookAuthor = 'ledger-webhook';
