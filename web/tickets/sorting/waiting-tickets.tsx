/*
 * Offers to hand out the unassigned tickets that were there before sharing began. A first
 * component decides from the ticket count and the mailbox settings whether the section is shown at
 * all; the second holds the chosen day and whether the question is open. The day becomes an
 * instant called `since`, and that one value goes into both the count and the sharing request, so
 * the number asked about and the tickets shared follow the same limit. The button opens a
 * confirmation, and the mutation runs from there. Success closes it and shows a toast, while a
 * failure leaves it open with the error inside.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { SharedOut } from '#shared/records/tickets.ts';
import { dateKey } from '#web/foundation/compose/local-times.ts';
import { formatLongDate } from '#web/foundation/format.ts';
import { useMailboxes, useTicketCounts } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { shareUnassigned, useWaitingUnassigned } from './queries.ts';
import style from './sorting.module.css';

/** Shares out what waits with nobody. `isShared`: new tickets of the whole organization go round its team. */
export function WaitingTickets({ isShared }: { isShared: boolean }) {
  // Until the counts have loaded this is 0, so the section stays away instead of flashing up and
  // going again.
  const unassigned = useTicketCounts().data?.unassigned ?? 0;
  const { data: mailboxes = [] } = useMailboxes();
  // Somebody must be able to receive a ticket: either the organization shares as a whole, or at
  // least one mailbox hands its tickets out evenly or to one person.
  const hasTakers =
    isShared || mailboxes.some(({ assignment: { mode } }) => mode === 'share_evenly' || mode === 'one');
  // The counting query and the form state live in the inner component, so nothing is counted for
  // people who have nothing to share. Once the count drops to 0 it unmounts, and the chosen day
  // goes with it.
  return unassigned > 0 && hasTakers ? <WaitingTicketsNow /> : null;
}

function WaitingTicketsNow() {
  const toast = useToast();
  // Worked out once, on mount, so the latest day that can be picked does not move between renders.
  const [today] = useState(() => dateKey(new Date()));
  const [day, setDay] = useState('');
  const [isAsking, setAsking] = useState(false);
  // The beginning of that day, by the person's own clock.
  const start = day ? new Date(`${day}T00:00`) : null;
  // A day without a zone is read as local time, and the request wants UTC: midnight one hour ahead
  // of UTC becomes 23:00Z of the day before. The NaN check comes first because `toISOString`
  // throws on an invalid date. Null means no limit.
  const since = start && !Number.isNaN(start.getTime()) ? start.toISOString() : null;
  const { data, error, isPending } = useWaitingUnassigned(since);
  const waiting = data?.waiting ?? 0;
  const sharing = useMutation({
    mutationFn: () => shareUnassigned(since),
    // The answer, not the earlier count, feeds the toast, since some tickets may be left over.
    onSuccess: (shared) => {
      setAsking(false);
      toast(sharedText(shared));
    },
  });
  // Brings its own leading space, so the sentences below can write `{when}` straight after a word
  // and still read well when it is empty.
  const when = since
    ? ` ${translate('that arrived on or after {date}', { date: formatLongDate(since) })}`
    : '';
  return (
    <section className={style.part} aria-labelledby="tickets-already-waiting">
      <h3 id="tickets-already-waiting">{translate('Tickets already waiting')}</h3>
      <p>
        {translate(
          'Sharing only hands out new tickets by itself. You can also share out the ones in Needs reply that nobody has yet.',
        )}
      </p>
      <TextField
        type="date"
        optional
        label={translate('Only those that arrived from')}
        hint={translate(
          'Older mail may already have been answered before you used Halvo Varno. Choose the day you started, and anything before it is left alone.',
        )}
        max={today}
        value={day}
        onChange={({ target }) => setDay(target.value)}
      />
      <ErrorNotice error={error} />
      <p aria-live="polite">{isPending ? translate('Counting…') : waitingText(waiting, when)}</p>
      <Button
        variant="secondary"
        className={style.start}
        disabled={waiting === 0}
        onClick={() => {
          // A failed attempt keeps its error in the mutation. Without this, the old error would
          // greet the person when the question opens again.
          sharing.reset();
          setAsking(true);
        }}
      >
        {waiting === 1 ? translate('Share it out now') : translate('Share them out now')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={
          waiting === 1
            ? translate('Share out 1 unassigned ticket?')
            : translate('Share out {n} unassigned tickets?', { n: waiting })
        }
        text={
          <>
            <ErrorNotice error={sharing.error} />
            <p>
              {translate(
                'Oldest first, each goes where a new ticket from its mailbox would go: shared evenly, or to the mailbox’s one person. Each person is told about the tickets they get.',
              )}
              {since && ` ${translate('Tickets that arrived before the date you chose stay as they are.')}`}
            </p>
          </>
        }
        confirmLabel={translate('Share them out')}
        busy={sharing.isPending}
        onConfirm={() => sharing.mutate()}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}

/**
 * `when` is empty or starts with a space: 3 and '' give "3 tickets with nobody on them."
 */
function waitingText(n: number, when: string): string {
  if (n === 0) return translate('No unassigned tickets{when}.', { when });
  if (n === 1) return translate('1 ticket{when} with nobody on it.', { when });
  return translate('{n} tickets{when} with nobody on them.', { n, when });
}

/**
 * With 4 shared and 2 left it reads "Shared out 4 tickets; 2 left, their mailbox gives new tickets
 * to nobody". With none left, the first half stands alone.
 */
function sharedText({ shared, left }: SharedOut): string {
  const done =
    shared === 1 ? translate('Shared out 1 ticket') : translate('Shared out {n} tickets', { n: shared });
  if (left === 0) return done;
  return translate('{done}; {left} left, their mailbox gives new tickets to nobody', { done, left });
}
