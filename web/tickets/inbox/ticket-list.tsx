import { keepPreviousData, useInfiniteQuery } from '@tanstack/react-query';
import { type ReactNode, useDeferredValue, useEffect, useRef, useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { TicketListView } from '#shared/vocabulary/tickets.ts';
import { useLeftRow } from '#web/foundation/left-row.ts';
import { ReconnectingNotice } from '#web/foundation/live/live-status.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useMailboxes } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useInSight } from '#web/foundation/ui/use-in-sight.ts';
import { translate } from '#web/foundation/words.ts';
import type { Picked } from '../picking/use-picked-tickets.ts';
import { type TicketListRequest, ticketListQuery } from '../queries.ts';
import { walkTickets } from './row-keys.ts';
import style from './ticket-list.module.css';
import { rowId, TicketRow } from './ticket-row.tsx';
import { useStillRows } from './use-still-rows.ts';

/** The tickets of a view. `isKnown`: false while it is not known yet what to ask for. */
export const useTicketList = (request: TicketListRequest, isKnown: boolean) =>
  useInfiniteQuery({
    ...ticketListQuery(request),
    enabled: isKnown,
    // Most answers come before the eye misses what was there.
    placeholderData: keepPreviousData,
  });

type TicketListProps = {
  list: ReturnType<typeof useTicketList>;
  /** Tells this list from those of other views and filters. */
  listKey: string;
  /** One mailbox alone is shown. */
  isOneMailbox: boolean;
  view: TicketListView;
  picked: Picked | null;
  /** Missing for who may change no ticket. */
  onPick?: (id: string) => void;
  /** Above a list that has tickets. */
  head?: ReactNode;
  /** In place of a list that has none. */
  empty: ReactNode;
};

/** The least height of a row, and of what stands above the first. */
const ROW_PX = 60;
const ABOVE_PX = 160;

const NO_TICKETS: readonly TicketListItem[] = [];
const MIXED_VIEWS: readonly TicketListView[] = ['all', 'automatic', 'spam', 'deleted'];

export function TicketList(props: TicketListProps) {
  const { list, listKey, isOneMailbox, view, picked, onPick, head, empty } = props;
  const { data, error, isPlaceholderData } = list;
  const { data: mailboxes = [] } = useMailboxes();
  const left = useLeftRow();
  const still = useStillRows(data ?? NO_TICKETS, isPlaceholderData ? undefined : listKey);
  // A new list shows what fills the screen first, and the rest right after it. Who comes back to a row finds it at once.
  const wasWaiting = useDeferredValue(!data || isPlaceholderData, true);
  const isWhole = isPlaceholderData || !wasWaiting || left.id !== undefined;
  // A window that shrinks meanwhile, as over a phone's keyboard, takes none of them away.
  const [first] = useState(() => Math.ceil((innerHeight - ABOVE_PX) / ROW_PX));
  if (error && !data) {
    return (
      <div className={style.notes}>
        <ErrorNotice error={error} onRetry={list.refetch} />
      </div>
    );
  }
  if (!data) return <SkeletonRows />;
  if (data.length === 0) return isPlaceholderData ? <SkeletonRows /> : empty;
  const drawn = isWhole ? still.rows : still.rows.slice(0, first);
  return (
    <>
      {isPlaceholderData && <SkeletonRows />}
      <div className={classes(isPlaceholderData && style.leaving)}>
        {/* They keep their place while tickets are picked: no row moves away from the finger. */}
        <div inert={picked !== null} className={classes(style.notes, picked && style.away)}>
          {error ? <Notice kind="warn">{errorText(error)}</Notice> : <ReconnectingNotice />}
          {head}
        </div>
        <ul
          ref={walkTickets}
          aria-label={translate('Tickets')}
          className={classes(panel.rows, style.rows)}
          onPointerDown={still.move}
          onPointerMove={still.move}
          onPointerLeave={still.leave}
        >
          {drawn.map((ticket) => (
            <li key={ticket.id}>
              <TicketRow
                ticket={ticket}
                showsStatus={MIXED_VIEWS.includes(view)}
                mailboxLabel={isOneMailbox ? null : mailboxLabelOf(ticket, mailboxes)}
                isPicked={picked && picked.has(ticket.id)}
                onPick={onPick}
                isLeft={left.id === rowId(ticket.id)}
                onOpen={left.leave}
              />
            </li>
          ))}
        </ul>
        {list.hasNextPage && isWhole && <GoesOn list={list} />}
      </div>
    </>
  );
}

/** More tickets come before somebody has scrolled to the last one. */
function GoesOn({ list }: Pick<TicketListProps, 'list'>) {
  const { isFetching, isFetchingNextPage, isPlaceholderData, isFetchNextPageError, fetchNextPage } = list;
  const end = useRef<HTMLDivElement>(null);
  const isNear = useInSight(end, { ahead: '600px' });
  // What is read just now would be given up.
  const isDue = isNear && !isFetching && !isPlaceholderData && !isFetchNextPageError;
  useEffect(() => {
    if (isDue) void fetchNextPage();
  }, [isDue, fetchNextPage]);
  return (
    <div ref={end} className={style.more}>
      <Button variant="secondary" busy={isFetchingNextPage} onClick={() => void fetchNextPage()}>
        {translate('Show more')}
      </Button>
    </div>
  );
}

/** Null where everything comes to one mailbox. */
export function mailboxLabelOf(
  { mailbox }: Pick<TicketListItem, 'mailbox'>,
  mailboxes: readonly Pick<Mailbox, 'id' | 'name'>[],
): string | null {
  if (!mailbox || mailboxes.length < 2) return null;
  const hasNamesake = mailboxes.some(
    ({ id, name }) => id !== mailbox.id && name.toLowerCase() === mailbox.name.toLowerCase(),
  );
  return (hasNamesake && mailbox.address) || mailbox.name;
}
