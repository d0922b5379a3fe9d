import { useMutation } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import type { TicketChange } from '#shared/rules/tickets.ts';
import { PRIORITIES, PRIORITY_LABELS, type Priority, STATUS_LABELS } from '#shared/vocabulary/tickets.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useCategories } from '#web/foundation/queries.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket, changeTicket } from '../queries.ts';
import { handOverReasonText } from './hand-over-reasons.ts';
import { InlineSelect } from './inline-select.tsx';
import { PersonOptions, useTakers } from './people-options.tsx';
import style from './status-panel.module.css';
import { WaitingOnSelect } from './waiting-on-select.tsx';

const STATUS_BUTTONS = [
  { status: 'needs_reply', label: () => translate(STATUS_LABELS.needs_reply) },
  { status: 'waiting', label: () => translate('Waiting') },
  { status: 'done', label: () => translate(STATUS_LABELS.done) },
] as const;

/** Where a ticket stands, who has it and how it is filed. Each choice is saved at once. */
export function TicketStatusPanel({ ticket }: { ticket: Ticket }) {
  const { id, status, internal, mailbox, lead, can } = ticket;
  const me = useMe().me.membership?.id;
  const categories = useCategories().data ?? [];
  const takers = useTakers(ticket);
  const { mutate, variables, isPending, error } = useMutation({
    mutationFn: (what: TicketChange) => changeTicket(id, what),
    onSuccess: applyTicket,
  });
  const rememberFocus = useFocusBack(isPending);
  function change(what: TicketChange) {
    rememberFocus();
    mutate(what);
  }
  // What was just chosen already shows while it is saved.
  const saving = isPending ? variables : {};
  const off = !can.discuss || isPending;

  const assignee =
    'assigneeMembershipId' in saving ? saving.assigneeMembershipId : ticket.assignee?.membershipId;
  const category = 'categoryId' in saving ? saving.categoryId : ticket.category?.id;
  const shownStatus = saving.status ?? status;
  const listed = categories.some((one) => one.id === ticket.category?.id);

  return (
    <section
      className={style.panel}
      aria-label={translate('Status, person and priority')}
      aria-busy={isPending || undefined}
    >
      <ErrorNotice error={error} />
      <div role="group" aria-label={translate('Status')} className={controls.segments}>
        {STATUS_BUTTONS.map(({ status: value, label }) => (
          <button
            key={value}
            type="button"
            aria-pressed={shownStatus === value}
            disabled={off}
            onClick={() => change({ status: value })}
          >
            {label()}
          </button>
        ))}
      </div>
      <div className={style.choices}>
        {shownStatus === 'waiting' && (
          <WaitingOnSelect ticket={ticket} saving={saving.waitingOn} disabled={off} onChoose={change} />
        )}
        <InlineSelect
          label={translate('With')}
          value={assignee ?? ''}
          disabled={off}
          hint={
            takers.someLeftOut &&
            translate(
              'Only the people chosen for {mailbox} can be given its tickets. An Owner or Administrator adds people in Settings, Mailboxes.',
              { mailbox: mailbox?.name ?? translate('this mailbox') },
            )
          }
          onChoose={(chosen) => change({ assigneeMembershipId: chosen || null })}
          beside={
            can.discuss &&
            me &&
            assignee !== me && (
              <button
                type="button"
                className={classes(text.link, text.small)}
                disabled={off}
                onClick={() => change({ assigneeMembershipId: me })}
              >
                {translate('Take it')}
              </button>
            )
          }
        >
          <option value="">{translate('Nobody yet')}</option>
          <PersonOptions people={takers.people} current={ticket.assignee} />
        </InlineSelect>
        <InlineSelect
          label={translate('Priority')}
          value={saving.priority ?? ticket.priority}
          disabled={off}
          onChoose={(priority) => change({ priority: priority as Priority })}
        >
          {PRIORITIES.map((priority) => (
            <option key={priority} value={priority}>
              {translate(PRIORITY_LABELS[priority])}
            </option>
          ))}
        </InlineSelect>
        <InlineSelect
          label={translate('Category')}
          value={category ?? ''}
          disabled={off}
          onChoose={(chosen) => change({ categoryId: chosen || null })}
        >
          <option value="">{translate('None')}</option>
          {ticket.category && !listed && <option value={ticket.category.id}>{ticket.category.name}</option>}
          {categories.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </InlineSelect>
      </div>
      {can.discuss && !internal && (
        <button
          type="button"
          className={classes(text.link, text.small, style.spam)}
          disabled={off}
          onClick={() => change({ status: status === 'spam' ? 'needs_reply' : 'spam' })}
        >
          {status === 'spam' ? translate('Not spam') : translate('Mark as spam')}
        </button>
      )}
      {lead && (
        <p className={classes(text.small, text.soft)}>
          {translate('Halvo Qimo passed this chat to the team: {reason}', {
            reason: handOverReasonText(lead.reason),
          })}
          , {formatDateTime(lead.at)}.
        </p>
      )}
    </section>
  );
}

/** Controls are off while a change is saved, which takes the focus from the one in use. It gets it back. */
function useFocusBack(isBusy: boolean): () => void {
  const used = useRef<Element | null>(null);
  useEffect(() => {
    if (isBusy || document.activeElement !== document.body) return;
    if (used.current instanceof HTMLElement) used.current.focus({ preventScroll: true });
    used.current = null;
  }, [isBusy]);
  return () => {
    used.current = document.activeElement;
  };
}
