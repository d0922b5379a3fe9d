/*
 * Decides what stands in place of an empty ticket list, and draws the reminder about unassigned
 * tickets. The cases of the empty list are tried in order and the first that fits returns, so
 * their order is part of the meaning: narrowing, unassigned tickets, no mailbox, new email drafts,
 * then a general text. The buttons do not load anything themselves but ask for another place
 * through `change`. Both components word the unassigned count with the same two helpers.
 */
import { Link } from 'react-router';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { useMailboxes, useTicketCounts } from '#web/foundation/queries.ts';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useEmailDrafts } from '#web/mail/public/email-drafts.tsx';
import style from './inbox-page.module.css';
import { type ChangePlace, type InboxPlace, isNarrowed, NO_FILTERS } from './place.ts';

type EmptyListProps = { place: InboxPlace; change: ChangePlace };

/** Why there is nothing, and where there is something. */
export function EmptyList({ place, change }: EmptyListProps) {
  const { view, whose } = place;
  const search = place.filters.q;
  const { data: newEmails = [] } = useEmailDrafts();
  // Counts that have not come yet read as 0, so no offer is made on the strength of them.
  const { unassigned = 0, needs_reply: needsReply = 0 } = useTicketCounts().data ?? {};
  const { data: mailboxes } = useMailboxes();
  // Comes first because an empty result under a filter says nothing about mailboxes or finished
  // work. A search text brings the link to the wider search and drops the button for everyone's
  // tickets. The clearing button gets the stronger look only when it stands alone.
  if (isNarrowed(place)) {
    return (
      <EmptyState
        title={translate('Nothing here')}
        text={translate('No tickets in this view.')}
        action={
          <>
            {/* Whoever looks for somebody's ticket seldom knows where it stands. */}
            {search && (
              <Link
                to={`/app/search?q=${encodeURIComponent(search)}`}
                className={buttonLook({ variant: 'secondary' })}
              >
                {translate('Search everything for “{text}”', { text: search })}
              </Link>
            )}
            {whose !== 'all' && !search && (
              <Button variant="secondary" onClick={() => change({ who: 'all' })}>
                {translate('Show everyone’s')}
              </Button>
            )}
            <Button
              variant={whose === 'all' && !search ? 'secondary' : 'ghost'}
              onClick={() => change(NO_FILTERS)}
            >
              {translate('Clear search and filters')}
            </Button>
          </>
        }
      />
    );
  }
  // With nothing of one's own and 2 unassigned, the reader is led to those 2 instead of being told
  // that all is done.
  if (view === 'needs_reply' && whose === 'me' && unassigned > 0) {
    return (
      <EmptyState
        title={translate('Nothing of yours needs a reply')}
        text={notGivenText(unassigned)}
        action={<Button onClick={() => change({ who: 'none' })}>{showNotGivenText(unassigned)}</Button>}
      />
    );
  }
  // The length is undefined until the mailboxes are there, so nobody is asked to connect a first
  // one while they load.
  if (mailboxes?.length === 0) {
    return (
      <EmptyState
        title={translate('Connect your first mailbox')}
        text={translate(
          'Add the address your vavado answers from. Every new conversation that reaches it becomes a ticket here.',
        )}
        action={
          <Link to="/app/mailboxes" className={buttonLook()}>
            {translate('Add a mailbox')}
          </Link>
        }
      />
    );
  }
  // The page lists new email drafts above this, so a full empty state would contradict them; one
  // line about reply drafts is enough.
  if (view === 'drafts' && newEmails.length > 0) {
    return <p className={style.line}>{translate('No reply drafts on tickets.')}</p>;
  }
  // For replies the total is known, so the button is offered only if it is above 0. The other
  // views have no such number here, so there the button is offered on the chance that others have
  // some.
  const mayHaveOthers = whose !== 'all' && (view !== 'needs_reply' || needsReply > 0);
  return (
    <EmptyState
      tint="mint"
      title={view === 'needs_reply' ? translate('All caught up') : translate('Nothing here')}
      text={emptyText(view)}
      action={
        mayHaveOthers && (
          <Button variant="secondary" onClick={() => change({ who: 'all' })}>
            {translate('Show everyone’s')}
          </Button>
        )
      }
    />
  );
}

/**
 * The texts are functions so that `translate` runs when one is shown, not when the module loads. A
 * view without an entry gets the general text.
 */
const EMPTY_TEXTS: Partial<Record<InboxPlace['view'], () => string>> = {
  needs_reply: () => translate('No email is waiting for an answer.'),
  drafts: () => translate('No reply drafts are waiting to be checked.'),
  snoozed: () => translate('No tickets are snoozed. Snooze one from its page to put it away until later.'),
  deleted: () =>
    translate(
      'No deleted tickets. A deleted ticket waits here {days} days, so it can be restored, then it is erased.',
      { days: DELETED_DAYS },
    ),
};
const emptyText = (view: InboxPlace['view']) =>
  EMPTY_TEXTS[view]?.() ?? translate('No tickets in this view.');

/** Stands above one's own tickets, so that those of nobody are not forgotten. */
export function NobodysTickets({ place: { view, whose }, change }: EmptyListProps) {
  // Shown for the same view and person as the offer in `EmptyList`. Counts still on their way read
  // as 0 and draw nothing.
  const unassigned = useTicketCounts().data?.unassigned ?? 0;
  if (view !== 'needs_reply' || whose !== 'me' || unassigned === 0) return null;
  return (
    <Notice kind="info">
      {notGivenText(unassigned)}{' '}
      <button type="button" onClick={() => change({ who: 'none' })}>
        {showNotGivenText(unassigned)}
      </button>
    </Notice>
  );
}

/**
 * One ticket has a sentence of its own. Both callers have ruled out 0 before they ask.
 */
const notGivenText = (count: number) =>
  count === 1
    ? translate('One ticket is not given to anyone yet.')
    : translate('{count} tickets are not given to anyone yet.', { count });

const showNotGivenText = (count: number) =>
  count === 1
    ? translate('Show the 1 not given to anyone')
    : translate('Show the {count} not given to anyone', { count });
