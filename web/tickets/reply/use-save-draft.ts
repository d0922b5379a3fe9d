/*
 * Saves the text of the reply box as the ticket's draft, then takes out of the box what was saved.
 * The mutation reads the store once, watches it while the request runs, and afterwards trims the
 * store, clears the uploads and applies the returned ticket. A failed request leaves the box and
 * its files as they were and ends in a toast.
 */
import { useMutation } from '@tanstack/react-query';
import type { Ticket } from '#shared/records/tickets.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { applyTicket } from '../queries.ts';
import { saveDraft } from './queries.ts';
import { type ReplyStore, withoutSent } from './unsent-reply.ts';
import { watchText } from './use-sending.ts';

/** Hands the text over to the team, as the ticket's draft. */
export function useSaveDraft({ id: ticketId, newestMessageId }: Ticket, store: ReplyStore, uploads: Uploads) {
  const toast = useToast();
  return useMutation({
    mutationFn: async () => {
      const { text } = store.get();
      const files = uploads.ready;
      // Has to begin before the request. If “Hello” is saved and the box holds “Hello Ann” by
      // then, “Ann” stays; if it holds “Dear Ann”, all of it stays.
      const isRewritten = watchText(store, text);
      const ticket = await saveDraft(ticketId, { text, seen: null, newestMessageId });
      store.set((reply) => withoutSent(reply, { text, files }, isRewritten()));
      uploads.clear(files);
      await applyTicket(ticket);
      // The request carries no files, yet they leave the box with the text, so the toast has to
      // say so.
      return files.length > 0;
    },
    onSuccess: (hadFiles) =>
      toast(
        hadFiles
          ? translate(
              'Draft saved for the team. Files are not kept on a draft: attach them again when it is sent.',
            )
          : translate('Draft saved. Your team sees it on this ticket and in Inbox, Drafts.'),
      ),
    onError: useFailureToast(),
  });
}
