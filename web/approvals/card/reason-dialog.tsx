/*
 * Asks an approver for the reason behind a decline or a wish for changes, with `action` choosing
 * the words and the look of the button. The text lives in a form kept by `useUnsentForm`. Sending
 * hands the trimmed reason and the form's `clear` to `onSend`, so the form is emptied by the
 * caller, while "Back" closes without clearing.
 */
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';

type ApprovalReasonDialogProps = {
  messageId: string;
  action: 'decline' | 'changes';
  isBusy: boolean;
  /** `then` runs once it has arrived. */
  onSend: (reason: string, then: () => void) => void;
  onClose: () => void;
};

/** Why an approver says no, or not yet. */
export function ApprovalReasonDialog(props: ApprovalReasonDialogProps) {
  const { messageId, action, isBusy, onSend, onClose } = props;
  // The key holds both action and message, so a reason begun for declining does not turn up when
  // asking for changes, nor on another request.
  const { form, change, clear } = useUnsentForm(`approval-${action}.${messageId}`, { reason: '' });
  // Only the trimmed text is checked and sent: three spaces become an empty string and keep the
  // button disabled. The field itself shows `form.reason`, since trimming there would swallow a
  // space typed at the end of a word.
  const reason = form.reason.trim();
  const declines = action === 'decline';
  return (
    <Drawer
      open
      onClose={onClose}
      title={declines ? translate('Decline this request') : translate('Ask for changes')}
      footer={
        <>
          <Button
            variant={declines ? 'danger-solid' : 'primary'}
            busy={isBusy}
            disabled={reason === ''}
            onClick={() => onSend(reason, clear)}
          >
            {declines ? translate('Decline') : translate('Ask for changes')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Back')}
          </Button>
        </>
      }
    >
      <div className={panel.column}>
        <TextArea
          autoFocus
          label={declines ? translate('Why are you declining?') : translate('What should change?')}
          hint={
            declines
              ? translate('The person who asked sees this.')
              : translate('The person who asked can change the request and send it again.')
          }
          rows={4}
          maxLength={1000}
          value={form.reason}
          onChange={({ target }) => change({ reason: target.value })}
        />
      </div>
    </Drawer>
  );
}
