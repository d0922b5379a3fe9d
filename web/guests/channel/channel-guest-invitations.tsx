/*
 * Lists the open invitations that name one channel, each with a button to send it again and one to
 * cancel it. The rows come out of the shared guests query, filtered by channel. Both actions are
 * mutations that all rows share, so a row finds out from the mutation's variables whether it is
 * the busy one. One error notice above the rows serves both actions.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import type { GuestInvitation } from '#shared/records/guests.ts';
import { formatDate, relativeTime } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid, withDots } from '#web/foundation/words.ts';
import { cancelInvitation, guestsQuery, resendInvitation } from '../public/queries.ts';
import { ranOut } from '../public/ran-out.ts';
import style from './channel-guests.module.css';

/** Invitations to a channel that nobody has accepted yet. */
export function ChannelGuestInvitations({ channelId }: { channelId: string }) {
  const toast = useToast();
  const { data } = useQuery(guestsQuery);
  const resending = useMutation({
    mutationFn: ({ id }: GuestInvitation) => resendInvitation(id),
    // A note from the server takes the place of the usual message.
    onSuccess: ({ email, note }) =>
      toast(note ? translateSaid(note) : translate('Invitation sent again to {email}', { email })),
  });
  const cancelling = useMutation({
    mutationFn: ({ id }: GuestInvitation) => cancelInvitation(id),
    onSuccess: () => toast(translate('Invitation cancelled')),
  });
  // An invitation to several channels shows up under each of them. Both actions pass on its id and
  // no channel, so they concern the invitation as a whole. Until the data has loaded the list is
  // empty.
  const waiting =
    data?.invitations.filter(({ channels }) => channels.some(({ id }) => id === channelId)) ?? [];
  // Each button resets the other mutation before it starts its own, so the error shown belongs to
  // the latest action.
  const error = resending.error ?? cancelling.error;
  // An error keeps the group on the page even when no row is left, or its notice would vanish
  // along with the last invitation.
  if (waiting.length === 0 && !error) return null;
  return (
    <div role="group" aria-label={translate('Guest invitations')} className={style.invitations}>
      <ErrorNotice error={error} />
      {waiting.map((invitation) => {
        const { id, email, expiresAt } = invitation;
        // `isPending` alone would make the buttons of all rows spin: with rows a and b, resending
        // a has a's id in `variables`, so b stays idle.
        const isBusy = ({ isPending, variables }: typeof cancelling | typeof resending) =>
          isPending && variables.id === id;
        return (
          <div key={id}>
            <b dir="auto">{email}</b>
            <small>
              {withDots(
                ranOut(expiresAt) ?? [
                  translate('Invitation sent, not accepted yet'),
                  translate('link expires {when}', { when: relativeTime(expiresAt) }),
                ],
              )}{' '}
              ({formatDate(expiresAt)})
            </small>
            <div>
              <Button
                variant="secondary"
                size="sm"
                busy={isBusy(resending)}
                onClick={() => {
                  // Otherwise the error of an earlier cancelling would still stand above a resend
                  // that worked.
                  cancelling.reset();
                  resending.mutate(invitation);
                }}
              >
                {translate('Resend')}
              </Button>
              <Button
                variant="ghost"
                size="sm"
                busy={isBusy(cancelling)}
                onClick={() => {
                  // The error of resending comes first in `error`, so an old one would hide
                  // whatever goes wrong now.
                  resending.reset();
                  cancelling.mutate(invitation);
                }}
              >
                {translate('Cancel invitation')}
              </Button>
            </div>
          </div>
        );
      })}
    </div>
  );
}
