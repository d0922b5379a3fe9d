/*
 * Watches for sign-ins that wait for the person and raises a modal with the first of them. It asks
 * the server on mount, on each sign_in_approval event and when the app becomes active. The request
 * is held in state and not tied to the latest list, so the card can still show its outcome or its
 * end after the server has stopped listing it.
 */
import { ShieldQuestionMark } from 'lucide-react';
import { useCallback, useEffect, useId, useState } from 'react';
import type { SignInApproval } from '#shared/records/sign-in-approvals.ts';
import { useOnAppActive } from '#web/foundation/come-back.ts';
import { onLiveEvent } from '#web/foundation/live/live-events.ts';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './approval.module.css';
import { fetchSignInApprovals } from './queries.ts';
import { SignInApprovalCard } from './sign-in-approval-card.tsx';

/** Rises over any screen when somebody signs in elsewhere, and stays until the person closes it. */
export function SignInApprovalDialog() {
  const titleId = useId();
  const [held, setHeld] = useState<SignInApproval | null>(null);
  const look = useCallback(() => {
    fetchSignInApprovals().then(
      ({ data: [first] }) => setHeld((before) => (first && first.id !== before?.id ? first : before)),
      () => {},
    );
  }, []);
  useEffect(() => {
    // A request from before this mounted brings no event any more, so the first look must not wait
    // for one.
    look();
    return onLiveEvent(({ type }) => {
      if (type === 'sign_in_approval') look();
    });
  }, [look]);
  useOnAppActive(look);
  const letGo = () => setHeld(null);
  return (
    <Modal open={held !== null} onDismiss={letGo} labelledBy={titleId} className={style.dialog}>
      <h2 id={titleId}>
        <ShieldQuestionMark />
        {translate('Is it you signing in?')}
      </h2>
      {held && <SignInApprovalCard key={held.id} approval={held} titleId={titleId} onDone={letGo} />}
    </Modal>
  );
}
