/*
 * Holds the requests about one invitation: two previews that are read by token, and the call that
 * accepts it.
 */
import { queryOptions } from '@tanstack/react-query';
import type { GuestPreview, InvitationPreview } from '#shared/records/guests.ts';
import { apiRequest, queryString } from '#web/foundation/api.ts';

/** An invitation of a member has no channels. */
export const guestPreviewQuery = (token: string) =>
  queryOptions({
    queryKey: ['varno', 'invitation', token, 'guest'],
    meta: { staleOn: {} },
    // Not tried again on failure, because the page shows only a skeleton while this is pending.
    queryFn: () => apiRequest<GuestPreview>('GET', `/guests/preview${queryString({ token })}`),
    retry: false,
  });

/**
 * Its key is the beginning of the guest preview's key, so invalidating this one by prefix reaches
 * both.
 */
export const invitationQuery = (token: string) =>
  queryOptions({
    queryKey: ['varno', 'invitation', token],
    meta: { staleOn: {} },
    queryFn: () =>
      apiRequest<InvitationPreview>('GET', `/organizations/invitations/preview${queryString({ token })}`),
  });

export const acceptInvitation = (token: string) =>
  apiRequest('POST', '/organizations/invitations/accept', { token });
