/*
 * Draws the buttons of a mailbox card and runs what they start. Checking, pausing, connecting and
 * removing each have their own request state, and the other buttons open a dialog through the one
 * `sheet` value. What a person sees depends on whether they manage mailboxes, brought this one, or
 * are an owner or administrator, and on the mailbox's own state. Errors gather below the buttons,
 * except that of a removal while its dialog is open.
 */
import { useMutation } from '@tanstack/react-query';
import { Trash2, UsersRound } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { BrowserWaitNotice } from '../../public/browser-wait-notice.tsx';
import { MySignatureButton } from '../../signature/my-signature-button.tsx';
import { ProviderMark, providerNames } from '../connecting/providers.tsx';
import { useConnectMailbox } from '../connecting/use-connect-mailbox.ts';
import { changeMailbox, checkMailbox, removeMailbox } from '../queries.ts';
import style from './mailbox-card.module.css';

/**
 * Imported dynamically, as are the three dialogs below, so their code stays out of the card's own
 * bundle. The wrapper picks the named export, as the module itself is not a component.
 */
const MailboxSettingsDialog = onDemand(
  async () => (await import('../settings/mailbox-settings-dialog.tsx')).MailboxSettingsDialog,
);
const MailboxAccessDialog = onDemand(
  async () => (await import('../settings/mailbox-access-dialog.tsx')).MailboxAccessDialog,
);
const HousekeepingDialog = onDemand(
  async () => (await import('../housekeeping/housekeeping-dialog.tsx')).HousekeepingDialog,
);
const AutoReplyDialog = onDemand(
  async () => (await import('../automatic-reply/auto-reply-dialog.tsx')).AutoReplyDialog,
);

/**
 * One value at a time, so two dialogs can't be open together.
 */
type Sheet = 'settings' | 'housekeeping' | 'reply' | 'access' | 'remove';

type CardActionsProps = {
  mailbox: Mailbox;
  manages: boolean;
  /** The person brought it, and manages no others. */
  isOwn: boolean;
  /** Stands last. */
  children: ReactNode;
};

/**
 * Someone who merely brought the mailbox gets the settings and the removal even before approval,
 * but pausing only once it no longer waits. Checking for mail, housekeeping, the automatic reply
 * and reconnecting need `manages`, and the access button needs `isInCharge` as well.
 */
export function CardActions({ mailbox, manages, isOwn, children }: CardActionsProps) {
  const { id, name, address, status, inbound, connection, housekeeping, approval } = mailbox;
  const toast = useToast();
  const { me } = useMe();
  const [sheet, setSheet] = useState<Sheet>();
  const close = () => setSheet(undefined);
  // Without a membership both comparisons are false, so the access button stays away.
  const isInCharge = me.membership?.role === 'owner' || me.membership?.role === 'admin';
  // False as well for a mailbox that has no approval at all.
  const isPending = approval?.state === 'pending';
  // The answer tells how many tickets are new. 0, 1 and more have sentences of their own, since
  // the singular can't be made from the text with {n}.
  const checking = useMutation({
    mutationFn: () => checkMailbox(id),
    onSuccess: ({ newTickets: n }) =>
      toast(
        n === 0
          ? translate('No new mail')
          : n === 1
            ? translate('1 new ticket')
            : translate('{n} new tickets', { n }),
      ),
  });
  // Takes the state to go to, not a toggle. The button passes `status !== 'paused'`: a failing
  // mailbox gives true and is paused, a paused one gives false and resumes.
  const pausing = useMutation({ mutationFn: (paused: boolean) => changeMailbox(id, { paused }) });
  // Closes on success alone. After a failure the dialog stays open and shows the error inside;
  // once it is closed, the same error shows below the buttons.
  const removing = useMutation({
    mutationFn: () => removeMailbox(id),
    onSuccess: () => {
      toast(translate('Mailbox removed. Its tickets stay.'));
      close();
    },
  });
  const connect = useConnectMailbox();
  // Lasts as long as waitsFor is set, and drives both the busy button and the notice about the
  // browser.
  const isConnecting = connect.waitsFor !== undefined;
  // Without `as const` the values would widen to string and no longer fit the button's props.
  const small = { variant: 'secondary', size: 'sm' } as const;
  // Doubles as the condition for the button: false means there is nothing to reconnect. A failing
  // mailbox comes first, so one that also sends by 'smtp' reads 'Connect again' and not 'Update
  // connection'.
  const reconnectLabel =
    status === 'failing'
      ? translate('Connect again')
      : mailbox.microsoftSend === 'smtp' && translate('Update connection');
  // One error shows at a time, in the order checking, pausing, connecting, removing. The
  // housekeeping dialog tests `housekeeping` again because the mailbox may have none, and the
  // dialog needs it.
  return (
    <div className={style.actions}>
      <div className={style.buttons}>
        {manages && connection !== 'password' && reconnectLabel && (
          <Button
            {...small}
            icon={<ProviderMark provider={connection} />}
            busy={isConnecting}
            onClick={() => connect.connect({ provider: connection, mailboxId: id })}
          >
            {reconnectLabel}
          </Button>
        )}
        {manages && inbound === 'imap' && !isPending && (
          <Button {...small} busy={checking.isPending} onClick={() => checking.mutate()}>
            {translate('Check for mail now')}
          </Button>
        )}
        {(manages || isOwn) && (
          <Button {...small} onClick={() => setSheet('settings')}>
            {connection === 'password' ? translate('Servers and signature') : translate('Name and signature')}
          </Button>
        )}
        {manages && housekeeping && (
          <Button {...small} onClick={() => setSheet('housekeeping')}>
            {translate('Housekeeping')}
          </Button>
        )}
        <MySignatureButton address={address} />
        {manages && (
          <Button {...small} onClick={() => setSheet('reply')}>
            {translate('“We got your email” reply')}
          </Button>
        )}
        {manages && isInCharge && (
          <Button
            {...small}
            icon={<UsersRound />}
            data-help="mailbox-access"
            onClick={() => setSheet('access')}
          >
            {translate('Who sees it')}
          </Button>
        )}
        {(manages || (isOwn && !isPending)) && (
          <Button {...small} busy={pausing.isPending} onClick={() => pausing.mutate(status !== 'paused')}>
            {status === 'paused' ? translate('Resume') : translate('Pause')}
          </Button>
        )}
        {(manages || isOwn) && (
          <Button variant="danger" size="sm" icon={<Trash2 />} onClick={() => setSheet('remove')}>
            {translate('Remove')}
          </Button>
        )}
        {children}
      </div>
      <BrowserWaitNotice waiting={isConnecting} />
      <ErrorNotice
        error={
          checking.error ?? pausing.error ?? connect.error ?? (sheet === 'remove' ? null : removing.error)
        }
      />

      {sheet === 'settings' && <MailboxSettingsDialog mailbox={mailbox} onClose={close} />}
      {sheet === 'housekeeping' && housekeeping && (
        <HousekeepingDialog mailbox={mailbox} housekeeping={housekeeping} onClose={close} />
      )}
      {sheet === 'reply' && <AutoReplyDialog mailbox={mailbox} onClose={close} />}
      {sheet === 'access' && <MailboxAccessDialog mailbox={mailbox} onClose={close} />}
      <ConfirmDialog
        open={sheet === 'remove'}
        title={translate('Remove {name}?', { name })}
        text={
          <>
            {connection === 'password'
              ? translate('New mail stops arriving and the saved passwords are deleted.')
              : translate(
                  'New mail stops arriving and Halvo Varno disconnects from the {provider} account.',
                  {
                    provider: providerNames[connection],
                  },
                )}{' '}
            {translate('Its tickets and their conversations stay.')}
            <ErrorNotice error={removing.error} />
          </>
        }
        confirmLabel={translate('Remove mailbox')}
        danger
        busy={removing.isPending}
        onConfirm={() => removing.mutate()}
        onCancel={close}
      />
    </div>
  );
}
