/*
 * Lets somebody put one ticket off, by snoozing it or by setting reminders, and lists the
 * reminders so that they can be removed. One chosen time serves both buttons: `send` turns it into
 * a moment with `snoozeTime`, checks it, and hands it as an ISO string to the mutation that was
 * pressed. The mutations are built by `useChange`, which applies the ticket that comes back, shows
 * a toast and clears the message about the time. Errors of the calls stay on the mutations and
 * show in the `ErrorNotice`, apart from that message.
 */
import { useMutation } from '@tanstack/react-query';
import { AlarmClock, Bell, X } from 'lucide-react';
import { useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { dueTime } from '#web/foundation/format.ts';
import { serverNow } from '#web/foundation/server-clock.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { addReminder, applyTicket, removeReminder, snoozeTicket } from '../queries.ts';
import style from './panels.module.css';
import { SNOOZE_CHOICES, SNOOZE_LABELS, type SnoozeChoice, snoozeTime } from './snooze-time.ts';

/** Puts a ticket off until later: for everybody, or with a reminder for oneself. */
export function LaterPanel({ ticket }: { ticket: Ticket }) {
  const { id, status, snoozedUntil, reminders } = ticket;
  const [choice, setChoice] = useState<SnoozeChoice>('tomorrow');
  // Kept when another choice is selected, so going back to 'pick' finds the typed value again.
  const [picked, setPicked] = useState('');
  // Holds what is wrong with the chosen time, found before any request is made. Empty means
  // nothing to tell.
  const [problem, setProblem] = useState('');
  const clear = () => setProblem('');

  // Null ends the snooze. That goes straight to `mutate`, past the checks in `send`, as there is
  // no time to check.
  const snoozing = useChange(
    (until: string | null) => snoozeTicket(id, until),
    (until) =>
      until === null
        ? translate('Back in the inbox')
        : translate('Snoozed until {when}', { when: dueTime(until) }),
    clear,
  );
  const reminding = useChange(
    (at: string) => addReminder(id, at),
    (at) => translate('You’ll be reminded {when}', { when: dueTime(at) }),
    clear,
  );
  const removing = useChange(
    (reminderId: string) => removeReminder(id, reminderId),
    () => translate('Reminder removed'),
    clear,
  );

  // Takes the `mutate` of either snoozing or reminding, so both obey the same rules for a time.
  function send(mutate: (time: string) => void) {
    // Worked out at the press and not when the panel opened: 'today' pressed at 14:00 means 17:00,
    // however long the panel stood there.
    const time = snoozeTime(choice, picked);
    // Null comes only from 'pick', when the field is empty or holds no readable date.
    if (!time) setProblem(translate('Choose a date and time.'));
    else if (time.getTime() <= serverNow()) setProblem(translate('Choose a time in the future.'));
    else mutate(time.toISOString());
  }
  return (
    <section tabIndex={-1} className={style.panel} aria-labelledby="later">
      <h2 id="later">{translate('Later')}</h2>
      {snoozedUntil && (
        <div className={style.snoozed}>
          <p>
            {translate('Snoozed until')} <b>{dueTime(snoozedUntil)}</b>.{' '}
            {translate('It comes back by itself, or sooner if the customer writes.')}
          </p>
          <Button
            size="sm"
            variant="secondary"
            busy={snoozing.isPending}
            onClick={() => snoozing.mutate(null)}
          >
            {translate('Back now')}
          </Button>
        </div>
      )}
      <Select
        label={translate('When')}
        value={choice}
        onChange={({ target }) => {
          // The cast holds because the options are built from `SNOOZE_CHOICES`.
          setChoice(target.value as SnoozeChoice);
          // A message about the earlier choice would no longer fit the new one.
          clear();
        }}
      >
        {SNOOZE_CHOICES.map((value) => (
          <option key={value} value={value}>
            {translate(SNOOZE_LABELS[value])}
          </option>
        ))}
      </Select>
      {choice === 'pick' && (
        <TextField
          type="datetime-local"
          label={translate('Date and time')}
          value={picked}
          onChange={({ target }) => {
            setPicked(target.value);
            clear();
          }}
        />
      )}
      {problem && (
        <p role="alert" className={style.problem}>
          {problem}
        </p>
      )}
      <ErrorNotice error={snoozing.error ?? reminding.error ?? removing.error} />
      <div className={style.actions}>
        {status !== 'done' && status !== 'spam' && (
          <Button
            data-help="snooze-ticket"
            size="sm"
            variant="secondary"
            icon={<AlarmClock />}
            busy={snoozing.isPending}
            onClick={() => send(snoozing.mutate)}
          >
            {translate('Snooze')}
          </Button>
        )}
        <Button
          size="sm"
          variant="secondary"
          icon={<Bell />}
          busy={reminding.isPending}
          onClick={() => send(reminding.mutate)}
        >
          {translate('Remind me')}
        </Button>
      </div>
      <p className={style.hint}>
        {translate(
          'Snooze takes it out of Needs reply until then. A reminder tells only you, on your phone and in My work.',
        )}
      </p>
      {reminders.length > 0 && (
        <ul aria-label={translate('Your reminders')} className={style.list}>
          {reminders.map(({ id: reminderId, at }) => (
            <li key={reminderId}>
              <span>{translate('Reminder {when}', { when: dueTime(at) })}</span>
              <IconButton
                size="sm"
                label={translate('Remove the reminder {when}', { when: dueTime(at) })}
                icon={<X />}
                disabled={removing.isPending}
                onClick={() => removing.mutate(reminderId)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

function useChange<Input>(
  send: (input: Input) => Promise<Ticket>,
  told: (input: Input) => string,
  then: () => void,
) {
  const toast = useToast();
  return useMutation({
    mutationFn: send,
    // The mutation stays pending until this promise settles, so the button is busy while the
    // ticket is being applied. The toast waits for that as well, and a rejection from
    // `applyTicket` ends up as the mutation's error with no toast.
    onSuccess: async (ticket, input) => {
      await applyTicket(ticket);
      toast(told(input));
      then();
    },
  });
}
