/*
 * Draws the chat card for one call from two sources. The message's card says whether the call is
 * live, missed or ended, and the store of this page says whether the person is in it here. Only
 * when the call is live and this page is idle does it also look at the call's people, to find out
 * whether the person has joined on another device. That answer changes the button's words, not
 * what it does: joining accepts the call by its id.
 */
import { Phone, PhoneMissed } from 'lucide-react';
import type { CallCard } from '#shared/records/calls.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import { callStore } from '#web/foundation/call-state.ts';
import card from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useCallPeople } from '../queries.ts';
import { useCallAction } from './use-call-action.ts';

/** A call in the conversation in which it began: who is there, and the way to it. */
export function CallCardView({ message, card: shown }: CardProps<CallCard>) {
  const { id, status } = shown;
  const isLive = status === 'live';
  // A call that is still ringing here does not count as being in it, though the store may already
  // hold its id.
  const isHere = useStorePart(
    callStore,
    ({ call, phase }) => call?.id === id && (phase === 'connecting' || phase === 'live'),
  );
  const isIdle = useStorePart(callStore, ({ phase }) => phase === 'idle');
  const join = useCallAction((calls) => calls.accept(id));
  const { data: call } = useCallPeople(id, isLive && !isHere && isIdle);
  // `call.identity` is compared with each membership id, so the person's own entry must be there
  // with the state `joined`; merely being listed is not enough. The first two conditions are
  // tested again because people fetched earlier may still be at hand after the call ended or was
  // joined here.
  const isElsewhere =
    isLive &&
    !isHere &&
    call?.people.some(({ membershipId, state }) => membershipId === call.identity && state === 'joined');
  const Icon = status === 'missed' ? PhoneMissed : Phone;
  return (
    <section
      aria-label={translate('Call: {status}', { status: statusName(status) })}
      className={classes(card.card, card.event, isLive && card.live)}
    >
      <Icon />
      <p>
        <span dir="auto">{message.author?.name ?? translate('Someone')}</span> {translate('started a call')}
      </p>
      <p className={card.status}>
        {isLive && <i aria-hidden="true" />}
        {statusLine(shown)}
      </p>
      {isHere && <p className={card.status}>{translate('You’re in this call')}</p>}
      {isElsewhere && <p className={card.status}>{translate('You’re in this call on another device')}</p>}
      {isLive && !isHere && (
        <Button size="sm" disabled={!isIdle} onClick={() => join.mutate()}>
          {isElsewhere ? translate('Continue the call here') : translate('Join call')}
        </Button>
      )}
    </section>
  );
}

function statusName(status: CallCard['status']): string {
  if (status === 'live') return translate('Live');
  return status === 'missed' ? translate('Missed call') : translate('Call ended');
}

function statusLine({ status, people: n, minutes }: CallCard): string {
  if (status === 'missed') return translate('Missed call');
  // An ended call without a known length reads as 0 min.
  if (status === 'ended') return translate('Call ended · {n} min', { n: minutes ?? 0 });
  return n === 1 ? translate('Live · 1 person') : translate('Live · {n} people', { n });
}
