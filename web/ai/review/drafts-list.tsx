/*
 * Shows the drafts of one review group, either as rows or with one of them open in DraftReview.
 * The component's own state holds the opened item, so the list and the open draft take turns in
 * the same place and going back needs no navigation. A draft that proposes no reply also gets a
 * button on its row that marks the ticket done straight away. That change goes to the ticket
 * first, and then the review is read again, which brings a new group down from above.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import type { ReviewGroup, ReviewItem } from '#shared/records/qimo-reviews.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import { applyTicket, changeTicket } from '#web/tickets/public/ticket.ts';
import { DraftReview } from './draft-review.tsx';
import { focusRow } from './focus-row.ts';
import { reviewChanged } from './queries.ts';
import style from './review.module.css';

/**
 * The row's button carries this id, and going back looks it up again, so both must build it here.
 */
const rowId = (ticketId: string) => `draft-${ticketId}`;

/** Drafts to check, one after the other. */
export function DraftsReviewList({ group: { items } }: { group: ReviewGroup }) {
  // A single draft opens at once, while with two or more the rows come first. The initializer runs
  // only on mount, so going back from a single draft shows its row and does not open it again.
  const [open, setOpen] = useState<ReviewItem | null>(() => (items.length === 1 ? (items[0] ?? null) : null));
  if (open) {
    const { id } = open.ticket;
    // The fresh item wins while the group still has the ticket. Otherwise the copy kept in state
    // is shown, and isListed tells DraftReview that it is no longer in the list.
    const listed = items.find(({ ticket }) => ticket.id === id);
    return (
      <DraftReview
        key={id}
        // Somebody may be writing there: it does not go because the list has changed.
        item={listed ?? open}
        isListed={listed !== undefined}
        hasOthers={items.some(({ ticket }) => ticket.id !== id)}
        onBack={() => {
          // The row does not exist while the draft is open. focusRow waits for the next frame, by
          // which time the list is drawn, and takes the panel if this ticket's row is gone.
          setOpen(null);
          focusRow(rowId(id));
        }}
      />
    );
  }
  if (items.length === 0) return <p className={style.over}>{translate('All done here.')}</p>;
  return (
    <ul aria-label={translate('Drafts')} className={classes(panel.rows, style.wide)}>
      {items.map((item) => (
        <DraftRow key={item.ticket.id} item={item} onOpen={() => setOpen(item)} />
      ))}
    </ul>
  );
}

function DraftRow({ item: { ticket, draft, reason }, onOpen }: { item: ReviewItem; onOpen: () => void }) {
  // A missing draft counts as one that wants a reply, so such a row shows its reason and no Mark
  // done button.
  const noReply = draft?.noReply === true;
  return (
    <li className={style.draft}>
      <button type="button" id={rowId(ticket.id)} className={panel.row} onClick={onOpen}>
        <span className={panel.text}>
          <span>
            <bdi>{ticket.subject}</bdi> <small className={style.number}>#{ticket.number}</small>
          </span>
          <small>
            <bdi>{customerLabel(ticket)}</bdi> ·{' '}
            {noReply ? translate('Halvo Qimo thinks this needs no reply') : translateSaid(reason)}
          </small>
          {noReply && (
            <small>
              <bdi>{draft.text}</bdi>
            </small>
          )}
        </span>
        {!noReply && <ChevronRight className="icon-flip" />}
      </button>
      {noReply && <MarkDoneButton ticketId={ticket.id} />}
    </li>
  );
}

function MarkDoneButton({ ticketId }: { ticketId: string }) {
  const toast = useToast();
  const marking = useAction(
    () => changeTicket(ticketId, { status: 'done' }),
    async (done) => {
      // The changed ticket is applied before anything is said about it. The row itself stays until
      // the review, read again below, no longer lists it.
      await applyTicket(done);
      toast(translate('Marked done'));
      reviewChanged();
    },
  );
  return (
    <Button size="sm" variant="secondary" busy={marking.isPending} onClick={() => marking.mutate()}>
      {translate('Mark done')}
    </Button>
  );
}
