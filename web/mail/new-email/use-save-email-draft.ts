import { useMutation } from '@tanstack/react-query';
import { ApiError } from '#web/foundation/api.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { saveEmailDraft } from './queries.ts';
import type { EmailStore } from './unsent-email.ts';
import type { Recipients } from './use-send-email.ts';

/** Shares the e-mail with everyone who sends from its mailbox, without its files and its password. */
export function useSaveEmailDraft(store: EmailStore) {
  const toast = useToast();
  const tellFailure = useFailureToast();
  return useMutation({
    mutationFn: ({ mailboxId, to, cc, bcc }: Recipients & { mailboxId: string }) => {
      // Under the same id again when the answer is lost.
      const draft = store.get().draft ?? { id: crypto.randomUUID(), seen: null };
      store.set((email) => ({ ...email, draft }));
      const { subject, text, priority, client, lockedDays } = store.get();
      return saveEmailDraft(draft.id, {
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
      });
    },
    onSuccess: ({ id, updatedAt }) => {
      store.set((email) => ({ ...email, draft: { id, seen: updatedAt } }));
      toast(
        translate('Draft saved. It is in Inbox, Drafts, for you and everyone who sends from this mailbox.'),
      );
    },
    onError: (error) => {
      // What a colleague made of the draft stays, and this becomes one of its own when it is saved again.
      if (error instanceof ApiError && [404, 409].includes(error.status)) {
        store.set((email) => ({ ...email, draft: null }));
      }
      tellFailure(error);
    },
  });
}
