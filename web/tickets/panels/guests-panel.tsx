/*
 * Lists the people let in to a single ticket and lets them be removed. Those who may discuss the
 * ticket can remove any guest, and a guest can remove themselves, which reads as leaving. Leaving
 * also takes the reader to the inbox, as long as they have not moved elsewhere in the meantime.
 */
import { useNavigate } from 'react-router';
import type { Ticket } from '#shared/records/tickets.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { useMe } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { removeGuest } from '../queries.ts';
import style from './panels.module.css';

/** Who was let in to this one ticket. */
export function TicketGuestsPanel({ ticket }: { ticket: Ticket }) {
  const { id, mailbox, guests, can } = ticket;
  const me = useMe().me.membership?.id;
  const toast = useToast();
  const navigate = useNavigate();
  const removing = useAction(
    async (membershipId: string) => {
      // Must be noted before the request starts: the function it returns tells later whether the
      // user is still in the same place. Noted after the await, it would compare with wherever
      // they had gone by then.
      const isStillHere = notePlace();
      await removeGuest(id, membershipId);
      return isStillHere;
    },
    (isStillHere, membershipId) => {
      // The reader removed themselves, so the page they are on is one they may no longer see. If
      // they already went elsewhere, they get the toast but are not pulled to the inbox.
      if (membershipId === me) {
        toast(translate('You left the ticket.'));
        if (isStillHere()) void navigate('/app/inbox');
        return;
      }
      // The name is looked up in the guest list by membership, and "They" stands in if that guest
      // is no longer on it.
      const name = guests.find((guest) => guest.membershipId === membershipId)?.name ?? translate('They');
      toast(translate('{name} can no longer see this ticket.', { name }));
    },
  );
  // Without guests the whole panel is left out, heading included. It comes after the hooks, which
  // have to run on each render.
  if (guests.length === 0) return null;
  return (
    <section tabIndex={-1} className={style.panel} aria-labelledby="guests">
      <h2 id="guests">{translate('Also sees this ticket')}</h2>
      <p className={style.hint}>
        {translate('Let in when tagged in the team discussion. They don’t see the rest of {mailbox}.', {
          mailbox: mailbox?.name ?? translate('this mailbox'),
        })}
      </p>
      <ul className={style.list}>
        {guests.map(({ membershipId, name, byName, at }) => (
          <li key={membershipId}>
            <div>
              <b dir="auto">{name}</b>
              <small>
                {byName && `${translate('Let in by {name},', { name: byName })} `}
                {formatDateTime(at)}
              </small>
            </div>
            {(can.discuss || membershipId === me) && (
              <Button
                size="sm"
                variant="ghost"
                busy={removing.isPending && removing.variables === membershipId}
                onClick={() => removing.mutate(membershipId)}
              >
                {membershipId === me ? translate('Leave') : translate('Remove')}
              </Button>
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}
