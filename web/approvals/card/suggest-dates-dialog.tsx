/*
 * Lets an approver propose other dates for a request, with an optional note. The form starts from
 * the dates that were asked for and is checked on each render, so the button and the error notice
 * follow what is typed. On sending, `onSend` gets the dates together with `clear`, which the
 * caller runs after success.
 */
import type { ApprovalDates } from '#shared/vocabulary/approvals.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { DateRange } from '../request/date-range.tsx';
import { approvalDatesText } from '../words.ts';

type SuggestDatesDialogProps = {
  messageId: string;
  /** Those that were asked for. */
  dates: ApprovalDates | null;
  isBusy: boolean;
  /** `then` runs once it has arrived. */
  onSend: (suggestion: ApprovalDates & { note?: string }, then: () => void) => void;
  onClose: () => void;
};

export function SuggestDatesDialog({ messageId, dates, isBusy, onSend, onClose }: SuggestDatesDialogProps) {
  // A request without dates starts with empty fields, and the button stays disabled until both are
  // filled.
  const start = { from: dates?.from ?? '', to: dates?.to ?? '', note: '' };
  // The original dates are part of the key. If the request comes back with other dates, the form
  // starts from those and not from a draft about the old ones.
  const { form, change, clear } = useUnsentForm(
    `approval-dates.${messageId}.${start.from}.${start.to}`,
    start,
  );
  const { from, to } = form;
  // An empty note is left out of the suggestion altogether: spreading an empty string adds no
  // property.
  const note = form.note.trim();
  // Compares the days as text, which needs them written year first and with fixed widths, as in
  // `2025-03-09` before `2025-03-10`. The same day twice is allowed, and a half-filled range is
  // not reported as an error.
  const isTurned = from !== '' && to !== '' && from > to;
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Suggest other dates')}
      footer={
        <>
          <Button
            busy={isBusy}
            disabled={!from || !to || isTurned}
            onClick={() => onSend({ from, to, ...(note && { note }) }, clear)}
          >
            {translate('Suggest these dates')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Back')}
          </Button>
        </>
      }
    >
      <div className={panel.column}>
        {dates && (
          <p className={text.soft}>{translate('Asked for: {dates}', { dates: approvalDatesText(dates) })}</p>
        )}
        <div className={panel.two}>
          <DateRange autoFocus from={from} to={to} onChange={(end, day) => change({ [end]: day })} />
        </div>
        {isTurned && <Notice kind="error">{translate('The last day cannot be before the first.')}</Notice>}
        <TextArea
          optional
          label={translate('Note')}
          rows={3}
          maxLength={500}
          value={form.note}
          onChange={({ target }) => change({ note: target.value })}
        />
      </div>
    </Drawer>
  );
}
