import { useMutation, useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { ApiError } from '#web/foundation/api.ts';
import { secondsUntil, useSecondsUntil } from '#web/foundation/countdown.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { momentHere } from '#web/foundation/server-clock.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { writeReplyOn } from '#web/tickets/public/write-reply-on.ts';
import { cheerMascot } from '../public/cheer.ts';
import { readAction, undoAction, waitingActionsQuery } from '../queries.ts';
import { actionDoneWords, cardToName } from './words.ts';

export type OnChanged = (action: SibboAction) => void;

/** What a card asks of the server. `then` runs once it is done, also when the card is out of sight by then. */
export function useCardRequest<Input = void, Answer = SibboAction>(
  actions: readonly Pick<SibboAction, 'id'>[],
  onChanged: OnChanged,
  send: (input: Input) => Promise<Answer>,
  then: (answer: Answer) => void,
) {
  const isUnderway = useRef(false);
  const request = useMutation({
    mutationFn: async (input: Input) => {
      try {
        return await send(input);
      } finally {
        isUnderway.current = false;
      }
    },
    onSuccess: then,
    onError: (error) => {
      // It may have been pressed in another window, or be done although another server gave no answer.
      if (error instanceof ApiError) for (const { id } of actions) void showAsItStands(id, onChanged);
    },
  });
  return {
    ...request,
    /** The second press of a double one comes before its button rests. */
    mutate: (input: Input) => {
      if (isUnderway.current) return;
      isUnderway.current = true;
      request.mutate(input);
    },
  };
}

async function showAsItStands(id: string, onChanged: OnChanged): Promise<void> {
  try {
    onChanged(await readAction(id));
  } catch {
    // The card stays as it is.
  }
}

/** A card that was pressed in another window, or got other words there, says so here: nobody sends what they do not see. */
export function useOtherWindows(actions: readonly SibboAction[], onChanged: OnChanged): void {
  const waiting = actions.filter(({ status }) => status === 'proposed');
  const { data } = useQuery({ ...waitingActionsQuery, enabled: waiting.length > 0 });
  /** Those that the list has had: it may be older than the answer. */
  const known = useRef(new Set<string>());
  const compare = useEffectEvent((listed: readonly SibboAction[]) => {
    for (const action of waiting) {
      const now = listed.find(({ id }) => id === action.id);
      const isOther = now ? JSON.stringify(now) !== JSON.stringify(action) : known.current.has(action.id);
      if (now) known.current.add(now.id);
      if (isOther) void showAsItStands(action.id, onChanged);
    }
  });
  useEffect(() => {
    if (data) compare(data);
  }, [data]);
}

/** Words of a reply that was not sent go on in its ticket's reply box. Those of the ticket's own draft wait there anyway. */
export function unsentWords({
  card,
  status,
  result,
}: SibboAction): { ticketId: string; number: number; words: string } | null {
  const reply =
    card.kind === 'crm.appointment'
      ? card.reply
      : card.kind === 'ticket.reply' || card.kind === 'file.reply'
        ? card
        : null;
  if (!reply || ('isDraft' in reply && reply.isDraft) || result?.keptAsDraft) return null;
  if (status !== 'undone' && status !== 'failed') return null;
  return { ticketId: reply.ticket.id, number: reply.ticket.number, words: reply.body };
}

/** Puts them there. */
export function useGiveBack(): (action: SibboAction) => void {
  const writerId = useMe().me.membership?.id ?? '';
  return (action) => {
    const unsent = unsentWords(action);
    if (unsent) writeReplyOn(writerId, unsent.ticketId, unsent.words);
  };
}

/** Takes back what was done. */
export function useUndo(onChanged: OnChanged): (id: string) => Promise<SibboAction> {
  const giveBack = useGiveBack();
  return async (id) => {
    const undone = await undoAction(id);
    giveBack(undone);
    onChanged(undone);
    return undone;
  };
}

/** Takes the place of the toast that said it was done. What stays all the same is told there too: the card may be out of sight. */
export function useTellUndone(): (action: Pick<SibboAction, 'id' | 'result'>) => void {
  const toast = useToast();
  return ({ id, result }) => {
    const left = result?.leftAlone?.find(({ number }) => number === null);
    const undone = result?.keptAsDraft ? translate('Not sent. It is in Inbox, Drafts.') : translate('Undone');
    if (left) toast(translateSaid(left.reason), 'error', undefined, id);
    else toast(undone, 'ok', undefined, id);
  };
}

/** Tells what was just done, and offers the way back for as long as an e-mail waits. */
export function useActionDoneToast(onChanged: OnChanged): (action: SibboAction) => void {
  const toast = useToast();
  const tellFailure = useFailureToast();
  const undo = useUndo(onChanged);
  const tellUndone = useTellUndone();
  return (action) => {
    const { id, result, undoUntil } = action;
    const sendsAt = momentHere(result?.sendsAt);
    const waits = secondsUntil(sendsAt) > 0;
    cheerMascot();
    toast(
      waits ? <GoesOut name={cardToName(action.card)} at={sendsAt} /> : actionDoneWords(action),
      'ok',
      undoUntil === null
        ? undefined
        : {
            label: translate('Undo'),
            ...(waits && { until: momentHere(undoUntil) }),
            onClick: () => void undo(id).then(tellUndone, tellFailure),
          },
      id,
    );
  };
}

function GoesOut({ name, at }: { name: string | null; at: number }) {
  const left = useSecondsUntil(at);
  const [first] = useState(left);
  const words = (s: number) =>
    name
      ? translate('Sent to {name} · goes out in {s} s', { name, s })
      : translate('Sent · goes out in {s} s', { s });
  return (
    <>
      {/* Read out once, not each second. */}
      <span className={text.hidden}>{words(first)}</span>
      <span aria-hidden="true">{words(Math.max(1, left))}</span>
    </>
  );
}
