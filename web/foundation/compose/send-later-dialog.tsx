/*
 * Lets a person choose when a message goes, from quick times or a date field, and change its text
 * where one is passed in. Both ways of choosing end in one `time` state, which is checked against
 * the server-based clock when it is chosen and again on confirming. `onChoose` then gets the time
 * as an ISO string. The dialog does not close itself after that: the parent does so through
 * `open`, and can show `busy` or an `error` until then.
 */
import { Clock } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { rightNow } from '../server-clock.ts';
import { ownTimeZone } from '../time-zones.ts';
import { useAskToLeave } from '../ui/ask-to-leave.tsx';
import { Button } from '../ui/button.tsx';
import { Drawer } from '../ui/dialogs.tsx';
import { TextArea, TextField } from '../ui/fields.tsx';
import { ErrorNotice } from '../ui/notice.tsx';
import { translate } from '../words.ts';
import { dateTimeInputValue } from './local-times.ts';
import { isValidScheduleTime, quickSendTimes, scheduleBounds } from './schedule-times.ts';
import style from './send-later-dialog.module.css';

type SendLaterProps = {
  onClose: () => void;
  title?: string;
  /** A message that can be changed too. */
  text?: string;
  /** The time to start from. */
  at?: string;
  busy?: boolean;
  error?: unknown;
  confirmLabel?: string;
  /** `text`: the message, where there is one to change. */
  onChoose: (sendAt: string, text?: string) => void;
  /** Stands under the time. */
  children?: ReactNode;
};

/** Asks when to send. It has a form of its own, so it stands beside the composer's, not in it. */
export function SendLaterDialog({ open, ...dialog }: SendLaterProps & { open: boolean }) {
  // The inner dialog is mounted anew at each opening, so its time, message and starting moment
  // never come from an earlier one.
  return open ? <OpenDialog {...dialog} /> : null;
}

function OpenDialog({
  onClose,
  title = translate('Send later'),
  text,
  at,
  busy = false,
  error,
  confirmLabel = translate('Schedule'),
  onChoose,
  children,
}: SendLaterProps) {
  // The submit button stands in the drawer's footer, outside the form, and is tied to it by this
  // id.
  const formId = useId();
  // Fixed for as long as the dialog is open, so the quick times do not shift under the person's
  // finger and the chosen one stays marked as pressed.
  const [opened] = useState(rightNow);
  // The moment that validity is judged by. It moves on a choice or an attempt to confirm, not by
  // itself, so a time can run out without the screen showing it.
  const [now, setNow] = useState(opened);
  // A date, not the text of the field: when the clocks go back, one text stands for two times.
  const [time, setTime] = useState(() => (at ? atWholeMinute(new Date(at)) : null));
  const [message, setMessage] = useState(text ?? '');
  // Without a `text` prop there is no message to check here. An empty string does count as a
  // message, and has to be filled in.
  const isWritten = text === undefined || message.trim() !== '';
  const isValid = time !== null && isValidScheduleTime(time, now);
  const { earliest, latest } = scheduleBounds(opened);

  function choose(next: Date | null) {
    setTime(next);
    setNow(rightNow());
  }
  function confirm() {
    // Read afresh, since the dialog may have been open for minutes. Storing it also makes the
    // error appear if the time has run out meanwhile; the check below uses the local value because
    // the state changes with the next render.
    const pressed = rightNow();
    setNow(pressed);
    if (!time || !isWritten || !isValidScheduleTime(time, pressed)) return;
    // The undefined second argument tells the parent that there was no message to change, as
    // opposed to one left as it was.
    onChoose(time.toISOString(), text === undefined ? undefined : message.trim());
  }
  const leaving = useAskToLeave({
    isChanged: message !== (text ?? ''),
    text: translate('What you changed in this message is lost.'),
    onLeave: onClose,
  });
  // While the parent is busy, closing does nothing. Otherwise it goes through the question about
  // lost changes, not straight to `onClose`.
  const close = () => !busy && leaving.close();

  return (
    <Drawer
      open
      onClose={close}
      title={title}
      footer={
        <>
          <Button type="submit" form={formId} icon={<Clock />} busy={busy} disabled={!isValid || !isWritten}>
            {confirmLabel}
          </Button>
          <Button variant="secondary" disabled={busy} onClick={close}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className={style.form}
        noValidate
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load a page.
          event.preventDefault();
          confirm();
        }}
      >
        {text !== undefined && (
          <TextArea
            label={translate('Message')}
            rows={4}
            maxLength={MESSAGE_TEXT_LIMIT}
            readOnly={busy}
            value={message}
            onChange={(event) => setMessage(event.target.value)}
          />
        )}
        <fieldset className={style.quick} aria-label={translate('Quick times')}>
          {quickSendTimes(opened).map((quick) => {
            // The field holds no seconds, so 10:00:40 becomes 10:00:00. Both sides of the
            // comparison below are whole minutes, so a quick time also shows as pressed when the
            // same moment was picked in the field.
            const quickTime = atWholeMinute(quick.at);
            return (
              <Button
                key={quick.label}
                variant="secondary"
                aria-pressed={quickTime.getTime() === time?.getTime()}
                onClick={() => choose(quickTime)}
              >
                {quick.label}
              </Button>
            );
          })}
        </fieldset>
        <TextField
          type="datetime-local"
          label={translate('Or pick a date and time')}
          min={dateTimeInputValue(earliest)}
          max={dateTimeInputValue(latest)}
          value={time ? dateTimeInputValue(time) : ''}
          onChange={({ target }) => choose(target.value ? new Date(target.value) : null)}
          hint={timeZoneText()}
          error={
            time &&
            isWritten &&
            !isValid && (
              <span role="alert">{translate('Choose a time from a minute from now to 90 days ahead.')}</span>
            )
          }
        />
        {children}
        <ErrorNotice error={error} />
      </form>
      {leaving.question}
    </Drawer>
  );
}

/** As the field shows it. */
const atWholeMinute = (time: Date) => new Date(Math.floor(time.getTime() / 60_000) * 60_000);

/**
 * The zone may be unknown; the hint then does without its name.
 */
function timeZoneText(): string {
  const zone = ownTimeZone();
  return zone ? translate('Your time zone: {zone}', { zone }) : translate('Your time zone');
}
