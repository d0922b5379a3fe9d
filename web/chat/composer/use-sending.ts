import { useMutation } from '@tanstack/react-query';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import { dueTime } from '#web/foundation/format.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { WritingPlace } from '../data/pending-message.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { useReplyContext } from '../rows/reply-context.tsx';
import { scheduleMessage } from '../scheduled/queries.ts';
import { accessOf, mentionsOf, takeMessage, type UnsentStore, writeText } from './unsent-message.ts';

/** Sends what a composer holds, now or later. `known`: whom a whole name tags. `onGone`: this text has left the composer. */
export function useSending(
  place: WritingPlace,
  sender: MessageSender,
  store: UnsentStore,
  uploads: Uploads,
  known: readonly MentionPerson[],
  onGone: (text: string) => void,
) {
  const reply = useReplyContext();
  const toast = useToast();
  const target = reply?.target;

  const contentOf = () => {
    const message = store.get();
    const { text, urgent, draftKey, saved: knownDraft } = message;
    return {
      text: text.trim(),
      mentions: mentionsOf(message, known),
      ...(urgent && { urgent }),
      draftKey,
      knownDraft,
    };
  };
  function empty() {
    const { text } = store.get();
    takeMessage(store);
    reply?.clear();
    onGone(text.trim());
  }

  /** One message, and more of them when it has too many files. */
  function send() {
    const [batch, ...more] = uploads.handOffBatches();
    const access = accessOf(store.get());
    const { crm } = store.get();
    void sender.send(
      {
        ...contentOf(),
        ...(access.length > 0 && { access }),
        ...(target && { quote: makeQuote(target) }),
        ...(crm && { crm }),
        ...(batch && { batch }),
      },
      ...more.map((next) => ({ text: '', batch: next })),
    );
    empty();
  }

  const scheduling = useMutation({
    mutationFn: (sendAt: string) => {
      // Also files without a text get a key: when the answer is lost, a second attempt is known by it.
      writeText(store, store.get().text);
      const links = uploads.sendable.flatMap(({ link }) => link?.id ?? []);
      return scheduleMessage(place, {
        ...contentOf(),
        sendAt,
        ...(uploads.ready.length > 0 && { fileIds: uploads.ready.map(({ id }) => id) }),
        ...(links.length > 0 && { linkIds: links }),
        ...(target && { quoteId: target.id }),
      });
    },
    onSuccess: ({ sendAt }) => {
      uploads.clear();
      empty();
      toast(translate('Scheduled for {when}', { when: dueTime(sendAt) }));
    },
  });
  return { send, scheduling };
}
