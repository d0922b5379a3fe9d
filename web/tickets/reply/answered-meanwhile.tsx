import { useEffect, useEffectEvent, useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import { hasWords, type ReplyStore } from './unsent-reply.ts';

/** The names of colleagues behind each of their answers, also of those that are just about to go. `until`: only those from before. */
const answersOfOthers = (
  { messages, holds }: Ticket,
  ownId: string | undefined,
  until?: string,
): string[] => [
  ...messages.flatMap(({ kind, author, at }) =>
    kind === 'out' && author && author.membershipId !== ownId && (!until || at <= until) ? [author.name] : [],
  ),
  ...holds.flatMap(({ mine, scheduled, by, at }) =>
    mine || scheduled || (until && at > until) ? [] : [by?.name ?? ''],
  ),
];

/**
 * The customer should not get two answers because two people began one. Asks once before sending, when a colleague has answered since
 * the words were begun. `writtenAt`: they are the team's draft, from that time.
 */
export function useAnsweredMeanwhile(ticket: Ticket, store: ReplyStore, writtenAt?: string) {
  const ownId = useMe().me.membership?.id;
  const answers = answersOfOthers(ticket, ownId);
  const count = answers.length;
  const noted = useStorePart(store, ({ answersBefore }) => answersBefore);
  const known = noted ?? answersOfOthers(ticket, ownId, writtenAt).length;
  const note = () => store.set((reply) => ({ ...reply, answersBefore: count }));
  const [waiting, setWaiting] = useState<{ send: () => void; name: string } | null>(null);
  const close = () => {
    note();
    setWaiting(null);
  };

  // Whoever comes back to words of theirs began them before what they find now.
  const begin = useEffectEvent(() => {
    if (!writtenAt && (noted === null || !hasWords(store.get()))) note();
  });
  useEffect(() => begin(), []);
  // A colleague took theirs back, and may send another one.
  const lower = useEffectEvent((left: number) => {
    if (noted !== null && left < noted) note();
  });
  useEffect(() => lower(count), [count]);

  return {
    /** Sends at once, or once the person wants it all the same. */
    unlessAnswered: (send: () => void) => {
      if (count > known) setWaiting({ send, name: answers.at(-1) ?? '' });
      else send();
    },
    question: (
      <ConfirmDialog
        open={waiting !== null}
        title={translate('{name} has answered meanwhile', { name: waiting?.name || translate('Someone') })}
        text={translate('Read that answer first. What you wrote stays here.')}
        confirmLabel={translate('Send mine too')}
        onConfirm={() => {
          close();
          waiting?.send();
        }}
        onCancel={close}
      />
    ),
  };
}
