/*
 * Shows a waiting reply with its time, words and files, and lets the person undo it, send it at
 * once or, if it is scheduled, move it. useSecondsLeft drives the display: its number picks the
 * wording in whenText and locks the buttons at zero. The three mutations come from useHoldActions,
 * and undoing and sending block one another while either is under way. Moving goes through the
 * dialog, which stays open with its error until a new time is saved.
 */
import { Clock, Mail, Undo2 } from 'lucide-react';
import { useState } from 'react';
import type { TicketHold } from '#shared/records/messages.ts';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { dueTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { type HoldProps, hasGone, useHoldActions } from '../holds/use-hold-actions.ts';
import { useSecondsLeft } from '../holds/use-seconds-left.ts';
import style from './hold-card.module.css';

/**
 * The hold with id h gets the element id hold-h. Code that looks for the card on the page must
 * build the id here, too.
 */
export const holdElementId = (id: string): string => `hold-${id}`;

/** A reply that waits to be sent: one's own or a colleague's. */
export function HoldCard(props: HoldProps) {
  const { hold } = props;
  const { scheduled, mine, by, cc } = hold;
  // Null means that nothing is counted down; otherwise it is the number of seconds, with 0 once
  // the reply is due.
  const secs = useSecondsLeft(hold, props.ticketId);
  const { undoing, sending, moving } = useHoldActions(props);
  const [isMoving, setMoving] = useState(false);
  // Null is not 0, so a reply without a countdown keeps Cancel and Send now enabled.
  const isDue = secs === 0;
  // One notice serves both actions, and a failed undo comes first. Errors that hasGone recognises
  // are left out of the card below.
  const error = undoing.error ?? sending.error;
  return (
    <section
      id={holdElementId(hold.id)}
      aria-label={translate('Reply waiting to be sent')}
      className={classes(panel.panel, style.card)}
    >
      <header>
        {scheduled ? <Clock /> : <Mail />}
        <div>
          <p className={style.when}>{whenText(hold, secs)}</p>
          {!mine && (
            <p className={text.small}>
              {translate('Written by {name}', { name: by?.name ?? translate('Former member') })}
            </p>
          )}
          {cc.length > 0 && <p className={text.small}>{translate('Cc {list}', { list: withCommas(cc) })}</p>}
        </div>
      </header>
      <p dir="auto" className={style.words}>
        {hold.text}
        {hold.signature && <span>{`\n\n--\n${hold.signature}`}</span>}
      </p>
      <MessageFiles files={hold.files} />
      {!hasGone(error) && <ErrorNotice error={error} />}
      <footer>
        {scheduled && (
          <Button
            variant="secondary"
            size="sm"
            icon={<Clock />}
            disabled={undoing.isPending || sending.isPending}
            onClick={() => {
              // Without the reset, the dialog would open with the error of an earlier failed
              // attempt.
              moving.reset();
              setMoving(true);
            }}
          >
            {translate('Change time')}
          </Button>
        )}
        <Button
          variant="secondary"
          size="sm"
          icon={!scheduled && <Undo2 className="icon-flip" />}
          busy={undoing.isPending}
          disabled={isDue || sending.isPending}
          onClick={() => undoing.mutate()}
        >
          {scheduled ? translate('Cancel') : translate('Undo')}
        </Button>
        <Button
          variant="ghost"
          size="sm"
          busy={sending.isPending}
          disabled={isDue || undoing.isPending}
          onClick={() => sending.mutate()}
        >
          {translate('Send now')}
        </Button>
      </footer>
      <SendLaterDialog
        open={isMoving}
        title={translate('Change time')}
        at={hold.sendAt}
        confirmLabel={translate('Save')}
        busy={moving.isPending}
        error={moving.error}
        onClose={() => setMoving(false)}
        onChoose={(time) => moving.mutate(time, { onSuccess: () => setMoving(false) })}
      />
    </section>
  );
}

/**
 * Null has to be ruled out first, because null > 0 is false and would end in the wording for
 * “now”. With 3 the text ends in “in 3 s”, with 0 in “now…”.
 */
function whenText({ to, sendAt }: TicketHold, secs: number | null): string {
  if (secs === null) return translate('Scheduled for {when}', { when: dueTime(sendAt) });
  return secs > 0
    ? translate('Sending to {to} in {secs} s', { to, secs })
    : translate('Sending to {to} now…', { to });
}
