/*
 * Draws a batch of ticket changes as one card, on which a person can drop single tickets, confirm
 * the lot, or take it back later. BulkTicketPlan splits the actions by status: proposed ones go to
 * Rows, those already acted on go to Outcome, and both can show at once. Answers from requests
 * travel up through onChanged, and the next actions prop decides which half is drawn. Only the
 * view switches and the errors of the last undo are kept here as state.
 */
import { CircleCheck } from 'lucide-react';
import { useId, useState } from 'react';
import type { ActionCards, SibboAction } from '#shared/records/sibbo.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { useSecondsUntil } from '#web/foundation/countdown.tsx';
import { useMe } from '#web/foundation/me.tsx';
import { momentHere } from '#web/foundation/server-clock.ts';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { cheerMascot } from '../public/cheer.ts';
import { confirmActions, editAction } from '../queries.ts';
import { ActionCard, PermissionLine, SkippedList } from './action-card.tsx';
import style from './actions.module.css';
import { actionDetailLine } from './card-body.tsx';
import { type OnChanged, useCardRequest, useUndo } from './use-actions.tsx';
import { actionFailureText, updatedText } from './words.ts';

type TicketAction = SibboAction<'ticket.update'>;
type Change = ActionCards['ticket.update']['set'];

type BulkTicketPlanProps = {
  /** All changes of tickets that belong together. */
  actions: readonly TicketAction[];
  onChanged: OnChanged;
  onLeave: () => void;
  /**
   * Whether this card shows the permission line; the list sets it for the first card of a group.
   */
  lock: boolean;
};

/**
 * Both the cut of the list and the count on the "more" button use this number.
 */
const planRowsShown = 5;

/** Many changes of tickets as one plan, with a row for each ticket. */
export function BulkTicketPlan({ actions, onChanged, onLeave, lock }: BulkTicketPlanProps) {
  // Goes only from false to true, so a plan taken apart stays apart while this component is
  // mounted.
  const [isOneByOne, setOneByOne] = useState(false);
  const titleId = useId();
  // Has to stay below the hooks above, since React needs the same hooks in the same order on each
  // render. Here only the first card may carry the permission line.
  if (isOneByOne) {
    return actions.map((action, place) => (
      <ActionCard key={action.id} {...{ action, onChanged, onLeave }} lock={lock && place === 0} />
    ));
  }
  const waiting = actions.filter(({ status }) => status === 'proposed');
  // Expired actions are in neither group, so they vanish from the plan and from its count.
  const pressed = actions.filter(({ status }) => status !== 'proposed' && status !== 'expired');
  if (waiting.length + pressed.length === 0) return null;
  // While something still waits, the title counts just that. With 3 tickets waiting and 2 done it
  // says 3, and once nothing waits it counts the pressed ones.
  const n = ticketsIn(waiting.length > 0 ? waiting : pressed);
  return (
    <section tabIndex={-1} aria-labelledby={titleId} className={style.card}>
      <header className={style.head}>
        <h3 id={titleId}>
          {n === 1 ? translate('Plan for 1 ticket') : translate('Plan for {n} tickets', { n })}
        </h3>
        {pressed.length === 0 && <Badge tone="lilac">{translate('Nothing changed yet')}</Badge>}
      </header>
      {pressed.length > 0 && <Outcome actions={pressed} onChanged={onChanged} />}
      {waiting.length > 0 && (
        <Rows actions={waiting} {...{ onChanged, lock }} onOneByOne={() => setOneByOne(true)} />
      )}
    </section>
  );
}

/**
 * Counts tickets, not actions: two actions with 3 and 2 tickets give 5.
 */
export const ticketsIn = (actions: readonly TicketAction[]) =>
  actions.reduce((sum, { card }) => sum + card.tickets.length, 0);

type RowsProps = Omit<BulkTicketPlanProps, 'onLeave'> & { onOneByOne: () => void };

/**
 * Works on proposed actions only, as BulkTicketPlan filters them first.
 */
function Rows({ actions, onChanged, lock, onOneByOne }: RowsProps) {
  const me = useMe().me.membership?.id;
  const [showsAll, setShowsAll] = useState(false);
  const [first] = actions;
  // Each ticket keeps its action beside it, because leaving one out needs both ids and the detail
  // line comes from the action's change.
  const rows = actions.flatMap((action) => action.card.tickets.map((ticket) => ({ action, ticket })));
  const leaving = useCardRequest(
    actions,
    onChanged,
    ({ id, ticketId }: { id: string; ticketId: string }) => editAction(id, { dropTicketIds: [ticketId] }),
    onChanged,
  );
  // All ids go out in one call, also those of rows still folded away, which is why the button
  // counts every row.
  const confirming = useCardRequest(
    actions,
    onChanged,
    () => confirmActions(actions.map(({ id }) => id)),
    (answers) => {
      // Answers come as a list but onChanged takes one at a time. The mascot cheers once, however
      // many are done.
      for (const answer of answers) onChanged(answer);
      if (answers.some(({ status }) => status === 'done')) cheerMascot();
    },
  );
  // Either request locks both, so a ticket can't be dropped while the plan is being confirmed.
  const isBusy = leaving.isPending || confirming.isPending;
  // With 8 rows this is 3; with 4 it is -1, hence the check for more than zero below.
  const hidden = showsAll ? 0 : rows.length - planRowsShown;
  return (
    <div className={style.rows}>
      <ul className={style.plan}>
        {rows.slice(0, showsAll ? undefined : planRowsShown).map(({ action, ticket }) => (
          <li key={ticket.id}>
            <div>
              <b dir="auto">{ticket.subject}</b>
              <small>{actionDetailLine(action.card.set, me)}</small>
            </div>
            <RowBadge set={action.card.set} />
            <Button
              size="sm"
              variant="ghost"
              aria-label={translate('Leave out #{number}', { number: ticket.number })}
              disabled={isBusy}
              onClick={() => leaving.mutate({ id: action.id, ticketId: ticket.id })}
            >
              {translate('Leave out')}
            </Button>
          </li>
        ))}
      </ul>
      {hidden > 0 && (
        <Button size="sm" variant="ghost" className={style.more} onClick={() => setShowsAll(true)}>
          {translate('+ {n} more', { n: hidden })}
        </Button>
      )}
      {lock && first && <PermissionLine card={first.card} />}
      <ErrorNotice error={confirming.error ?? leaving.error} />
      <div className={style.buttons}>
        <Button size="sm" busy={confirming.isPending} disabled={isBusy} onClick={() => confirming.mutate()}>
          {rows.length === 1 ? translate('Do it') : translate('Do all {n}', { n: rows.length })}
        </Button>
        <Button size="sm" variant="secondary" disabled={isBusy} onClick={onOneByOne}>
          {translate('Review one by one')}
        </Button>
      </div>
    </div>
  );
}

const PRIORITY_TONES: Partial<Record<NonNullable<Change['priority']>, Tone>> = {
  urgent: 'bad',
  high: 'warn',
};

/**
 * One badge at most: spam and done win over priority, so an urgent ticket that is marked done
 * shows only "Done". Other statuses fall through to the priority, or to nothing.
 */
function RowBadge({ set: { status, priority } }: { set: Change }) {
  if (status === 'spam') return <Badge tone="bad">{translate('Spam')}</Badge>;
  if (status === 'done') return <Badge tone="good">{translate('Done')}</Badge>;
  return priority && <Badge tone={PRIORITY_TONES[priority]}>{translate(PRIORITY_LABELS[priority])}</Badge>;
}

/** What came of it, and the way back. */
function Outcome({ actions, onChanged }: Pick<BulkTicketPlanProps, 'actions' | 'onChanged'>) {
  const undo = useUndo(onChanged);
  const done = actions.filter(({ status }) => status === 'done');
  const failed = actions.filter(({ status }) => status === 'failed');
  const undone = actions.filter(({ status }) => status === 'undone');
  const [failures, setFailures] = useState<readonly unknown[]>([]);
  // Takes back only the actions that are done; failed and undone ones are left out of the loop.
  const undoing = useCardRequest(
    actions,
    onChanged,
    async () => {
      const missed: unknown[] = [];
      for (const { id } of done) {
        // One after the other, and the others where one fails.
        await undo(id).catch((error: unknown) => missed.push(error));
      }
      // Returned rather than thrown, so one failure doesn't hide that others worked. An empty list
      // clears the errors of an earlier try.
      return missed;
    },
    setFailures,
  );
  // The button lasts as long as the latest deadline. A moment that can't be read counts as 0,
  // since a single NaN would spoil the maximum.
  const latest = Math.max(...done.map(({ undoUntil }) => momentHere(undoUntil) || 0));
  const isUndoable = useSecondsUntil(latest, done.length > 0) > 0;
  // A reported 0 is kept; only a missing result falls back to the card's own tickets.
  const changed = done.reduce((sum, { card, result }) => sum + (result?.changed ?? card.tickets.length), 0);
  const which = done.flatMap(({ card, result }) => result?.tickets ?? card.tickets);
  // Says "Undone" only when no action is still done; after a partial undo the count of the
  // remaining changes shows instead.
  const isUndone = undone.length > 0 && done.length === 0;
  return (
    <>
      {(changed > 0 || isUndone) && (
        <p role="status" className={style.status}>
          <CircleCheck />
          {isUndone ? translate('Undone') : updatedText(changed, which)}
        </p>
      )}
      <SkippedList
        skipped={actions.flatMap(
          ({ status, result }) => (status === 'undone' ? result?.leftAlone : result?.skipped) ?? [],
        )}
      />
      {failed.map(({ id, failure, card }) => (
        <p key={id} role="alert" className={style.failure}>
          {actionFailureText(failure, card)}
        </p>
      ))}
      <ErrorNotice error={undoing.error ?? failures[0]} />
      {isUndoable && (
        <div className={style.buttons}>
          <Button size="sm" variant="secondary" busy={undoing.isPending} onClick={() => undoing.mutate()}>
            {translate('Undo all')}
          </Button>
        </div>
      )}
    </>
  );
}
