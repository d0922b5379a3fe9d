/*
 * Draws the review page: urgent tickets, tabs with one row per kind of thing to decide, and a
 * panel for the row that is open. Scope, tab and open row are read from the address and changed
 * only by writing to it. The review, the habits and the check-ins are turned into rows, and the
 * tab counts and the open row follow from those. The review is fetched for one scope at a time,
 * while habits and check-in moves join only in the team scope and only for people with the right
 * permission or role.
 */
import { ChevronRight, CircleAlert, RefreshCw, Settings2 } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { Link, useSearchParams } from 'react-router';
import type { ReviewException } from '#shared/records/qimo-reviews.ts';
import { CHECKIN_ROLES } from '#shared/vocabulary/qimo-reviews.ts';
import { inEnglish } from '#shared/words.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { Button, IconButton, iconButtonLook } from '#web/foundation/ui/button.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { Loading, Spinner } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { walkRows } from '#web/foundation/ui/walk-rows.ts';
import { translate, translateSaid, withCommas, withDots } from '#web/foundation/words.ts';
import { useHabits } from '../asks/queries.ts';
import { CheckinCard } from '../checkins/checkin-card.tsx';
import { refreshReview, type Scope, useCheckins, useQimoReview } from './queries.ts';
import style from './review.module.css';
import { ReviewPanel } from './review-panel.tsx';
import {
  buildReviewRows,
  countOf,
  countRows,
  countsText,
  isOpenMove,
  type ReviewRow,
  reviewRowReason,
  reviewViews,
  rowAction,
  rowTitle,
} from './review-rows.ts';
import { TicketLink } from './ticket-link.tsx';

/**
 * Closing the panel finds the row's button by this id, so the rows and the close handler must
 * agree on it.
 */
const rowId = (kind: string) => `review-${kind}`;

/** What Halvo Qimo prepared or noticed, and what waits: one row for each kind, and one panel beside them. */
export function QimoReviewPage() {
  const { scope, view, open, change } = usePlace();
  const isTeam = scope === 'team';
  const canManage = useCan()('varno.manage');
  const isInCharge = useIsInCharge();
  const { data: review, error, isPending, dataUpdatedAt, refetch, isFetching } = useQimoReview(scope);
  const habits = useHabits(isTeam && canManage).data?.offers ?? [];
  const checkins = useCheckins(isTeam && isInCharge).data?.checkins ?? [];
  // The condition stands here again although the query above already has it. A query that is
  // switched off can still hand back what it has in its cache, so after a change from Team to Mine
  // old data would otherwise slip into the rows.
  const offers = isTeam && canManage ? habits : [];
  // Only a check-in that is ready counts, the first one in the list. One that is still being
  // written adds no moves.
  const checkin = isTeam && isInCharge ? checkins.find(({ status }) => status === 'ready') : undefined;
  // Without a ready check-in there are no moves, and the panel gets an empty id for it.
  const moves = checkin?.moves.filter(isOpenMove) ?? [];
  const rows = buildReviewRows(review, offers.length, moves.length);
  const counts = countRows(rows);
  // Looks through the rows of all tabs, so an address that names an open row shows its panel
  // whichever tab is chosen.
  const opened = useOpenRow(rows, scope, open);
  const refreshing = useAction(refreshReview);

  // Runs when the panel is closed from inside. The focus would be lost with the panel, so it goes
  // back to the row that opened it, one frame later, when the panel has had time to go.
  const close = () => {
    change({ open: null });
    requestAnimationFrame(() => document.getElementById(rowId(open ?? ''))?.focus());
  };
  // Checking review here as well lets the panel take it as present further down.
  const isOpen = opened !== undefined && review !== undefined;
  return (
    <div className={classes(style.page, isOpen && style.withPanel)}>
      <div className={style.top}>
        <PageHead
          title={inEnglish('Halvo Qimo')}
          lead={
            <span role="status">
              {isPending ? (
                translate('Looking at your inbox…')
              ) : (
                <Summary counts={review ? countsText(counts) : ''} scope={scope} readAt={dataUpdatedAt} />
              )}
            </span>
          }
          actions={
            <>
              <div role="group" aria-label={translate('Whose tickets')} className={controls.segments}>
                <button
                  type="button"
                  aria-pressed={isTeam}
                  onClick={() => change({ scope: null, open: null })}
                >
                  {translate('Team')}
                </button>
                <button
                  type="button"
                  aria-pressed={!isTeam}
                  onClick={() => change({ scope: 'mine', open: null })}
                >
                  {translate('Mine')}
                </button>
              </div>
              <IconButton
                label={translate('Refresh')}
                aria-busy={refreshing.isPending || undefined}
                icon={refreshing.isPending ? <Spinner /> : <RefreshCw />}
                onClick={() => refreshing.mutate()}
              />
              <Link
                to="/app/ketto-ai/settings"
                aria-label={translate('Halvo Qimo settings')}
                title={translate('Halvo Qimo settings')}
                className={iconButtonLook()}
              >
                <Settings2 />
              </Link>
            </>
          }
        />
      </div>
      <div className={style.list}>
        {review ? (
          <div className={style.parts}>
            <UrgentTickets exceptions={review.exceptions} />
            <Tabs
              label={translate('Halvo Qimo review')}
              value={view}
              onChange={(chosen) => change({ view: chosen === 'ready' ? null : chosen, open: null })}
              tabs={reviewViews.map((one) => ({
                value: one.view,
                label: translate(one.label),
                count: countOf(counts[one.view]),
                name: withCommas([translate(one.label), itemsText(counts[one.view])]),
              }))}
            />
            <Rows
              rows={rows.filter((row) => row.view === view)}
              view={view}
              open={opened?.kind ?? null}
              onOpen={(kind) => change({ open: kind === opened?.kind ? null : kind })}
            />
            {isInCharge && (
              <section tabIndex={-1} className={classes(panel.panel, style.recap)}>
                <Fold title={<h2>{translate('Weekly recap')}</h2>}>
                  <CheckinCard />
                </Fold>
              </section>
            )}
          </div>
        ) : (
          <>
            <ErrorNotice error={error} />
            {error ? (
              <Button
                variant="secondary"
                className={style.again}
                busy={isFetching}
                onClick={() => void refetch()}
              >
                {translate('Try again')}
              </Button>
            ) : (
              <Loading label={translate('Looking at your inbox…')} />
            )}
          </>
        )}
      </div>
      {isOpen && (
        <ReviewPanel
          key={`${scope} ${opened.kind}`}
          row={opened}
          review={review}
          offers={offers}
          moves={moves}
          checkinId={checkin?.id ?? ''}
          onClose={close}
        />
      )}
    </div>
  );
}

/** All of the page's state stands in its address, so that news lead to what they tell of. */
function usePlace() {
  const [search, setSearch] = useSearchParams();
  const scope: Scope = search.get('scope') === 'mine' ? 'mine' : 'team';
  // Only names found in reviewViews are taken, and anything else in the address falls back to
  // ready. As the default, ready is not written out: choosing that tab removes the parameter.
  const view = reviewViews.find((one) => one.view === search.get('view'))?.view ?? 'ready';
  return {
    scope,
    view,
    open: search.get('open'),
    // Changes only the names it is given. Null removes a parameter, and those not named stay. From
    // scope=mine, view=x and open=spam, a press on Team gives null for scope and open and leaves
    // view=x. The entry in the history is replaced, so Back leaves the page and does not step
    // through tabs and panels.
    change: (place: Partial<Record<'scope' | 'view' | 'open', string | null>>) =>
      setSearch(
        (before) => {
          // Worked on as a copy, so the parameters handed in stay as they were.
          const after = new URLSearchParams(before);
          for (const [name, value] of Object.entries(place)) {
            if (value === null) after.delete(name);
            else after.set(name, value);
          }
          return after;
        },
        { replace: true },
      ),
  };
}

const useIsInCharge = (): boolean => {
  // Somebody without a membership has no role and is therefore not in charge.
  const role = useMe().me.membership?.role;
  return role !== undefined && CHECKIN_ROLES.includes(role);
};

/**
 * The row whose panel is open. A list of tickets stays open until somebody closes it, also when its last one is done: the way to
 * take that back stands there.
 */
function useOpenRow(rows: readonly ReviewRow[], scope: Scope, open: string | null): ReviewRow | undefined {
  // The live row is preferred whenever there is one, so counts and items in the panel follow each
  // new reading of the review.
  const row = rows.find(({ kind }) => kind === open);
  const [last, setLast] = useState<{ scope: Scope; row: ReviewRow } | null>(null);
  const isLast = last?.scope === scope && last.row.kind === open;
  // State is set during the render on purpose: React then draws again at once with the new value.
  // The isLast check ends this after one round, and without it the render would loop. Only rows
  // with a group of tickets are remembered, and another list or scope takes the place of the one
  // before.
  if (row?.group && !isLast) setLast({ scope, row });
  // Once closed, the list is forgotten. The same address opened later, with its row gone, shows no
  // panel.
  if (!open && last) setLast(null);
  // From here on the row is gone but its list was open. A kind that was never seen in this scope
  // ends here with undefined, as does a row without tickets.
  if (row || !isLast || !last.row.group) return row;
  const { kind } = last.row.group;
  // Stands in for the missing row with nothing left in it. Say spam had three tickets and all were
  // moved: the next reading has no spam row, and this gives one with count 0 and no items. Scope
  // and kind are the same, so the panel's key is too. The panel is not mounted anew, and the
  // outcome with its Undo survives inside.
  return { ...last.row, count: 0, more: false, group: { kind, items: [], more: false, rules: [] } };
}

function Summary({ counts, scope, readAt }: { counts: string; scope: Scope; readAt: number }) {
  // The hook has to run on each render, also before anything was read. readAt is then 0, which
  // still makes a valid date, and the check below leaves the time out.
  const time = useAgoText(new Date(readAt).toISOString());
  const whose =
    scope === 'team' ? translate('everyone’s tickets you can see') : translate('tickets with you');
  return withDots([counts, withCommas([whose, readAt > 0 && translate('as of {time}', { time })])]);
}

/**
 * Becomes part of the tab's spoken name, so that the bare count beside the label is read out with
 * a noun.
 */
const itemsText = (counted: { count: number; more: boolean }) =>
  counted.count === 1 ? translate('1 item') : translate('{n} items', { n: countOf(counted) });

/**
 * The comparison gives false for an empty list, which React draws as nothing. The bare length
 * would put a 0 on the page.
 */
const UrgentTickets = ({ exceptions }: { exceptions: readonly ReviewException[] }) =>
  exceptions.length > 0 && (
    <section aria-labelledby="review-urgent" className={panel.panel}>
      <header className={panel.head}>
        <CircleAlert className={style.urgent} />
        <h2 id="review-urgent">{translate('Needs attention now')}</h2>
      </header>
      <ul className={classes(panel.rows, style.rows)}>
        {exceptions.map(({ item: { ticket, reason } }) => (
          <li key={ticket.id}>
            <TicketLink ticket={ticket} place="urgent" title={translateSaid(reason)}>
              #{ticket.number} <bdi>{ticket.subject}</bdi>
            </TicketLink>
          </li>
        ))}
      </ul>
    </section>
  );

type RowsProps = {
  rows: readonly ReviewRow[];
  view: string;
  open: string | null;
  onOpen: (kind: string) => void;
};

/**
 * The rows of one tab, or that tab's own text when there are none. The ids of the panel and its
 * tab are made from the view, so they change along with it.
 */
function Rows({ rows, view, open, onOpen }: RowsProps) {
  const list = useRef<HTMLUListElement>(null);
  // Read from the page at each key press, so it matches the rows as they now stand. Only buttons
  // directly inside a list item count.
  const buttons = () => [...(list.current?.querySelectorAll<HTMLElement>('li > button') ?? [])];
  function moveByKey(event: KeyboardEvent) {
    const all = buttons();
    // Home and End pick the first and last button, and any other key finds nothing here and goes
    // to walkRows. The same happens when the key was pressed on something that is not a row's
    // button.
    const edge = { Home: all[0], End: all.at(-1) }[event.key];
    if (!edge || !all.some((button) => button === event.target)) {
      walkRows(event, all);
      return;
    }
    // Otherwise the browser would also scroll the page to its start or end.
    event.preventDefault();
    edge.focus();
  }
  const empty = reviewViews.find((one) => one.view === view)?.empty;
  return (
    <div role="tabpanel" id={`panel-${view}`} aria-labelledby={`tab-${view}`} className={panel.panel}>
      {rows.length === 0 ? (
        <p className={style.empty}>{empty && translate(empty)}</p>
      ) : (
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- its buttons take the keys
        <ul ref={list} className={classes(panel.rows, style.rows)} onKeyDown={moveByKey}>
          {rows.map((row) => (
            <li key={row.kind}>
              <button
                type="button"
                id={rowId(row.kind)}
                aria-expanded={row.kind === open}
                className={classes(panel.row, style.row)}
                onClick={() => onOpen(row.kind)}
              >
                <span className={panel.text}>
                  <b>{rowTitle(row)}</b>
                  <small title={reviewRowReason(row)}>{reviewRowReason(row)}</small>
                </span>
                <span className={classes(text.link, text.small, style.action)}>{rowAction(row)}</span>
                <ChevronRight className="icon-flip" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
