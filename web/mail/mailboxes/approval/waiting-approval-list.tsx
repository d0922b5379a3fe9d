/*
 * Lists the mailboxes that wait for approval, each with who asked, what access they asked for and
 * the ways to decide. A row approves directly, or opens one of two dialogs: one to change the
 * access while approving, one to decline with a reason. Every row holds its own request and its
 * own open dialog, so an error or a busy button stays with the mailbox it belongs to.
 */
import { useMutation } from '@tanstack/react-query';
import { UsersRound } from 'lucide-react';
import { useState } from 'react';
import type { Mailbox, MailboxApproval } from '#shared/records/mailboxes.ts';
import type { Person } from '#shared/records/people.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { usePeople } from '#web/foundation/queries.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import card from '../card/mailbox-card.module.css';
import { MailboxHead } from '../card/mailbox-card.tsx';
import page from '../mailboxes.module.css';
import { approveMailbox } from '../queries.ts';
import { MailboxAccessDialog } from '../settings/mailbox-access-dialog.tsx';
import { DeclineMailboxDialog } from './decline-mailbox-dialog.tsx';

/** Those that colleagues brought and that wait for somebody in charge. */
export function WaitingApprovalList({ mailboxes }: { mailboxes: readonly Mailbox[] }) {
  // The tabIndex of -1 lets code move the focus to this section without making it a stop for the
  // Tab key.
  return (
    <section tabIndex={-1} className={page.group} aria-labelledby="waiting-mailboxes">
      <h2 id="waiting-mailboxes">{translate('Waiting for approval')}</h2>
      <p>
        {translate(
          'Nothing comes in to these until you approve them. Each was added by someone on the team.',
        )}
      </p>
      <div className={page.group}>
        {mailboxes.map((mailbox) => (
          <MailboxApprovalRow key={mailbox.id} mailbox={mailbox} />
        ))}
      </div>
    </section>
  );
}

/**
 * Both dialogs are mounted only while open, so each opening starts them afresh.
 */
function MailboxApprovalRow({ mailbox }: { mailbox: Mailbox }) {
  const { id, name, approval } = mailbox;
  const toast = useToast();
  const { data: people } = usePeople();
  // One value for both dialogs, so they can't be open together; undefined means that neither is.
  const [sheet, setSheet] = useState<'access' | 'decline'>();
  const close = () => setSheet(undefined);
  // Sends nothing but the id. To approve with other access than was asked for, the row opens
  // MailboxAccessDialog with `approving` instead.
  const approving = useMutation({
    mutationFn: () => approveMailbox(id),
    onSuccess: () =>
      toast(
        translate('{name} is approved. Halvo Varno checks it for new email about every minute.', { name }),
      ),
  });
  // Has to come after the hooks, which React needs in the same order on each render. Below it,
  // approval is known to be there.
  if (!approval) return null;
  // Until the people have loaded, a no-break space keeps the line's height. An empty list would
  // turn each requested colleague into a former member.
  return (
    <article className={classes(panel.panel, card.card)} aria-label={name}>
      <MailboxHead mailbox={mailbox}>
        <Badge tone="warn" dot>
          {translate('Waiting for approval')}
        </Badge>
      </MailboxHead>
      <dl className={card.details}>
        <div>
          <dt>{translate('Asked by')}</dt>
          <dd>
            <span dir="auto">{approval.requestedBy?.name ?? translate('Former member')}</span>
            <span className={text.muted}>
              {' · '}
              <Ago time={approval.requestedAt} />
            </span>
          </dd>
        </div>
        <div>
          <dt>{translate('Asked for')}</dt>
          <dd>{people ? requestedAccessText(approval, people) : '\u00A0'}</dd>
        </div>
      </dl>
      <div className={card.buttons}>
        <Button size="sm" busy={approving.isPending} onClick={() => approving.mutate()}>
          {translate('Approve')}
        </Button>
        <Button variant="secondary" size="sm" icon={<UsersRound />} onClick={() => setSheet('access')}>
          {translate('Approve, but change who sees it')}
        </Button>
        <Button variant="danger" size="sm" onClick={() => setSheet('decline')}>
          {translate('Decline')}
        </Button>
      </div>
      <ErrorNotice error={approving.error} />
      {sheet === 'access' && <MailboxAccessDialog mailbox={mailbox} approving onClose={close} />}
      {sheet === 'decline' && <DeclineMailboxDialog mailbox={mailbox} onClose={close} />}
    </article>
  );
}

/**
 * Puts the requested access into words. For 'team' the names play no part; otherwise the asker
 * comes first and the requested people follow in their stored order.
 */
export function requestedAccessText(approval: MailboxApproval, people: readonly Person[]): string {
  if (approval.requestedAccess === 'team') return translate('Everyone on the team');
  // The ids are membership ids. One that no longer matches anybody still gets a place in the list:
  // with Bo here and another gone, this gives 'Bo' and 'Former member'.
  const others = approval.requestedPeople.map(
    (id) => people.find(({ membershipId }) => membershipId === id)?.name ?? translate('Former member'),
  );
  // Stands in the middle of a sentence, hence the small first letter and not 'Former member'.
  const asker = approval.requestedBy?.name ?? translate('the person who asked');
  return translate('Only {names}', { names: withCommas([asker, ...others]) });
}
