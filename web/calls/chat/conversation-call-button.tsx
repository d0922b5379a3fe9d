/*
 * Offers the call button at the head of a conversation. If a call is running there, the button
 * joins it; otherwise it starts one, for those who may post and are not guests. In a channel,
 * starting first asks the server whom to ring, and may open a sheet to choose from. Joining,
 * starting and asking are separate mutations that block the button together, so one press cannot
 * overtake another.
 */
import { useQuery } from '@tanstack/react-query';
import { Phone } from 'lucide-react';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { liveCallQuery, readRingable } from '../queries.ts';
import { WhomToRingSheet } from '../sheets/whom-to-ring-sheet.tsx';
import style from './call-button.module.css';
import { useCallAction } from './use-call-action.ts';

/** Joins the call that runs in the conversation, or starts one. Notes to oneself and tickets have none. */
export function ConversationCallButton({ conversation }: { conversation: Conversation }) {
  // The check stands in a component of its own so that the hooks below, with their query for a
  // running call, do not run at all for such conversations.
  const { kind, self } = conversation;
  return kind === 'ticket' || self ? null : <CallButton conversation={conversation} />;
}

function CallButton({ conversation: { id, kind, can } }: { conversation: Conversation }) {
  const isGuest = useIsGuest();
  const phase = useStorePart(callStore, (state) => state.phase);
  const current = useStorePart(callStore, (state) => state.call?.id);
  const running = useQuery(liveCallQuery(id)).data?.call;
  // Null keeps the sheet closed; a list opens it, even an empty one.
  const [offered, setOffered] = useState<readonly NamedPerson[] | null>(null);
  const join = useCallAction<string>((calls, callId) => calls.accept(callId));
  const start = useCallAction<readonly string[]>((calls, ring) => calls.start(id, { ring }));
  // When the answer says `all`, the call starts at once without a `ring` list. Otherwise this ends
  // with the sheet open, and nothing starts until the person confirms there.
  const ask = useCallAction(async (calls) => {
    const { all, people } = await readRingable(id);
    if (all) await calls.start(id);
    else setOffered(people);
  });
  const isBeginning = join.isPending || start.isPending || ask.isPending;
  // Being in any call blocks the button, not only in the call of this conversation.
  const isDisabled = phase !== 'idle' || isBeginning;

  if (running) {
    const isHere = running.id === current && (phase === 'connecting' || phase === 'live');
    return (
      <Button
        size="sm"
        icon={<Phone />}
        busy={isBeginning}
        disabled={isDisabled}
        aria-label={isHere ? translate('In this call') : undefined}
        className={style.call}
        onClick={() => join.mutate(running.id)}
      >
        {isHere ? <span>{translate('In this call')}</span> : translate('Join call')}
      </Button>
    );
  }
  // Comes after the branch for a running call, so guests and people who may not post can still
  // join one, only not begin one.
  if (isGuest || !can.post) return null;
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        icon={<Phone />}
        aria-label={translate('Start a call')}
        title={translate('Start a call')}
        busy={isBeginning}
        disabled={isDisabled}
        className={style.call}
        onClick={() => (kind === 'channel' ? ask.mutate() : start.mutate([]))}
      >
        <span>{translate('Call')}</span>
      </Button>
      {offered && (
        <WhomToRingSheet
          people={offered}
          onStart={(ring) => {
            // The sheet closes before the call starts, so the button's busy state shows the
            // progress.
            setOffered(null);
            start.mutate(ring);
          }}
          onClose={() => setOffered(null)}
        />
      )}
    </>
  );
}
