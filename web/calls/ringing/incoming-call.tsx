import { Phone, PhoneOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useCallStore } from '#web/foundation/call-state.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import { isWriting } from '#web/foundation/is-writing.ts';
import { Button } from '#web/foundation/ui/button.tsx';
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
    // Whoever types would answer with their next space.
    if (callId && !isWriting(document.activeElement)) accept.current?.focus();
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
