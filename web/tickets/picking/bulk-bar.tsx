/*
 * Shows the toolbar for picked tickets and runs what is done with them together. The picked ids
 * are narrowed to tickets still in the list, and that result feeds the count, the buttons and the
 * requests. Restoring and marking done start `useBulkChange` at once. Deleting first passes a
 * confirmation and, where a mailbox still has to be asked about its mail server, a second dialog.
 * A successful change ends the picking, while a failed one leaves the tickets picked for another
 * try.
 */
import { Check, Sparkles, Trash2, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { DELETED_DAYS, TICKETS_AT_ONCE, type TicketListView } from '#shared/vocabulary/tickets.ts';
import { inEnglish } from '#shared/words.ts';
import { useCan } from '#web/foundation/me.tsx';
import { useMailboxes } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { DELETE, MARK_DONE, RESTORE, ticketCountPhrase } from './bulk-actions.ts';
import style from './bulk-bar.module.css';
import { focusSelectButton } from './select-button.tsx';
import { mailboxAskingServerDelete } from './server-delete.ts';
import { ServerDeleteDialog } from './server-delete-dialog.tsx';
import { useBulkChange } from './use-bulk-change.ts';
import type { Picked, Picking } from './use-picked-tickets.ts';

type BulkBarProps = {
  view: TicketListView;
  /** Those in the list. Picked ones that left it do not count. */
  tickets: readonly TicketListItem[];
  picked: Picked;
  actions: Picking['actions'];
  /** Hands the picked ones to the assistant. */
  onAsk?: (ids: readonly string[]) => void;
};

export function BulkBar({ view, tickets, picked, actions, onAsk }: BulkBarProps) {
  const chosen = tickets.filter(({ id }) => picked.has(id));
  // Without the second condition an empty list would count as fully picked, as 0 equals 0, and the
  // button would offer to select none.
  const hasAll = chosen.length === tickets.length && tickets.length > 0;
  const [isAsking, setAsking] = useState(false);
  // The mailbox whose question is open; null keeps that dialog unmounted.
  const [askingMailbox, setAskingMailbox] = useState<Mailbox | null>(null);
  const { data: mailboxes = [] } = useMailboxes();
  const mayManage = useCan()('varno.manage');
  // Runs on success only. After a failure the confirmation stays open if the change was started
  // from there.
  const changing = useBulkChange(() => {
    setAsking(false);
    actions.stop();
  });
  const isBusy = changing.isPending;
  // Blocks the actions without a picked ticket and also during a running change, so a second one
  // cannot start from these buttons.
  const nothing = chosen.length === 0 || isBusy;
  const phrase = ticketCountPhrase(chosen.length);
  const bar = useFocusFromBehind();

  // Called once the deletion is confirmed. It either deletes now or passes on to the mail server
  // question, whose answer then does the deleting.
  function deleteChosen() {
    // Each ticket yields its mailbox if that one must be asked about, or an empty array that
    // `flatMap` drops. The first result is taken: if tickets one and two need no question and
    // three does, it is the mailbox of three. Where several mailboxes would ask, one run asks
    // about the first in list order.
    const [asking] = chosen.flatMap(
      ({ mailbox }) => mailboxAskingServerDelete(mailboxes, mailbox?.id, mayManage) ?? [],
    );
    // The confirmation stays open and busy here until the change has succeeded.
    if (!asking) {
      changing.mutate({ change: DELETE, tickets: chosen });
      return;
    }
    // Closes the confirmation before the next dialog opens, so the two do not stand on top of each
    // other.
    setAsking(false);
    setAskingMailbox(asking);
  }
  return (
    <div ref={bar} role="toolbar" aria-label={translate('Picked tickets')} className={style.bar}>
      <IconButton size="sm" label={translate('Stop selecting')} icon={<X />} onClick={actions.stop} />
      <span role="status" className={style.count}>
        {translate('{count} selected', { count: chosen.length })}
      </span>
      <Button
        variant="ghost"
        size="sm"
        onClick={() => actions.replace(hasAll ? [] : tickets.map(({ id }) => id))}
      >
        {hasAll ? translate('Select none') : translate('Select all')}
      </Button>
      <span className={style.actions}>
        {onAsk && view !== 'deleted' && (
          <Button
            variant="secondary"
            size="sm"
            icon={<Sparkles />}
            aria-label={translate('Ask Halvo Qimo about these')}
            disabled={nothing || chosen.length > TICKETS_AT_ONCE}
            title={
              chosen.length > TICKETS_AT_ONCE
                ? translate('Halvo Qimo takes up to {n} tickets at once.', { n: TICKETS_AT_ONCE })
                : undefined
            }
            onClick={() => onAsk(chosen.map(({ id }) => id))}
          >
            {inEnglish('Halvo Qimo')}
          </Button>
        )}
        {view === 'deleted' ? (
          <Button
            size="sm"
            disabled={nothing}
            busy={isBusy}
            onClick={() => changing.mutate({ change: RESTORE, tickets: chosen })}
          >
            {translate('Restore')}
          </Button>
        ) : (
          <>
            <Button
              variant="secondary"
              size="sm"
              icon={<Trash2 />}
              disabled={nothing}
              onClick={() => setAsking(true)}
            >
              {translate('Delete')}
            </Button>
            {view !== 'done' && (
              <Button
                size="sm"
                icon={<Check />}
                disabled={nothing}
                busy={isBusy && !isAsking}
                onClick={() => changing.mutate({ change: MARK_DONE, tickets: chosen })}
              >
                {translate('Mark done')}
              </Button>
            )}
          </>
        )}
      </span>
      <ConfirmDialog
        open={isAsking}
        title={translate('Delete {tickets}?', { tickets: phrase })}
        text={translate(
          'They leave the inbox and go to Deleted. Anyone on the team can restore them there for {days} days; after that their emails, files and History are erased for good.',
          { days: DELETED_DAYS },
        )}
        confirmLabel={translate('Delete')}
        danger
        busy={isBusy}
        onConfirm={deleteChosen}
        onCancel={() => setAsking(false)}
      />
      {askingMailbox && (
        <ServerDeleteDialog
          mailbox={askingMailbox}
          onDone={(goesOn) => {
            // Closes the question for either answer. When it was cancelled, the tickets are still
            // picked and nothing has been deleted.
            setAskingMailbox(null);
            // Deletes directly and not through `deleteChosen`: after “decide later” the mailbox is
            // still set to ask, and the same question would come up again.
            if (goesOn) changing.mutate({ change: DELETE, tickets: chosen });
          }}
        />
      )}
    </div>
  );
}

/** The bar covers the button that opened it. Whoever pressed that goes on here, and comes back to it. */
function useFocusFromBehind() {
  const ref = useRef<HTMLDivElement>(null);
  // Runs once for each time the bar appears, because of the empty dependency list; the cleanup
  // runs when it goes.
  useEffect(() => {
    // Must be read before the focus is moved below. The body has the focus when no element does,
    // and an inert ancestor means the focused element can no longer be used.
    const before = document.activeElement;
    const isCovered = before === document.body || before?.closest('[inert]');
    // Somebody focused elsewhere is left there, and with no cleanup returned the focus is not
    // moved at the end either.
    if (!isCovered) return undefined;
    // The first button in the bar is the one that stops selecting.
    ref.current?.querySelector('button')?.focus();
    // Put off to a microtask so that the check comes after the removal under way, when it shows
    // whether the focus went down with the bar. If it has meanwhile moved to something usable, it
    // stays there.
    return () =>
      queueMicrotask(() => {
        if (isFocusLost()) focusSelectButton();
      });
  }, []);
  return ref;
}
