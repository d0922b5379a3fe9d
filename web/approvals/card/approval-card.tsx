/*
 * Shows an approval request as a card in the chat and offers the actions that its `can` flags
 * allow. Some buttons send at once; others open a sheet in which the reader first writes or picks
 * something. Answers of approvers go through `answer` and those of the requester through `settle`,
 * and both share the one `acting` mutation. Its success puts the returned request on the card and
 * closes the sheet, while a failure has the message read again. Sending a changed request again is
 * left to its own dialog, which hands the result back through `showAnswer`.
 */
import { BadgeCheck } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { ApprovalRequest, Approver } from '#shared/records/approvals.ts';
import type { ApproverAnswer } from '#shared/vocabulary/approvals.ts';
import { cheerMascot } from '#web/assistant/public/cheer.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import { refreshMessage } from '#web/chat/public/queries.ts';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useAnswered } from '#web/foundation/own-changes.ts';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { actAsRequester, type Decision, decide } from '../queries.ts';
import { ApprovalRequestDialog } from '../request/approval-request-dialog.tsx';
import {
  answerText,
  approvalStateTones,
  approvalStatusText,
  approvalTypeName,
  approvalValueText,
} from '../words.ts';
import style from './approval-card.module.css';
import { History, suggestionText } from './history.tsx';
import { ApprovalReasonDialog } from './reason-dialog.tsx';
import { SuggestDatesDialog } from './suggest-dates-dialog.tsx';

type ApprovalCardProps = Pick<CardProps<ApprovalRequest>, 'card' | 'message' | 'conversation'>;
/**
 * The open dialog, of which there is one at most. It is kept together with the request as it stood
 * when the dialog opened.
 */
type Sheet = {
  name: 'decline' | 'changes' | 'dates' | 'resend';
  /** What its reader answers, whatever becomes of the request while they write. */
  seen: ApprovalRequest;
};

/** A request in the conversation, as it stands, with what the reader may do with it. */
export function ApprovalCard({ card, message, conversation }: ApprovalCardProps) {
  // Starts from the request in the message; `showAnswer` takes the one that the server returns
  // after an action, so the card can show the outcome.
  const [request, showAnswer] = useAnswered(card);
  const { title, type, state, requester, approvers, rule, fields, can } = request;
  const [sheet, setSheet] = useState<Sheet | null>(null);
  // Keeps the current request as `seen`. If version 2 is on the screen when the sheet opens and
  // version 3 arrives while the reader writes, the answer still goes out for version 2.
  const open = (name: Sheet['name']) => setSheet({ name, seen: request });
  const close = () => setSheet(null);

  // Shared by all actions on the card, so `isPending` disables every button in the row and marks
  // the reason and dates dialogs as busy while one of them is under way.
  const acting = useAction(
    async (send: () => Promise<ApprovalRequest>) => {
      try {
        return await send();
      } catch (error) {
        // It may be another request by now than the one on the screen.
        refreshMessage(message);
        // Thrown on so that the action still counts as failed. Swallowing it would run the success
        // path below with no request to show, and would close the sheet over words that have not
        // arrived.
        throw error;
      }
    },
    (answer) => {
      showAnswer(answer);
      close();
    },
  );
  // Uses the request that the sheet was opened on, or the current one when a button on the card
  // sends directly. `onSuccess` belongs to this one call: the cheer after an approval, or a
  // dialog's `then`, which clears its form.
  const answer = (decision: Decision, onSuccess?: () => void) =>
    acting.mutate(() => decide(message.id, sheet?.seen ?? request, decision), { onSuccess });
  // Sends no version, unlike `answer`. Where the dates matter, the action itself names them:
  // `accept_dates` carries the `from` and `to` that were on the card.
  const settle = (action: Parameters<typeof actAsRequester>[1]) =>
    acting.mutate(() => actAsRequester(message.id, action));

  // Narrows the sheet's name to the two that share the reason dialog, which then serves both as
  // the condition to show it and as the action to send. It is null for `dates`, `resend` and no
  // sheet.
  const writing = sheet?.name === 'decline' || sheet?.name === 'changes' ? sheet.name : null;
  // A question is answered with Yes or No, and No goes out at once. For other types, declining
  // opens the dialog that requires a reason.
  const isQuestion = type.kind === 'question';
  const { suggested } = request;
  // Draws a button of the row. All of them are disabled while an action is pending, so a second
  // click cannot send a competing one before the first has settled.
  const action = (label: string, onClick: () => void, variant: 'primary' | 'secondary' = 'secondary') => (
    <Button size="sm" variant={variant} disabled={acting.isPending} onClick={onClick}>
      {label}
    </Button>
  );
  return (
    <article
      tabIndex={-1}
      aria-label={translate('Approval: {title}', { title })}
      className={classes(look.card, style.approval, !isWaiting(request) && style.closed)}
    >
      <header className={style.head}>
        <p className={look.title}>
          <BadgeCheck />
          <span dir="auto">{title}</span>
        </p>
        <Badge tone={approvalStateTones[state]} dot>
          <span className={style.status}>{approvalStatusText(request)}</span>
        </Badge>
        <p className={style.about}>
          {approvalTypeName(type)} · {translate('asked by {name}', { name: requester.name })}
          {rule === 'all' && approvers.length > 1 && translate(' · all must approve')}
        </p>
      </header>
      {fields.length > 0 && (
        <dl className={style.fields}>
          {fields.map((field) => (
            <div key={field.key}>
              <dt>{field.label}</dt>
              <dd dir="auto" className={classes(field.value === null && text.muted)}>
                {approvalValueText(field)}
              </dd>
            </div>
          ))}
        </dl>
      )}
      <Approvers approvers={approvers} type={type} />
      {suggested && <p className={style.suggestion}>{suggestionText(suggested)}</p>}
      {Object.values(can).includes(true) && (
        <div className={style.actions}>
          {can.approve &&
            action(
              isQuestion ? translate('Yes') : translate('Approve'),
              () => answer({ action: 'approve' }, cheerMascot),
              'primary',
            )}
          {can.decline &&
            action(isQuestion ? translate('No') : translate('Decline'), () =>
              isQuestion ? answer({ action: 'decline' }) : open('decline'),
            )}
          {can.changes && action(translate('Ask for changes'), () => open('changes'))}
          {can.suggestDates && action(translate('Suggest other dates'), () => open('dates'))}
          {can.acceptDates &&
            suggested &&
            action(
              translate('Accept these dates'),
              () => settle({ action: 'accept_dates', from: suggested.from, to: suggested.to }),
              'primary',
            )}
          {can.keepDates && action(translate('Keep my dates'), () => settle({ action: 'keep_dates' }))}
          {can.withdraw && action(translate('Withdraw suggestion'), () => answer({ action: 'withdraw' }))}
          {can.resend && action(translate('Edit and send again'), () => open('resend'))}
          {can.cancel && action(translate('Cancel request'), () => settle({ action: 'cancel' }))}
        </div>
      )}
      <History request={request} />
      {writing && (
        <ApprovalReasonDialog
          messageId={message.id}
          action={writing}
          isBusy={acting.isPending}
          onSend={(reason, then) => answer({ action: writing, reason }, then)}
          onClose={close}
        />
      )}
      {sheet?.name === 'dates' && (
        <SuggestDatesDialog
          messageId={message.id}
          dates={sheet.seen.dates}
          isBusy={acting.isPending}
          onSend={(suggestion, then) => answer({ action: 'suggest_dates', ...suggestion }, then)}
          onClose={close}
        />
      )}
      {sheet?.name === 'resend' && (
        <ApprovalRequestDialog
          conversation={conversation}
          resend={{ messageId: message.id, request: sheet.seen, onSent: showAnswer }}
          onClose={close}
        />
      )}
    </article>
  );
}

/**
 * Goes by the time of the decision, not by `state`, so whatever ended the request gives the card
 * its closed look.
 */
const isWaiting = ({ decidedAt }: ApprovalRequest) => decidedAt === null;

/**
 * The two answers that ask for something different share `warn`. The `Record` makes a new kind of
 * answer fail to compile until it has a tone.
 */
const ANSWER_TONES: Record<ApproverAnswer, Tone> = {
  approved: 'good',
  declined: 'bad',
  changes: 'warn',
  dates: 'warn',
};

function Approvers({ approvers, type }: Pick<ApprovalRequest, 'approvers' | 'type'>): ReactNode {
  // A given answer comes first: someone who approved and then left still shows as approved.
  // `hasLeft` only changes the words for a missing answer.
  const answerOf = ({ answer, hasLeft }: Approver) =>
    answer === null ? (
      <small>{hasLeft ? translate('Has left the team') : translate('Not answered')}</small>
    ) : (
      <Badge tone={ANSWER_TONES[answer]}>{answerText(answer, type)}</Badge>
    );
  return (
    <section className={style.approvers} aria-label={translate('Who was asked')}>
      <p>{translate('Who was asked')}</p>
      <ul>
        {approvers.map((approver) => (
          <li key={approver.person.membershipId}>
            <span dir="auto">{approver.person.name}</span>
            {answerOf(approver)}
          </li>
        ))}
      </ul>
    </section>
  );
}
