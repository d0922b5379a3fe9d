/** What the screens of the mailboxes ask of the server. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { MailboxDiscovery, MailProviders } from '#shared/records/mailboxes.ts';
import type { DevEmail, MailboxAccessChange, MailboxChanges, NewMailbox } from '#shared/rules/mailboxes.ts';
import type { ConsentProvider, MailboxAccess } from '#shared/vocabulary/mailboxes.ts';
import { apiRequest, LONG_PATIENCE_MS } from '#web/foundation/api.ts';

/**
 * Defined once outside the hook, so all who use it share one cache entry under the same key.
 */
const providersQuery = queryOptions({
  queryKey: ['varno', 'mail-providers'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<MailProviders>('GET', '/mail-connect/providers'),
});
export const useMailProviders = () => useQuery(providersQuery);

/** Whether this is a server to try things out on, which keeps e-mails instead of sending them. */
export function useIsDevelopment(): boolean {
  // False is also the answer while loading and after a failure, so the page behaves as on a normal
  // server until the opposite is known. There is no second try.
  const { data = false } = useQuery({
    queryKey: ['varno', 'health'],
    meta: { staleOn: {} },
    // Uses `fetch` directly, which does not reject on an error status. What counts is the body:
    // one that is not JSON makes the query fail, and one without `emailDelivery` gives false.
    queryFn: async () => {
      const health = (await (await fetch('/api/health')).json()) as { emailDelivery?: string };
      return health.emailDelivery === 'development-outbox';
    },
    retry: false,
  });
  return data;
}

/** Mail servers are slow, and both are asked. */
const WHILE_SIGNING_IN = { patience: LONG_PATIENCE_MS };

/**
 * A POST although it just looks something up: the address travels in the body and stays out of the
 * URL.
 */
export const discoverMailbox = (address: string) =>
  apiRequest<MailboxDiscovery>('POST', '/mailboxes/discover', { address }, WHILE_SIGNING_IN);

export const addMailbox = (mailbox: Partial<NewMailbox>) =>
  apiRequest<{ id: string; status: string }>('POST', '/mailboxes', mailbox, WHILE_SIGNING_IN);

/**
 * Gets the long patience as well, even for a small change; `saveAccess` and `removeMailbox` go
 * without it.
 */
export const changeMailbox = (id: string, change: Partial<MailboxChanges>) =>
  apiRequest('PATCH', `/mailboxes/${id}`, change, WHILE_SIGNING_IN);

export const removeMailbox = (id: string) => apiRequest('DELETE', `/mailboxes/${id}`);

/**
 * The `undefined` fills the place of the body, as the options come fourth; without it they would
 * be sent as the body.
 */
export const checkMailbox = (id: string) =>
  apiRequest<{ newTickets: number }>('POST', `/mailboxes/${id}/check`, undefined, WHILE_SIGNING_IN);

export const saveAccess = (id: string, access: MailboxAccessChange) =>
  apiRequest('PUT', `/mailboxes/${id}/access`, access);

/** Without `access`, people get what was asked for. */
export const approveMailbox = (id: string, access: Partial<MailboxAccessChange> = {}) =>
  apiRequest('POST', `/mailboxes/${id}/approve`, access);

export const declineMailbox = (id: string, reason: string) =>
  apiRequest('POST', `/mailboxes/${id}/decline`, { reason });

/**
 * Either an existing mailbox by its id, or the access and the people for a new one. The union
 * makes the caller choose, so a new connection can't be started without saying who gets in.
 */
export type ConnectStart = { provider: ConsentProvider } & (
  | { mailboxId: string }
  | { access: MailboxAccess; membershipIds: string[] }
);

/**
 * The answer is a URL, so the connection is not made yet when this resolves. The outcome comes
 * back later in the query string of the mailboxes page.
 */
export const startConnect = (start: ConnectStart & { client?: 'desktop' }) =>
  apiRequest<{ url: string }>('POST', '/mail-connect/start', start);

export const sendPretendEmail = (id: string, email: DevEmail) =>
  apiRequest('POST', `/mailboxes/${id}/dev-email`, email);
