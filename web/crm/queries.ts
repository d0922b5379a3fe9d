/** What pages ask the server about the CRM. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { CrmClient, CrmOutboxEmail, CrmShare, CustomerSummary } from '#shared/records/crm.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { TicketClientChange } from '#shared/rules/tickets.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString, readList } from '#web/foundation/api.ts';

export const redeemShare = (token: string) =>
  apiRequest<CrmShare>('POST', '/crm/shares/redeem', { token }, { patience: LONG_PATIENCE_MS });

/** Each search is asked once, until somebody leaves it for a while. */
export const useCrmClients = (search: string) =>
  useQuery({
    queryKey: ['varno', 'crm-search', search],
    meta: { staleOn: {} },
    // An empty search never gets here, because the query is then disabled. Each other text has its
    // own key, so going back to an earlier search is answered from the cache while that entry is
    // kept.
    queryFn: () => readList<CrmClient>(`/crm/clients${queryString({ q: search })}`),
    enabled: search !== '',
    staleTime: Infinity,
    retry: false,
  });

/**
 * One minute serves both as the time an answer counts as fresh and as the pause between tries
 * while the CRM is unreachable.
 */
const FRESH_MS = 60_000;

export const customerQuery = (ticketId: string, clientId: string | null) =>
  queryOptions({
    queryKey: ['varno', 'customer', ticketId, clientId],
    meta: { staleOn: {} },
    // The address names only the ticket. The client's id is in the key so that a ticket given to
    // another client does not show the answer for the former one.
    queryFn: () => apiRequest<CustomerSummary>('GET', `/tickets/${ticketId}/customer`),
    staleTime: FRESH_MS,
    // The CRM may answer again by then.
    refetchInterval: ({ state }) => state.data?.crm === 'unreachable' && FRESH_MS,
  });

/**
 * Nothing in the cache is touched here. Once the caller's ticket carries another client id,
 * customerQuery gets a new key and asks anew.
 */
export const changeClient = (ticketId: string, change: TicketClientChange) =>
  apiRequest<Ticket>('PUT', `/tickets/${ticketId}/client`, change);

export const fileInCrm = (fileId: string, filing: { clientId: string; clientKey: string }) =>
  apiRequest<FileInfo>('POST', `/files/${fileId}/crm`, filing, { patience: LONG_PATIENCE_MS });

/** An e-mail that the CRM has made ready. */
export const openOutboxEmail = (emailId: string) =>
  apiRequest<CrmOutboxEmail>('POST', `/crm/outbox/${emailId}/open`, undefined, {
    patience: LONG_PATIENCE_MS,
  });
