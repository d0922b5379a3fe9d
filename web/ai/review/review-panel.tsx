/*
 * Shows one row of the review list as a section with its own heading, two buttons that close it
 * and the list that fits the row's kind. ReviewPanel keeps onClose for itself and hands the rest
 * to Body, which chooses by kind, by whether there is a group and by the reader's right to work
 * tickets. The focus goes to the heading on mount, and useEscape listens on the document for as
 * long as the panel is mounted.
 */
import { ArrowLeft, X } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useRef } from 'react';
import type { HabitOffer } from '#shared/records/qimo-asks.ts';
import type { CheckinMove, QimoReview } from '#shared/records/qimo-reviews.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { CheckinMovesPanel } from './checkin-moves-panel.tsx';
import { DraftsReviewList } from './drafts-list.tsx';
import { REVIEW_PANEL } from './focus-row.ts';
import { ReviewPickList } from './pick-list.tsx';
import { isPickKind } from './pick-words.ts';
import style from './review.module.css';
import { type ReviewRow, rowTitle } from './review-rows.ts';
import { RoutingOffersPanel } from './routing-offers.tsx';
import { WatchList } from './watch-list.tsx';

type ReviewPanelProps = {
  row: ReviewRow;
  review: QimoReview;
  offers: readonly HabitOffer[];
  moves: readonly CheckinMove[];
  checkinId: string;
  onClose: () => void;
};

/** One kind of work, beside the list of kinds. */
export function ReviewPanel({ row, onClose, ...given }: ReviewPanelProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  const id = useId();
  // Runs once per mount, so a new row in the same instance does not move the focus again. The h2
  // can take it only because of its tabIndex of -1.
  useEffect(() => heading.current?.focus(), []);
  useEscape(onClose);
  return (
    <section
      id={REVIEW_PANEL}
      tabIndex={-1}
      aria-labelledby={id}
      className={classes(panel.panel, style.panel)}
    >
      <header className={style.panelHead}>
        <IconButton
          icon={<ArrowLeft className="icon-flip" />}
          label={translate('Back to the list')}
          className={style.back}
          onClick={onClose}
        />
        <h2 ref={heading} id={id} tabIndex={-1}>
          {rowTitle(row)}
        </h2>
        <IconButton icon={<X />} label={translate('Close')} className={style.close} onClick={onClose} />
      </header>
      <div className={style.panelBody}>
        <Body row={row} {...given} />
      </div>
    </section>
  );
}

function Body({ row, review, offers, moves, checkinId }: Omit<ReviewPanelProps, 'onClose'>) {
  const canWork = useCan()('ticket.work');
  const { kind, group } = row;
  // These two kinds come before the group check because buildReviewRows gives their rows a null
  // group; their content arrives as offers and moves.
  if (kind === 'routing') return <RoutingOffersPanel offers={offers} />;
  if (kind === 'checkin') return <CheckinMovesPanel moves={moves} checkinId={checkinId} />;
  if (!group) return null;
  // Who only reads sees what there is.
  if (!canWork) return <WatchList group={group} />;
  if (kind === 'drafts' || kind === 'drafts_check') return <DraftsReviewList group={group} />;
  return isPickKind(kind) ? (
    <ReviewPickList kind={kind} group={group} review={review} />
  ) : (
    <WatchList group={group} />
  );
}

/** Not out of a text, which Escape would take from under the hand, and not while something else is open that it closes. */
function useEscape(onClose: () => void): void {
  // Lets the listener call the newest onClose while the effect keeps its empty dependency list and
  // registers once.
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const listening = new AbortController();
    document.addEventListener(
      'keydown',
      (event) => {
        const { key, target, defaultPrevented } = event;
        // defaultPrevented means that something nearer the target has already used this Escape.
        if (key !== 'Escape' || defaultPrevented) return;
        // closest also finds a field around the target, such as an element inside a
        // contenteditable. Checkboxes and radios hold no text, so Escape still closes the panel
        // from them.
        const isWriting =
          target instanceof Element &&
          target.closest('textarea, select, [contenteditable], input:not([type=checkbox], [type=radio])');
        if (isWriting || document.querySelector('dialog[open], [role=dialog], [role=menu]')) return;
        close();
      },
      { signal: listening.signal },
    );
    return () => listening.abort();
  }, []);
}
