import { useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';

/** The names of colleagues behind each of their answers, also of those that are just about to go. */
const answersOfOthers = ({ messages, holds }: Ticket, ownId: string | undefined): string[] => [
  ...messages.flatMap(({ kind, author }) =>
    kind === 'out' && author && author.membershipId !== ownId ? [author.name] : [],
  ),
  ...holds.flatMap(({ mine, scheduled, by }) => (mine || scheduled ? [] : [by?.name ?? ''])),
];

/**
 * The customer should not get two answers because two people began one. Asks once before sending, when a colleague has answered since
 * the box was opened.
 */
export function useAnsweredMeanwhile(ticket: Ticket) {
  const answers = answersOfOthers(ticket, useMe().me.membership?.id);
  const [known, setKnown] = useState(answers.length);
  const [waiting, setWaiting] = useState<{ send: () => void; name: string } | null>(null);
  const close = () => {
    setKnown(answers.length);
    setWaiting(null);
  };
  return {
    /** Sends at once, or once the person wants it all the same. */
    unlessAnswered: (send: () => void) => {
      if (answers.length > known) setWaiting({ send, name: answers.at(-1) ?? '' });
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
