/*
 * Draws the ticket's card with buttons for a summary, for sorting and for a reply draft. All three
 * go through the one mutation of useTicketHelp, so one request at a time runs and its variables
 * tell which button is busy. A result with a draft closes the form and gives a toast; other
 * results stay in the card through Told. Suggested changes reach the ticket only when a button in
 * Suggestion calls onChange. A draft that is in the way is replaced only after a second, explicit
 * press.
 */
import { useMutation } from '@tanstack/react-query';
import { Sparkles } from 'lucide-react';
import { useId, useState } from 'react';
import type { QimoTaskResult } from '#shared/records/qimo.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { TicketChange } from '#shared/rules/tickets.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { ApiError } from '#web/foundation/api.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, withinSentence } from '#web/foundation/words.ts';
import style from './qimo-ticket-card.module.css';
import type { TicketTask } from './queries.ts';
import { useTicketHelp } from './ticket-help.ts';

type CardProps = {
  ticket: Ticket;
  /** Changes the ticket, and shows it as it is then. */
  onChange: (change: TicketChange) => Promise<unknown>;
};

/**
 * Caps the length of the instruction field in characters, although the name speaks of words.
 */
const MOST_WORDS = 800;

/** What Halvo Qimo can do for a ticket. It only suggests: a draft waits, and all else takes one more press. */
export function QimoTicketCard({ ticket, onChange }: CardProps) {
  const writer = useMe().me.membership?.id;
  // The key holds both the member and the ticket, so instructions of different people or tickets
  // do not mix. The initializer runs on mount only.
  const [words] = useState(() => unsentStore(`qimo-draft.${writer}.${ticket.id}`, { instruction: '' }));
  const { instruction } = useStore(words);
  // An instruction left over from before opens the form at once, so it is not overlooked.
  const [isAskingDraft, setAskingDraft] = useState(instruction !== '');
  const [told, setTold] = useState<QimoTaskResult | null>(null);
  const toast = useToast();
  const headId = useId();
  // A draft ends the asking: the earlier answer, the form and the stored instruction are cleared.
  // Without a draft only the answer is replaced, so an instruction that is half typed survives a
  // summary or a sorting.
  const helping = useTicketHelp(ticket.id, (result) => {
    if (!result.draft) {
      setTold(result);
      return;
    }
    setTold(null);
    setAskingDraft(false);
    words.set({ instruction: '' });
    toast(
      result.draft.noReply
        ? translate('Halvo Qimo thinks this needs no reply')
        : translate('Draft ready below the email. Check it before sending.'),
    );
  });
  const { isPending, variables, error } = helping;
  // Checks isPending first, because the variables of a finished request could still name its task.
  const isAt = (task: TicketTask['task']) => isPending && variables.task === task;
  // Keeps the warning and its busy button in place during the replacement, even when the earlier
  // error is cleared by the new request.
  const isReplacing = isPending && variables.replace === true;
  // Both are needed: the server refused because of a draft, and the ticket still has one. Once
  // that draft is gone, the error is shown in the ordinary way.
  const isRefused = error instanceof ApiError && error.code === 'draft' && ticket.draft !== null;
  // The form sends replace as false, so an existing draft can be refused; only the button in the
  // warning sends true. The instruction is optional, and one of mere spaces goes out as an empty
  // text.
  const draft = (replace: boolean) =>
    helping.mutate({ task: 'draft_reply', instruction: instruction.trim(), replace });
  return (
    <section aria-labelledby={headId} className={classes(panel.panel, style.card)}>
      <header>
        <h3 id={headId}>
          <Sparkles />
          {translate('Halvo Qimo')}
        </h3>
        <div className={style.buttons}>
          <Button
            variant="secondary"
            size="sm"
            disabled={isPending}
            busy={isAt('summary')}
            onClick={() => helping.mutate({ task: 'summary' })}
          >
            {translate('Summarize')}
          </Button>
          <Button
            variant="secondary"
            size="sm"
            disabled={isPending}
            busy={isAt('sort')}
            onClick={() => helping.mutate({ task: 'sort' })}
          >
            {translate('Suggest sorting')}
          </Button>
          <Button
            variant="secondary"
            size="sm"
            disabled={isPending}
            aria-expanded={isAskingDraft}
            onClick={() => setAskingDraft(!isAskingDraft)}
          >
            {translate('Draft a reply')}
          </Button>
        </div>
      </header>
      {isAskingDraft && (
        <form
          noValidate
          className={style.form}
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault();
            // Keeps a submit from starting a second request while a summary or sorting still runs.
            if (!isPending) draft(false);
          }}
        >
          <TextField
            label={translate('What should it say?')}
            optional
            autoFocus
            dir="auto"
            maxLength={MOST_WORDS}
            placeholder={translate('For example: we need her T4 before we can file')}
            value={instruction}
            onChange={({ target }) => words.set({ instruction: target.value })}
          />
          <Button type="submit" size="sm" disabled={isPending} busy={isAt('draft_reply')}>
            {translate('Write the draft')}
          </Button>
        </form>
      )}
      {isRefused || isReplacing ? (
        <Notice kind="warn">
          <div className={style.inTheWay}>
            <p>{translate('This ticket already has a draft someone wrote or changed.')}</p>
            <Button variant="secondary" size="sm" busy={isReplacing} onClick={() => draft(true)}>
              {translate('Replace it with Halvo Qimo’s')}
            </Button>
          </div>
        </Notice>
      ) : (
        <ErrorNotice error={error} />
      )}
      {told && <Told ticket={ticket} told={told} onChange={onChange} />}
      <p className={classes(text.small, text.muted)}>
        {translate(
          'Halvo Qimo reads this email conversation, never your team discussion. It only suggests: nothing is changed or sent until you do it.',
        )}
      </p>
    </section>
  );
}

/**
 * Shows the answer, the suggestion, or both. Points double as React keys, so repeated ones are
 * dropped first: "a", "b", "a" is listed as "a", "b".
 */
function Told({ ticket, told: { answer, suggestion }, onChange }: CardProps & { told: QimoTaskResult }) {
  return (
    <div role="status" className={style.told}>
      {answer && (
        <>
          {answer.sample && <Badge tone="peach">{translate('Sample, not about this ticket')}</Badge>}
          <b dir="auto">{answer.title}</b>
          {answer.text && <p dir="auto">{answer.text}</p>}
          {answer.points.length > 0 && (
            <ul dir="auto">
              {[...new Set(answer.points)].map((point) => (
                <li key={point}>{point}</li>
              ))}
            </ul>
          )}
        </>
      )}
      {suggestion && <Suggestion ticket={ticket} suggestion={suggestion} onChange={onChange} />}
    </div>
  );
}

type SuggestionProps = CardProps & { suggestion: NonNullable<QimoTaskResult['suggestion']> };

/**
 * Compares the suggestion with the ticket as it is now and offers only what differs. When onChange
 * leads to a new ticket prop, the button for that field goes away, and with nothing left to offer
 * the closing sentence takes its place.
 */
function Suggestion({ ticket, suggestion, onChange }: SuggestionProps) {
  const { categoryId, categoryName, priority } = suggestion;
  const toast = useToast();
  const changing = useMutation({
    // Waits for the caller's promise, so the toast comes only after it resolves; a rejection shows
    // as an error above the buttons.
    mutationFn: (change: TicketChange) => onChange(change),
    onSuccess: () => toast(translate('Changed')),
  });
  // Each button changes one field, so the field present in variables tells which one is busy. Both
  // are disabled meanwhile.
  const { isPending, variables, error } = changing;
  // Null means no suggestion. A ticket without a category gives undefined here, so a suggested
  // "c1" is offered, while a ticket already in "c1" gets no button.
  const offersCategory = categoryId !== null && categoryId !== ticket.category?.id;
  const offersPriority = priority !== null && priority !== ticket.priority;
  if (!offersCategory && !offersPriority) {
    return <p>{translate('No change suggested: the category and priority fit.')}</p>;
  }
  return (
    <>
      <ErrorNotice error={error} />
      <div className={style.buttons}>
        {offersCategory && (
          <Button
            variant="secondary"
            size="sm"
            disabled={isPending}
            busy={isPending && variables.categoryId !== undefined}
            onClick={() => changing.mutate({ categoryId })}
          >
            {translate('File under {name}', { name: categoryName ?? '' })}
          </Button>
        )}
        {offersPriority && (
          <Button
            variant="secondary"
            size="sm"
            disabled={isPending}
            busy={isPending && variables.priority !== undefined}
            onClick={() => changing.mutate({ priority })}
          >
            {translate('Set priority to {priority}', {
              priority: withinSentence(translate(PRIORITY_LABELS[priority])),
            })}
          </Button>
        )}
      </div>
    </>
  );
}
