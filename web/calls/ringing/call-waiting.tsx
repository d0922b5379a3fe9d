/*
 * Renders a card for a second call that rings during the current one. The waiting call comes from
 * the call store, and the buttons hand the choice back to `calls`, so nothing is changed or kept
 * here. While a call is already parked, the choice to hold is left out and only ending or
 * declining remains.
 */
import { useCallStore } from '#web/foundation/call-state.ts';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import { callerOf, RingingCard } from './ringing-card.tsx';

/** Somebody else calls while the person talks. */
export function CallWaiting() {
  const { call, waiting, parked } = useCallStore();
  const { organizations } = useMe().me;
  if (!waiting) return null;
  const { title, orgId } = waiting;
  // Stays undefined for a call within the same organization, and also when the person's list has
  // no such id. The title then stands alone.
  const elsewhere = orgId === call?.orgId ? undefined : organizations.find(({ id }) => id === orgId)?.name;
  const about = elsewhere ? translate('{title} · in {vavado}', { title, vavado: elsewhere }) : title;
  return (
    <RingingCard
      label={translate('Another call')}
      call={waiting}
      about={about === callerOf(waiting).name ? null : about}
    >
      {!parked && (
        <Button onClick={() => void calls.answerWaiting('hold')}>{translate('Hold and answer')}</Button>
      )}
      <Button variant="secondary" onClick={() => void calls.answerWaiting('end')}>
        {translate('End and answer')}
      </Button>
      <Button variant="danger" onClick={() => calls.declineWaiting()}>
        {translate('Decline')}
      </Button>
    </RingingCard>
  );
}
