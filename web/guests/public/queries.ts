/** Guests of the organization and those who are invited. For people who manage it. */
import { queryOptions } from '@tanstack/react-query';
import type { Guests, SentInvitation } from '#shared/records/guests.ts';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { byName } from '#web/foundation/name-order.ts';

export const guestsQuery = queryOptions({
  queryKey: ['varno', 'guests'],
  meta: { staleOn: { people: true, conversation: true } },
  // Only the guests are sorted by name; the invitations keep the order in which the response lists
  // them.
  queryFn: async () => {
    const { guests, invitations } = await apiRequest<Guests>('GET', '/guests');
    return { guests: byName(guests), invitations };
  },
});

type NewInvitation = { email: string; channelIds: readonly string[]; history: MemberHistory };

/**
 * The three calls below only send their request and leave the cached guest list as it is.
 */
export const inviteGuest = (invitation: NewInvitation) =>
  apiRequest<SentInvitation>('POST', '/guests/invitations', invitation);

export const resendInvitation = (id: string) =>
  apiRequest<SentInvitation>('POST', `/guests/invitations/${id}/resend`);

/**
 * Cancelling goes through the organization's path, unlike sending and resending, and its response
 * is given no type here.
 */
export const cancelInvitation = (id: string) => apiRequest('DELETE', `/organization/invitations/${id}`);
