import { useMutation } from '@tanstack/react-query';
import { ApiError } from '#web/foundation/api.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { saveEmailDraft } from './queries.ts';
import type { EmailStore, UnsentEmail } from './unsent-email.ts';
import type { Recipients } from './use-send-email.ts';

/** Shares the e-mail with everyone who sends from its mailbox, without its files and its password. */
export function useSaveEmailDraft(store: EmailStore) {
  const toast = useToast();
  const tellFailure = useFailureToast();
  return useMutation({
    mutationFn: async ({ mailboxId, to, cc, bcc }: Recipients & { mailboxId: string }) => {
      // Under the same id again when the answer is lost.
      const draft = store.get().draft ?? { id: crypto.randomUUID(), seen: null };
      store.set((email) => ({ ...email, draft }));
      /** By the time the answer comes, another draft may stand in the composer. */
      const note = (saved: UnsentEmail['draft']) =>
        store.set((email) => (email.draft?.id === draft.id ? { ...email, draft: saved } : email));
      const { subject, text, priority, client, lockedDays } = store.get();
      const content = {
        mailboxId,
        to: [...to],
        cc: [...cc],
        bcc: [...bcc],
        subject,
        text,
        priority,
        client,
        locked: lockedDays && { days: lockedDays },
        seen: draft.seen,
      };
      try {
        const { id, updatedAt } = await saveEmailDraft(draft.id, content);
        note({ id, seen: updatedAt });
      } catch (error) {
        // What a colleague made of the draft stays, and this becomes one of its own when it is saved again.
        if (error instanceof ApiError && [404, 409].includes(error.status)) note(null);
        throw error;
      }
    },
    onSuccess: () =>
      toast(
        translate('Draft saved. It is in Inbox, Drafts, for you and everyone who sends from this mailbox.'),
      ),
    onError: tellFailure,
  });
}
