/*
 * Draws one mailbox as a card: a head with name, address and status badge, then notices, details,
 * forwarding help and actions. MailboxCard works out from the viewer's rights which of these
 * appear and passes the result down as plain props; nothing here keeps state or sends a request
 * itself. Troubles and NameInSignature are notices for this card alone, while MailboxHead is
 * exported so that the same head can be drawn elsewhere.
 */
import type { ReactNode } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { mailErrorText } from '#web/foundation/mail-errors.ts';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ForwardingHelp } from '../connecting/forwarding-help.tsx';
import { isOwnMailbox } from '../own-mailbox.ts';
import { CardActions } from './card-actions.tsx';
import { CardDetails } from './card-details.tsx';
import style from './mailbox-card.module.css';
import { MailboxStatusBadge } from './mailbox-status-badge.tsx';
import { PretendEmailButton } from './pretend-email-dialog.tsx';

type MailboxCardProps = {
  mailbox: Mailbox;
  /**
   * Decides both what may be done and which advice is given: without it the notices point to an
   * Owner or Administrator, or leave the advice out.
   */
  manages: boolean;
  isDevelopment: boolean;
  /** Whether forwarded mail can reach this server. */
  forwarding: boolean;
};

/** Whether a mailbox works, how its mail comes and goes, who sees it, and what can be done with it. */
export function MailboxCard({ mailbox, manages, isDevelopment, forwarding }: MailboxCardProps) {
  const { name, address, youSee, forwardTo } = mailbox;
  const { me } = useMe();
  const works = useCan()('ticket.work');
  // Stays false for whoever manages, even when the mailbox is their own, so manages and isOwn are
  // never both true when they reach CardActions.
  const isOwn = !manages && isOwnMailbox(mailbox, me);
  // One reason is enough for the actions to appear. Somebody who neither manages nor owns the
  // mailbox but has 'ticket.work' still gets CardActions, with both flags false.
  const mayAct = manages || isOwn || works;
  // It goes where real mail would go.
  const canPretend = isDevelopment && youSee && works && mailbox.status !== 'pending_approval';
  return (
    <article className={classes(panel.panel, style.card)} aria-label={name}>
      <MailboxHead mailbox={mailbox}>
        <MailboxStatusBadge mailbox={mailbox} forwarding={forwarding} />
      </MailboxHead>
      <Troubles mailbox={mailbox} manages={manages} forwarding={forwarding} />
      <CardDetails mailbox={mailbox} />
      {!youSee && (
        <Notice kind="info">
          {translate('You can set this mailbox up, but you don’t see its tickets: an Owner chose who does.')}
        </Notice>
      )}
      {manages && mailbox.signatureNamesPerson && <NameInSignature mailbox={mailbox} />}
      {forwardTo && <ForwardingHelp {...{ forwardTo, address, isDevelopment }} />}
      {mayAct && (
        <CardActions {...{ mailbox, manages, isOwn }}>
          {canPretend && <PretendEmailButton mailbox={mailbox} />}
        </CardActions>
      )}
    </article>
  );
}

export function MailboxHead({
  mailbox: { name, address },
  children,
}: {
  /**
   * Asks for two fields only, so a caller without a whole Mailbox record can still draw the head.
   */
  mailbox: Pick<Mailbox, 'name' | 'address'>;
  children: ReactNode;
}) {
  return (
    <header className={style.head}>
      <Avatar name={name} size={36} square />
      <span>
        <b className={text.clip} title={name} dir="auto">
          {name}
        </b>
        <small>
          <bdi>{address}</bdi>
        </small>
      </span>
      {children}
    </header>
  );
}

type TroublesProps = Omit<MailboxCardProps, 'isDevelopment'>;

/** Why no mail comes in. */
function Troubles({ mailbox, manages, forwarding }: TroublesProps) {
  // The two notices are independent and can show together, for example a failing forwarding
  // mailbox while forwarding is unavailable. A failing mailbox without a lastError gets no error
  // notice here, and a paused one gets no forwarding warning.
  const { status, lastError, connection, inbound } = mailbox;
  // After 'ingest_failed' the error text stands alone, without advice to check the settings or
  // connect again, even for a manager.
  const canMend = manages && lastError !== 'ingest_failed';
  return (
    <>
      {status === 'failing' && lastError && (
        <Notice kind="error">
          {mailErrorText(lastError)}{' '}
          {canMend &&
            (connection === 'password'
              ? translate('Check the server settings below.')
              : translate('Connect it again to fix it.'))}
        </Notice>
      )}
      {inbound === 'forwarding' && !forwarding && status !== 'paused' && (
        <Notice kind="warn">
          {translate('Forwarding isn’t available yet, so no email reaches this mailbox.')}{' '}
          {manages
            ? translate('Remove it and add the address again with IMAP.')
            : translate('An Owner or Administrator can set it up again with IMAP.')}
        </Notice>
      )}
    </>
  );
}

/**
 * MailboxCard draws this only when signatureNamesPerson is filled, so the empty fallback below
 * merely satisfies the type. The label put in for {where} follows the connection: 'password' gives
 * “Servers and signature”, anything else “Name and signature”.
 */
function NameInSignature({ mailbox: { signatureNamesPerson, connection } }: { mailbox: Mailbox }) {
  return (
    <Notice kind="warn">
      {translate(
        'This mailbox’s signature has {name}’s name typed in. Halvo Varno puts each sender’s own name there instead, so nobody signs as someone else. To make that plain, open {where} and press “Use each sender’s name”.',
        {
          name: signatureNamesPerson ?? '',
          where:
            connection === 'password' ? translate('Servers and signature') : translate('Name and signature'),
        },
      )}
    </Notice>
  );
}
