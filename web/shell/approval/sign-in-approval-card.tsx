/*
 * Shows one sign-in request with its numbers to choose from and a way to refuse, and sends the
 * answer to the server. The card starts open and closes for good, with the server's outcome or
 * because the time ran out; if both happen, the outcome is shown. Its state belongs to the request
 * it was mounted with, so whoever renders it for changing requests has to give it a key per
 * request.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import type { SignInApproval, SignInOutcome } from '#shared/records/sign-in-approvals.ts';
import type { SignInAnswer } from '#shared/rules/sign-in-approvals.ts';
import { signInApprovalOutcomes } from '#shared/vocabulary/sign-in.ts';
import { ApiError } from '#web/foundation/api.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './approval.module.css';
import { answerSignIn } from './queries.ts';

type CardProps = {
  approval: SignInApproval;
  /** Of the heading above it. */
  titleId?: string;
  /** Offers to close it once it is answered or over. */
  onDone?: () => void;
};

/** Counted by this device's clock alone, from the moment in which the question shows. */
export const signInApprovalDeadline = ({ createdAt, expiresAt }: SignInApproval): number =>
  Date.now() + Math.max(0, Date.parse(expiresAt) - Date.parse(createdAt));

/** Asks the person whether it is they who sign in somewhere else. Nothing in it takes the focus: they may be typing. */
export function SignInApprovalCard({ approval, titleId, onDone }: CardProps) {
  // Worked out once on mount, so later renders do not push it back. A request created at 12:00
  // that expires at 12:02 gets 120 seconds from now, even if this device's clock is an hour off.
  const [deadline] = useState(() => signInApprovalDeadline(approval));
  // A request with no time left starts out ended, so its buttons do not appear for a moment first.
  const [hasEnded, setEnded] = useState(() => deadline <= Date.now());
  const [outcome, setOutcome] = useState<SignInOutcome>();
  const answering = useMutation({
    mutationFn: (answer: SignInAnswer) => answerSignIn(approval.id, answer),
    onSuccess: (answer) => setOutcome(answer.outcome),
    onError: (error) => {
      // A 404 is taken to mean that the request is gone, which ends the card before its deadline.
      // After other errors it stays open with a message, and the person can try again.
      if (error instanceof ApiError && error.status === 404) setEnded(true);
    },
  });

  const isOpen = !hasEnded && !outcome;
  useEffect(() => {
    // Once the card is closed no timer is needed; the change of isOpen also runs the cleanup,
    // which stops the one that was set.
    if (!isOpen) return undefined;
    // Waits for what is left until the deadline, not for the full span, so a repeated run of the
    // effect does not lengthen it.
    const timer = setTimeout(() => setEnded(true), Math.max(0, deadline - Date.now()));
    return () => clearTimeout(timer);
  }, [isOpen, deadline]);

  // Has to come before the check for the end: an answer sent just in time may return after the
  // timer has fired, and the person should then see what became of it.
  if (outcome) return <Outcome outcome={outcome} onDone={onDone} />;
  if (hasEnded) {
    return (
      <div className={style.card}>
        <Notice kind="info">
          {translate(
            'This sign-in request has ended. If you are still signing in, ask for a new one on the sign-in screen.',
          )}
        </Notice>
        <CloseButton onDone={onDone} />
      </div>
    );
  }
  const { device, network, choices } = approval;
  // What was sent shows which button is busy. After a tap on 17 only that button is, while the
  // others, refusal included, are merely disabled until the answer is in.
  const sent = answering.isPending ? answering.variables : undefined;
  return (
    <div className={style.card}>
      <p id={titleId && `${titleId}-what`}>
        {translate('Someone is signing in to your Halvo Account:')} <b dir="auto">{device}</b>
        {network && (
          <>
            {translate(', near network')} <b dir="auto">{network}</b>
          </>
        )}
        {translate('. Is it you?')}
      </p>
      <p className={text.muted}>{translate('If it is you, tap the number shown on the sign-in screen.')}</p>
      <div role="group" aria-label={translate('The number on the sign-in screen')} className={style.numbers}>
        {choices.map((number) => (
          <Button
            key={number}
            variant="secondary"
            size="lg"
            busy={sent?.number === number}
            disabled={answering.isPending}
            onClick={() => answering.mutate({ answer: 'approve', number })}
          >
            {number}
          </Button>
        ))}
      </div>
      {answering.error && <Notice kind="error">{errorText(answering.error)}</Notice>}
      <Button
        variant="danger"
        block
        busy={sent?.answer === 'deny'}
        disabled={answering.isPending}
        onClick={() => answering.mutate({ answer: 'deny' })}
      >
        {translate('No, it is not me')}
      </Button>
    </div>
  );
}

function Outcome({ outcome, onDone }: { outcome: SignInOutcome; onDone: (() => void) | undefined }) {
  const { kind, text: words } = signInApprovalOutcomes[outcome];
  return (
    <div className={style.card}>
      <Notice kind={kind}>{translate(words)}</Notice>
      {outcome === 'denied' && (
        <p className={text.muted}>{translate('Change it in Halvo Account, under Security.')}</p>
      )}
      <CloseButton onDone={onDone} />
    </div>
  );
}

/**
 * Without onDone the expression is undefined, which React renders as nothing, so a card on a page
 * that cannot close it has no button.
 */
const CloseButton = ({ onDone }: { onDone: (() => void) | undefined }) =>
  onDone && (
    <Button variant="secondary" block onClick={onDone}>
      {translate('Close')}
    </Button>
  );
