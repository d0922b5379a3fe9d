/*
 * Adds a section about guests to the panel of a channel: how many there are, the invitations still
 * open, and a drawer with the form for a new one. One permission check decides whether the last
 * two are offered. The drawer's state lives here, and the form closes it through `onSent`.
 */
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { useCan, useIsGuest } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import { InviteGuestForm } from '../public/invite-guest-form.tsx';
import { ChannelGuestInvitations } from './channel-guest-invitations.tsx';

/** Who from outside the company reads a channel, for the panel about it. */
export function ChannelGuests({ conversation }: { conversation: Conversation }) {
  const { id, kind, name, title, guests, archived } = conversation;
  const isGuest = useIsGuest();
  // In an archived channel this is false for everybody, which takes away the button and the list
  // of invitations but leaves the count of guests.
  const canInvite = useCan()('varno.manage') && !archived;
  const [isInviting, setInviting] = useState(false);
  // With no guests the section is still drawn for those who can invite, because the text then
  // explains what a guest is. The hooks stand above this return, since they have to run on every
  // render.
  if (kind !== 'channel' || isGuest || (guests === 0 && !canInvite)) return null;
  const close = () => setInviting(false);
  return (
    <section tabIndex={-1}>
      <header>
        <h3>{translate('Guests')}</h3>
        {canInvite && (
          <Button variant="ghost" size="sm" onClick={() => setInviting(true)}>
            {translate('Invite a guest')}
          </Button>
        )}
      </header>
      <p>{guestsText(guests)}</p>
      {canInvite && <ChannelGuestInvitations channelId={id} />}
      <Drawer
        open={isInviting}
        onClose={close}
        title={translate('Invite a guest to #{name}', { name: name ?? title })}
      >
        <InviteGuestForm id={`guest-${id}`} channelId={id} onSent={close} />
      </Drawer>
    </section>
  );
}

/**
 * Zero gets here only for somebody who can invite, as the section is not drawn for others then.
 * That is why its text may ask the reader to invite.
 */
function guestsText(n: number): string {
  if (n === 0) {
    return translate(
      'Invite a client, or anyone from outside your company, to follow this channel. They see this channel only.',
    );
  }
  return n === 1
    ? translate('One guest from outside your company can read everything in this channel.')
    : translate('{n} guests from outside your company can read everything in this channel.', { n });
}
