/*
 * Shows a channel's e-mail address in a drawer and lets those with the right make, replace or
 * remove it. A single mutation carries the three changes 'on', 'new' and 'off', and the drawer
 * stays open after each. Which parts appear depends on emailAddress and can.changeEmail in the
 * conversation prop, so a new address shows up once the parent passes an updated conversation.
 * Without the right, one sees the address, or a line saying who can make one.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { ChannelAddressChange } from '#shared/vocabulary/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './dialogs.module.css';
import { changeAddress } from './queries.ts';

type ChannelEmailDialogProps = { conversation: Conversation; onClose: () => void };

/** An e-mail address at which a channel gets messages. */
export function ChannelEmailDialog({ conversation, onClose }: ChannelEmailDialogProps) {
  const { id, emailAddress, can } = conversation;
  const name = conversationTitle(conversation);
  const toast = useToast();
  // Replacing takes two steps, because the old address stops at once: the first button only puts a
  // warning in place of the line, and the button inside the warning sends 'new'.
  const [isReplacing, setReplacing] = useState(false);
  // Shared by all the buttons, so one error notice serves them all. After a failure isReplacing is
  // left alone, and the warning stays open for another try.
  const changing = useMutation({
    mutationFn: (change: ChannelAddressChange) => changeAddress(id, change),
    onSuccess: (_, change) => {
      // Needed because the drawer stays open. Otherwise the warning would still stand beneath the
      // new address, or, after a removal, come back as soon as an address is made again.
      setReplacing(false);
      toast(toldOf(change));
    },
  });
  // The variables tell which change is under way, so only the button that was pressed looks busy:
  // during 'new', the remove button does not.
  const isBusy = (change: ChannelAddressChange) => changing.isPending && changing.variables === change;

  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Email address for {name}', { name })}
      footer={
        emailAddress &&
        can.changeEmail && (
          <>
            <Button onClick={onClose}>{translate('Done|button')}</Button>
            <Button variant="ghost" busy={isBusy('off')} onClick={() => changing.mutate('off')}>
              {translate('Remove address')}
            </Button>
          </>
        )
      }
    >
      <ErrorNotice error={changing.error} />
      <p>
        {translate(
          'Give this channel its own email address. Anything sent or forwarded to it appears here as a message, with its attachments, for everyone in {name}. Use it for website leads, form notifications or alerts: in Gmail or Outlook, set up a rule that forwards those emails to this address.',
          { name },
        )}
      </p>
      {emailAddress && (
        <>
          <Address address={emailAddress} />
          <Notice kind="info">
            {translate(
              'Anyone who knows this address can post into the channel, so share it only where it is needed. Nothing is ever sent back to the sender, and no ticket is made: to answer a customer, use a mailbox in the Inbox.',
            )}
          </Notice>
        </>
      )}
      {emailAddress && can.changeEmail && !isReplacing && (
        <p>
          {translate('Address shared too widely or getting junk?')}{' '}
          <Button variant="ghost" size="sm" onClick={() => setReplacing(true)}>
            {translate('Make a new address')}
          </Button>
        </p>
      )}
      {emailAddress && can.changeEmail && isReplacing && (
        <Notice kind="warn">
          <p>
            {translate(
              'A new address stops the old one at once: anything still forwarding to it will be lost.',
            )}
          </p>
          <div className={style.choice}>
            <Button size="sm" busy={isBusy('new')} onClick={() => changing.mutate('new')}>
              {translate('Make a new address')}
            </Button>
            <Button size="sm" variant="secondary" onClick={() => setReplacing(false)}>
              {translate('Keep this one')}
            </Button>
          </div>
        </Notice>
      )}
      {!emailAddress &&
        (can.changeEmail ? (
          <div>
            <Button busy={isBusy('on')} onClick={() => changing.mutate('on')}>
              {translate('Make an email address')}
            </Button>
          </div>
        ) : (
          <p>
            {translate(
              'This channel has no email address. The person who made it, or an Owner or Administrator, can make one.',
            )}
          </p>
        ))}
    </Drawer>
  );
}

/**
 * Whatever is neither 'off' nor 'new' gets the words for 'on', so a further kind of change would
 * need a branch of its own here.
 */
function toldOf(change: ChannelAddressChange): string {
  if (change === 'off') return translate('Email address removed');
  return change === 'new'
    ? translate('New address made. The old one no longer works.')
    : translate('Email address made');
}

function Address({ address }: { address: string }) {
  const toast = useToast();
  return (
    <div className={style.address}>
      <code>{address}</code>
      <Button
        variant="secondary"
        size="sm"
        onClick={() => {
          // Browsers offer the clipboard only in a secure context. Where it is undefined, the
          // optional chaining skips the whole expression, .then included, and the click does
          // nothing. A refused write ends in the empty handler, which prevents an unhandled
          // rejection. The toast therefore appears only after a successful copy; otherwise the
          // address can still be selected by hand.
          navigator.clipboard?.writeText(address).then(
            () => toast(translate('Address copied')),
            () => {},
          );
        }}
      >
        {translate('Copy')}
      </Button>
    </div>
  );
}
