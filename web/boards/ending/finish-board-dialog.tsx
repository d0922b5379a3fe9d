/*
 * Asks how a board is to end: with its PDF sent, without it, or not yet. Where a warning about
 * guests is due, the choice to send leads to a second step in the same dialog, and the PDF goes
 * only once that is confirmed. Nothing is sent from here: the caller does the work and hands back
 * `busy` and `error`, which both steps show.
 */
import { useId, useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import dialogs from '#web/foundation/ui/dialogs.module.css';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ending.module.css';

type Props = {
  open: boolean;
  /** The chat that gets the PDF. */
  place: string;
  /** It has guests, and the board numbers that are not for everyone. */
  warnGuests: boolean;
  busy: boolean;
  error: unknown;
  /** `toGuests`: the person was asked about them. */
  onFinish: (sendPdf: boolean, toGuests: boolean) => void;
  onCancel: () => void;
};

export function FinishBoardDialog({ open, onCancel, ...props }: Props) {
  // Both steps put this id on their heading, so the dialog is labelled by whichever one is
  // showing.
  const id = useId();
  return (
    <Modal
      open={open}
      onDismiss={onCancel}
      labelledBy={id}
      className={classes(dialogs.confirm, style.finish)}
    >
      <Question id={id} onCancel={onCancel} {...props} />
    </Modal>
  );
}

/** Begins anew each time that the dialog opens. */
function Question({
  id,
  place,
  warnGuests,
  busy,
  error,
  onFinish,
  onCancel,
}: Omit<Props, 'open'> & { id: string }) {
  // A failed send leaves this as it is: the warning stays and shows the error, and the person can
  // send again or go back.
  const [isWarning, setWarning] = useState(false);
  if (isWarning) {
    return (
      <GuestsWarning
        {...{ id, place, busy, error }}
        onSend={() => onFinish(true, true)}
        onBack={() => setWarning(false)}
      />
    );
  }
  // With `warnGuests` the first button only turns to the warning, whose confirmation gives
  // `onFinish(true, true)`. Without it the same button gives `(true, false)` at once. Finishing
  // without a PDF gives `(false, false)` and skips the warning, as no numbers reach the chat.
  return (
    <>
      <h2 id={id}>{translate('Finish this board?')}</h2>
      <p className={dialogs.text}>
        {translate('Everyone leaves the board. You can send the PDF to {place}.', { place })}
      </p>
      <ErrorNotice error={error} />
      <div className={dialogs.actions}>
        <Button autoFocus busy={busy} onClick={() => (warnGuests ? setWarning(true) : onFinish(true, false))}>
          {translate('Finish and send the PDF')}
        </Button>
        <Button variant="secondary" disabled={busy} onClick={() => onFinish(false, false)}>
          {translate('Finish without a PDF')}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {translate('Cancel')}
        </Button>
      </div>
    </>
  );
}

type WarningProps = {
  id: string;
  place: string;
  busy: boolean;
  error: unknown;
  onSend: () => void;
  onBack: () => void;
};

/** Before numbers for members go where guests read. */
export function GuestsWarning({ id, place, busy, error, onSend, onBack }: WarningProps) {
  // The focus is on going back, while in the question before it is on sending. Pressing Enter
  // twice therefore returns to the question instead of sending the numbers.
  return (
    <>
      <h2 id={id}>{translate('You are sharing confidential numbers')}</h2>
      <p className={dialogs.text}>
        {translate(
          '{place} has guests. They will see the numbers on cards meant for members only. Send the PDF anyway?',
          { place },
        )}
      </p>
      <ErrorNotice error={error} />
      <div className={dialogs.actions}>
        <Button busy={busy} onClick={onSend}>
          {translate('Send anyway')}
        </Button>
        <Button variant="secondary" autoFocus disabled={busy} onClick={onBack}>
          {translate('Back')}
        </Button>
      </div>
    </>
  );
}
