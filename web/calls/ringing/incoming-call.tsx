/*
 * Shows the ringing call, on the native app with its own view and elsewhere as a card with two
 * buttons. An effect tied to the call's id takes the keyboard focus to the card and gives it back
 * afterwards.
 */
import { Phone, PhoneOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useCallStore } from '#web/foundation/call-state.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import { isWriting } from '#web/foundation/is-writing.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { hasOwnKeys } from '#web/foundation/ui/use-kept-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { PhoneIncomingCall } from '../phone/phone-incoming-call.tsx';
import { calls } from '../store/calls.ts';
import { callerOf, RingingCard } from './ringing-card.tsx';

/** A call rings for the person. */
export function IncomingCall() {
  const { call } = useCallStore();
  const accept = useRef<HTMLButtonElement>(null);
  const callId = call?.id;
  useEffect(() => {
    // Has to be read before the card takes the focus, or there would be nothing to return to.
    const before = document.activeElement;
    // Leaving here also means no cleanup, so a focus that was never taken is never given back.
    if (!callId || isWriting(before) || hasOwnKeys(before)) return undefined;
    // Not at the button: whoever scrolls with the space bar would be on the air.
    accept.current?.closest<HTMLElement>('[role=alertdialog]')?.focus();
    // If the person has meanwhile focused something else, that stays; only a lost focus is put
    // back.
    return () => {
      if (isFocusLost() && before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, [callId]);
  if (!call) return null;
  if (isNativeApp()) return <PhoneIncomingCall call={call} />;
  const { name } = callerOf(call);
  return (
    <RingingCard
      label={translate('Incoming call')}
      call={call}
      about={call.title === name ? null : call.title}
    >
      <Button ref={accept} icon={<Phone />} onClick={() => void calls.accept()}>
        {translate('Accept')}
      </Button>
      <Button variant="danger" icon={<PhoneOff />} onClick={() => calls.decline()}>
        {translate('Decline')}
      </Button>
    </RingingCard>
  );
}
