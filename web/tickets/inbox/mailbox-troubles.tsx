/*
 * Shows one error notice for each failing mailbox whose tickets the person sees, and draws nothing
 * while the mailboxes load or when none fails. The link to the mailbox page is added only for
 * those with the permission to manage them. A failure without a recorded error is worded as an
 * unknown one.
 */
import { Link } from 'react-router';
import { mailErrorText } from '#web/foundation/mail-errors.ts';
import { useCan } from '#web/foundation/me.tsx';
import { useMailboxes } from '#web/foundation/queries.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './inbox-page.module.css';

/** An inbox without new tickets looks as if nobody had written, also when a mailbox cannot be read. */
export function MailboxTroubles() {
  const mayMend = useCan()('varno.manage');
  const broken = useMailboxes().data?.filter(({ youSee, status }) => youSee && status === 'failing') ?? [];
  if (broken.length === 0) return null;
  return (
    <div className={style.notes}>
      {broken.map(({ id, name, lastError }) => (
        <Notice key={id} kind="error">
          <b dir="auto">{name}</b>: {mailErrorText(lastError ?? 'unknown')}{' '}
          {mayMend && <Link to="/app/mailboxes">{translate('Mailboxes')}</Link>}
        </Notice>
      ))}
    </div>
  );
}
