/*
 * Shows guests and the invitations still waiting in one list, and opens the drawer that invites
 * more. Both kinds of row come from the same query. Removing a guest is left to the caller, who
 * gets the membership id, while cancelling an invitation is a mutation held here and shared by the
 * invitation rows. Errors from cancelling and from reading the list share one notice above the
 * rows.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { Guest, GuestInvitation } from '#shared/records/guests.ts';
import { formatDate, relativeTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { InviteGuestForm } from '#web/guests/public/invite-guest-form.tsx';
import { cancelInvitation, guestsQuery } from '#web/guests/public/queries.ts';
import { ranOut } from '#web/guests/public/ran-out.ts';
import { PersonRow } from './person-row.tsx';

import style from './team-page.module.css';

/**
 * Takes guests and invitations alike, as it needs nothing but their channels: 'news' and 'ideas'
 * become '#news' and '#ideas' before they are joined.
 */
const namesOf = ({ channels }: Pick<Guest, 'channels'>) => withCommas(channels.map(({ name }) => `#${name}`));

/** People from outside the company. `onRemove` gets the membership of one. */
export function GuestList({ onRemove }: { onRemove: (membershipId: string) => void }) {
  const toast = useToast();
  const { data, error } = useQuery(guestsQuery);
  const [isInviting, setInviting] = useState(false);
  // One mutation serves all invitation rows. Its `variables` hold the id of the latest call, and
  // comparing that with the row's own id makes just that button busy.
  const cancelling = useMutation({
    mutationFn: cancelInvitation,
    // Nothing here takes the row out: it goes when the query's data no longer holds the
    // invitation.
    onSuccess: () => toast(translate('Invitation cancelled')),
  });
  // Before the first answer, or if it failed, both lists are empty: the heading and the invite
  // button stand, and the list element is left out.
  const { guests = [], invitations = [] } = data ?? {};
  // Serves the drawer's own closing and a sent invitation alike.
  const close = () => setInviting(false);
  // `tabIndex={-1}` lets a script move the focus to the section without making it a stop for the
  // Tab key. In the notice a failed cancellation comes before a failed read. Guests and
  // invitations are two arrays, so their keys need to be unique only within each.
  return (
    <section className={panel.panel} tabIndex={-1} aria-label={translate('Guests')}>
      <header className={panel.head}>
        <h2 className={style.grow}>{translate('Guests')}</h2>
        <Button variant="secondary" size="sm" onClick={() => setInviting(true)}>
          {translate('Invite a guest')}
        </Button>
      </header>
      <p className={style.lead}>
        {translate('People from outside the company, such as a client following their own channel.')}{' '}
        {translate(
          'They see only the channels you choose for them: no other channel, no tickets, no one else on the team.',
        )}
      </p>
      <div className={style.problem}>
        <ErrorNotice error={cancelling.error ?? error} />
      </div>
      {guests.length + invitations.length > 0 && (
        <ul className={classes(panel.rows, style.people)}>
          {guests.map((guest) => (
            <GuestRow key={guest.membershipId} guest={guest} onRemove={onRemove} />
          ))}
          {invitations.map((invitation) => (
            <InvitationRow
              key={invitation.id}
              invitation={invitation}
              isBusy={cancelling.isPending && cancelling.variables === invitation.id}
              onCancel={() => cancelling.mutate(invitation.id)}
            />
          ))}
        </ul>
      )}
      <Drawer open={isInviting} onClose={close} title={translate('Invite a guest')}>
        <InviteGuestForm id="guest-team" onSent={close} />
      </Drawer>
    </section>
  );
}

function GuestRow({ guest, onRemove }: { guest: Guest; onRemove: (membershipId: string) => void }) {
  const { membershipId, name, email, since } = guest;
  // A guest may be left without any channel; the fallback says so instead of leaving a gap between
  // the email and the date.
  const facts = [
    email,
    namesOf(guest) || translate('in no channel now'),
    translate('since {date}', { date: formatDate(since) }),
  ];
  return (
    <PersonRow
      avatar={<PersonAvatar membershipId={membershipId} name={name} size={46} />}
      name={name}
      badges={<Badge tone="peach">{translate('Guest')}</Badge>}
      facts={facts}
    >
      <Button
        variant="ghost"
        size="sm"
        aria-label={translate('Remove {name}', { name })}
        onClick={() => onRemove(membershipId)}
      >
        {translate('Remove')}
      </Button>
    </PersonRow>
  );
}

type InvitationRowProps = { invitation: GuestInvitation; isBusy: boolean; onCancel: () => void };

/**
 * An invitation carries no name here, so the email stands in for it, in the avatar too. If ranOut
 * gives a list, its entries are the closing facts; if it gives null or undefined, the time until
 * the link expires is shown instead.
 */
const InvitationRow = ({ invitation, isBusy, onCancel }: InvitationRowProps) => (
  <PersonRow
    avatar={<Avatar name={invitation.email} size={46} />}
    name={invitation.email}
    badges={<Badge>{translate('Guest, invited')}</Badge>}
    facts={[
      namesOf(invitation),
      ...(ranOut(invitation.expiresAt) ?? [
        translate('link expires {when}', { when: relativeTime(invitation.expiresAt) }),
      ]),
    ]}
  >
    <Button variant="secondary" size="sm" busy={isBusy} onClick={onCancel}>
      {translate('Cancel invitation')}
    </Button>
  </PersonRow>
);
