/*
 * Gives the three changes that a waiting e-mail allows: moving, sending and cancelling. With a
 * ticket they go through its hold and hand the returned ticket to `applyTicket`; without one they
 * go to the requests for new e-mails. Each ends by refreshing the scheduled list, whether it
 * worked or not.
 */
import { useMutation } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import type { ScheduledEmail } from '#shared/records/emails.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import { notePlace } from '#web/foundation/note-place.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { hasGone } from '../holds/use-hold-actions.ts';
import { useRestoreFromElsewhere } from '../public/restore-reply.ts';
import { applyTicket, moveHold, sendHold } from '../queries.ts';
import { askUndo, useUndoingStore } from '../reply/undoing.ts';
import { cancelNewEmail, moveNewEmail, refreshScheduled, sendNewEmailNow } from './queries.ts';

/** What its writer can still do with an e-mail that waits. Replies do it through their ticket. */
export function useScheduledEmailActions(email: ScheduledEmail) {
  const { id, to, files } = email;
  // Undefined for a new e-mail and for a reply without a ticket; this alone picks the path in all
  // three mutations.
  const ticketId = email.kind === 'reply' ? email.ticket?.id : undefined;
  // A hook cannot be skipped, so a new e-mail asks with an empty id; its path never uses the
  // store.
  const undoing = useUndoingStore(ticketId ?? '');
  const toast = useToast();
  const navigate = useNavigate();
  const restore = useRestoreFromElsewhere();
  // The row goes with its list, and cannot tell that the e-mail was quicker.
  const onError = (error: Error) => {
    // A 409 alone is told by toast; other errors stay in the mutation, where the row or its dialog
    // shows them.
    if (hasGone(error)) toast(error.message, 'error');
  };
  const always = { onError, onSettled: refreshScheduled };
  return {
    moving: useMutation({
      mutationFn: async (sendAt: string) => {
        if (ticketId) await applyTicket(await moveHold(ticketId, id, sendAt));
        else await moveNewEmail(id, sendAt);
      },
      ...always,
    }),
    sending: useMutation({
      mutationFn: async () => {
        // The two paths answer in different shapes, which `onSuccess` tells apart by the key
        // `hasFailed`.
        if (!ticketId) return sendNewEmailNow(id);
        const ticket = await sendHold(ticketId, id);
        await applyTicket(ticket);
        return { hasFailed: ticket.messages.at(-1)?.delivery === 'failed' };
      },
      onMutate: notePlace,
      // `isStillHere` is what `notePlace` returned before the request; asking it after the answer
      // keeps a person who has moved on from being taken to the ticket.
      onSuccess: async (sent, _, isStillHere) => {
        if ('hasFailed' in sent) {
          if (sent.hasFailed) toast(translate('The email was not sent'), 'error');
          else toast(translate('Email sent to {email}', { email: to[0] ?? '' }));
        } else if (sent.ticket && isStillHere()) await navigate(`/app/tickets/${sent.ticket.id}`);
      },
      ...always,
    }),
    cancelling: useMutation({
      mutationFn: async () => {
        if (!ticketId) return cancelNewEmail(id);
        // The ticket returned from here is what sends `onSuccess` down the restoring path.
        const ticket = await askUndo(undoing, ticketId, holdOf(email));
        await applyTicket(ticket);
        return ticket;
      },
      onMutate: notePlace,
      onSuccess: async (ticket, _, isStillHere) => {
        if (ticket) await restore(ticket, holdOf(email), isStillHere);
        // In place of the toast that told of it: its Undo would bring the words a second time.
        else if (files.length > 0) {
          toast(translate('Not sent. It is in Inbox, Drafts, without its attachments.'), 'ok', undefined, id);
        } else toast(translate('Not sent. It is in Inbox, Drafts.'), 'ok', undefined, id);
      },
      ...always,
    }),
  };
}

/** For the reply box of its ticket. */
const holdOf = ({ id, to, cc, text, files, then, draftId, sendAt, at }: ScheduledEmail): TicketHold => ({
  id,
  by: null,
  mine: true,
  to: to[0] ?? '',
  cc,
  text,
  signature: null,
  files,
  then,
  draftId,
  sendAt,
  at,
  scheduled: true,
});
