/*
 * Shows one check-in according to its status: a progress line while it is written, its problem if
 * it failed, else its title, summary and open moves. Each move can lead to its ticket, to a reply
 * draft or to being dismissed. Dismissing waits for the server and shows errors, while marking a
 * move as done happens on the side, since the person is already on the way to the ticket.
 */
import { useMutation } from '@tanstack/react-query';
import { Link, useNavigate } from 'react-router';
import type { CheckinMove, QimoCheckin } from '#shared/records/qimo-reviews.ts';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateLines, translateSaid } from '#web/foundation/words.ts';
import { useTicketHelp } from '../public/ticket-help.ts';
import { settleMove } from '../review/queries.ts';
import { isOpenMove } from '../review/review-rows.ts';
import style from './checkins.module.css';

type CheckinProps = {
  /**
   * CheckinMoves takes the same props through Required, so the default for `short` is set in one
   * place, in CheckinBody.
   */
  checkin: QimoCheckin;
  /** With the first moves alone. */
  short?: boolean;
};

export function CheckinBody({ checkin, short = false }: CheckinProps) {
  const { status, trigger, problem, title, summary, sample } = checkin;
  // A problem can be there while the writing still goes on; it is then shown below the progress
  // line, and does not replace it.
  if (status === 'writing') {
    const what = trigger === 'weekly' ? translate('this week’s check-in') : translate('a check-in');
    return (
      <div role="status" className={style.body}>
        <p className={style.writing}>
          <Spinner />
          {translate('Halvo Qimo is writing {what}…', { what })}
        </p>
        {problem && <p className={text.muted}>{translateSaid(problem)}</p>}
      </div>
    );
  }
  // Title, summary and moves are left out for a failed check-in.
  if (status === 'failed') return <p className={text.muted}>{translateSaid(problem ?? '')}</p>;
  return (
    <div className={style.body}>
      <p>
        <b dir="auto">{translateSaid(title)}</b>{' '}
        {sample && <Badge tone="peach">{translate('Sample, not about your inbox')}</Badge>}
      </p>
      <p dir="auto" className={style.summary}>
        {translateLines(summary)}
      </p>
      <CheckinMoves checkin={checkin} short={short} />
    </div>
  );
}

/**
 * How many open moves a short check-in lists before it links to the rest.
 */
const MOST_SHORT = 3;

function CheckinMoves({ checkin: { id, moves }, short }: Required<CheckinProps>) {
  // Settled moves are taken out before the cut, so that later ones move up as the first get done.
  const open = moves.filter(isOpenMove);
  const shown = short ? open.slice(0, MOST_SHORT) : open;
  // With 5 open moves, a short list shows 3 and links to "2 more". In full, both lengths are the
  // same, so this is 0 and there is no link.
  const more = open.length - shown.length;
  // Tells apart a check-in whose moves are all settled from one that had none to begin with.
  if (open.length === 0) {
    return (
      <p className={text.muted}>
        {moves.length > 0
          ? translate('All suggestions done or dismissed.')
          : translate('No suggestions this time.')}
      </p>
    );
  }
  return (
    <>
      <ol className={style.moves}>
        {shown.map((move) => (
          <Move key={move.id} checkinId={id} move={move} />
        ))}
      </ol>
      {more > 0 && (
        <Link to="/app/ketto-ai?view=decide&open=checkin" className={text.link}>
          {translate('{n} more on the Halvo Qimo page', { n: more })}
        </Link>
      )}
    </>
  );
}

function Move({ checkinId, move }: { checkinId: string; move: CheckinMove }) {
  const { id, kind, text: said, ticket } = move;
  const words = translateSaid(said);
  // Without this permission a person can still open the ticket, but can neither draft nor dismiss,
  // and opening settles nothing.
  const canWork = useCan()('ticket.work');
  const navigate = useNavigate();
  // Goes through a mutation because the person stays here: the button shows that it is busy, and a
  // failure appears below the move. `settle` drops its failures instead, which leaves the move
  // open at worst.
  const dismissing = useMutation({ mutationFn: () => settleMove(checkinId, id, 'dismissed') });
  // Whoever goes there does not wait for it.
  const settle = () => void (canWork && settleMove(checkinId, id, 'done').catch(() => {}));
  // Used only by buttons that are drawn when the move has a ticket; the question mark is there for
  // the type.
  const open = () => void navigate(`/app/tickets/${ticket?.id}`);
  return (
    <li>
      <p dir="auto">{words}</p>
      {ticket && (
        <p className={text.muted}>
          #{ticket.number} <bdi>{ticket.subject}</bdi>
        </p>
      )}
      <div className={style.buttons}>
        {ticket && kind === 'reply' && canWork && (
          <DraftButton ticketId={ticket.id} onDrafted={settle} onOpen={open} />
        )}
        {ticket && (
          <Button
            size="sm"
            variant="secondary"
            onClick={() => {
              // Settling is started first but not awaited, so a slow or failed request does not
              // hold up the way to the ticket.
              settle();
              open();
            }}
          >
            {translate('Open')}
          </Button>
        )}
        {canWork && (
          <Button
            size="sm"
            variant="ghost"
            busy={dismissing.isPending}
            aria-label={translate('Dismiss: {text}', { text: words })}
            onClick={() => dismissing.mutate()}
          >
            {translate('Dismiss')}
          </Button>
        )}
      </div>
      <ErrorNotice error={dismissing.error} />
    </li>
  );
}

type DraftButtonProps = {
  ticketId: string;
  /**
   * Settles the move once the draft exists, apart from whether the ticket gets opened.
   */
  onDrafted: () => void;
  /** Shows the draft, unless the person went elsewhere while it was written. */
  onOpen: () => void;
};

function DraftButton({ ticketId, onDrafted, onOpen }: DraftButtonProps) {
  const toast = useToast();
  // The toast and the settling belong to the draft itself, so they are given to the hook and not
  // to the single call below.
  const drafting = useTicketHelp(ticketId, () => {
    toast(translate('Draft ready on the ticket. Check it before sending.'));
    onDrafted();
  });
  // `onOpen` is passed to `mutate` itself. TanStack Query skips such callbacks once the component
  // is gone, so somebody who has moved on is not pulled over to the ticket. Passed to the hook
  // along with the toast, it would lose that tie to the single call.
  return (
    <>
      <Button
        size="sm"
        variant="secondary"
        busy={drafting.isPending}
        onClick={() => drafting.mutate({ task: 'draft_reply' }, { onSuccess: onOpen })}
      >
        {translate('Draft a reply')}
      </Button>
      <ErrorNotice error={drafting.error} />
    </>
  );
}
