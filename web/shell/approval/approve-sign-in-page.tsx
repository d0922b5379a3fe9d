/*
 * The page on which a person answers a sign-in that waits elsewhere. It fetches the open requests
 * and shows the first, or why this device cannot approve, or that nothing waits. There are two
 * ways to fetch: load starts over with a loading state, on opening and on request, while look runs
 * quietly on live events and when the app becomes active, and leaves a question on show in place.
 */
import { useCallback, useEffect, useState } from 'react';
import { Link, useLocation, useNavigate } from 'react-router';
import type { SignInApprovals } from '#shared/records/sign-in-approvals.ts';
import { useOnAppActive } from '#web/foundation/come-back.ts';
import { appHomeUrl } from '#web/foundation/host/crm-embed.ts';
import { askSignIn, bridgeSignIn, isHosted, SignInError } from '#web/foundation/host.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import style from './approval.module.css';
import { fetchSignInApprovals } from './queries.ts';
import { SignInApprovalCard } from './sign-in-approval-card.tsx';

/**
 * Null stands for loading; otherwise there is either an answer or an error.
 */
type Shown = { answer: SignInApprovals } | { error: unknown } | null;

/** Notifications of a sign-in elsewhere lead here. */
export function ApproveSignInPage() {
  // The router gives each navigation a new key, even one to the same address, and that makes the
  // effect below load again.
  const { key } = useLocation();
  const [shown, setShown] = useState<Shown>(null);
  const load = useCallback(() => {
    // Clearing first brings back the loading state and unmounts the card, so the next one starts
    // with fresh state.
    setShown(null);
    fetchSignInApprovals().then(
      (answer) => setShown({ answer }),
      (error: unknown) => setShown({ error }),
    );
  }, []);
  // Whoever opens the page again from another notification wants to see that one.
  useEffect(load, [load, key]);

  // A failed look changes nothing on the page. The update function compares with what is on show
  // when the answer arrives, which may differ from what was there when the request began.
  const look = useCallback(() => {
    fetchSignInApprovals().then(
      (answer) => setShown((before) => (keeps(before, answer) ? before : { answer })),
      () => {},
    );
  }, []);
  useEffect(
    () =>
      onLiveEvent(({ type }) => {
        if (type === 'sign_in_approval') look();
      }),
    [look],
  );
  useOnAppActive(look);

  return (
    <AuthCard title={translate('Is it you signing in?')}>
      <div className={style.page}>
        {!shown && <Loading label={translate('Asking Halvo Account…')} />}
        {shown && 'error' in shown && <ErrorNotice error={shown.error} />}
        {shown && 'answer' in shown && <Answer answer={shown.answer} onAgain={load} />}
        <Link to="/app" className={text.link}>
          {translate('Go to Halvo Varno')}
        </Link>
      </div>
    </AuthCard>
  );
}

/** A question that somebody is about to answer does not change under their hand. */
function keeps(shown: Shown, { data: [next] }: SignInApprovals): boolean {
  const current = shown && 'answer' in shown ? shown.answer.data[0] : undefined;
  // With question 1 on show, an empty list or question 1 again keeps it, and question 2 replaces
  // it. When no question is on show, as while loading or after an error, the new answer is taken.
  // Keeping it on an empty list lets the card go on showing its outcome after the request is gone
  // from the server.
  return current !== undefined && (!next || next.id === current.id);
}

function Answer({ answer, onAgain }: { answer: SignInApprovals; onAgain: () => void }) {
  const navigate = useNavigate();
  const { data, canApprove, reason, message } = answer;
  const [first] = data;
  const again = (
    <Button variant="secondary" block onClick={onAgain}>
      {translate('Check again')}
    </Button>
  );
  // Comes before the look at the list, so a device that cannot approve says so even if a request
  // waits. A new sign-in is offered for a given reason other than 'unavailable'; otherwise there
  // is only the retry.
  if (!canApprove) {
    return (
      <>
        <Notice kind="warn">
          {message ? translateSaid(message) : translate('This device cannot approve sign-ins.')}
        </Notice>
        {reason && reason !== 'unavailable' ? <SignInAgainButton reason={reason} onDone={onAgain} /> : again}
      </>
    );
  }
  if (!first) {
    return (
      <>
        <p role="status">
          {translate('No sign-in is waiting for your approval. A request lasts two minutes.')}
        </p>
        {again}
      </>
    );
  }
  // The key gives each request its own card, so the deadline and outcome of one do not carry over
  // to the next.
  return <SignInApprovalCard key={first.id} approval={first} onDone={() => void navigate(appHomeUrl())} />;
}

/** This session first has to prove more itself. */
function SignInAgainButton({ reason, onDone }: { reason: string; onDone: () => void }) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<unknown>();
  const signIn = async () => {
    // Without a host the sign-in is handed this page's path and nothing is awaited here, so
    // neither the busy state nor onDone comes into play.
    if (!isHosted()) {
      askSignIn('mfa', '/app/approve-sign-in');
      return;
    }
    setBusy(true);
    setError(undefined);
    try {
      // The wait ends when the host's sign-in does. Only then does onDone load the approvals
      // again, now for the renewed session.
      await bridgeSignIn(reason === 'mfa_required' ? 'mfa' : 'login');
      onDone();
    } catch (failure) {
      const isCanceled = failure instanceof SignInError && failure.canceled;
      // Canceling is the person's own choice and shows no error. The message of another Error is
      // carried over into a UserError.
      if (!isCanceled) setError(failure instanceof Error ? new UserError(failure.message) : failure);
    }
    setBusy(false);
  };
  return (
    <>
      <ErrorNotice error={error} />
      <Button block busy={isBusy} onClick={() => void signIn()}>
        {translate('Sign in to Halvo Account again')}
      </Button>
    </>
  );
}
