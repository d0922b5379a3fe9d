import { useMutation } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import type { FileInfo } from '#shared/records/files.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { SendDraft } from '#shared/rules/tickets.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { isOthersTurn, wasRefused } from '#web/foundation/api.ts';
import { askAgain, wasLost } from '#web/foundation/ask-again.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { askUntilAnswered } from '#web/foundation/device/ask-before-leaving.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket } from '../queries.ts';
import type { Recipients } from './recipients.ts';
import { forgetAttempt, isUnanswered, type ReplyStore, withoutSent } from './unsent-reply.ts';

export type Sending = {
  then: AfterSending;
  /** The time that the person chose. */
  sendAt?: string;
  /** Missing where nothing is e-mailed. */
  recipients?: Recipients;
  /** Goes in place of the text as it was typed. */
  translated?: string;
};

export type Sent = Sending & {
  answer: Ticket;
  text: string;
  clientKey: string;
};

/** What every request that sends a reply carries. */
type SendingBody = Omit<SendDraft, 'seen'>;

/**
 * Sends what is in the store, also when its writer leaves the page meanwhile: they are told there if it did not go. What they
 * type after pressing the button stays theirs.
 *
 * Its keys live in the reply itself, not in `sendOnce`: an e-mail that has left cannot be put right, so its page also looks for each key
 * among the ticket's messages, and undoes by it what still waits.
 */
export function useSending(
  ticket: Ticket,
  store: ReplyStore,
  uploads: Uploads,
  post: (body: SendingBody, text: string) => Promise<Ticket>,
  onSent: (sent: Sent) => void,
) {
  const { isShown, tellElsewhere } = useTellElsewhere(ticket.id);
  return useMutation({
    mutationFn: async (sending: Sending) => {
      const { text, earlierKeys } = store.get();
      const files = uploads.ready;
      const attempt = store.get().attempt ?? { clientKey: newClientKey() };
      store.set((old) => ({ ...old, attempt }));
      const isRewritten = watchText(store, text);
      const { clientKey } = attempt;
      const body = {
        ...bodyOf(sending, files, clientKey),
        newestMessageId: ticket.newestMessageId,
        ...(earlierKeys.length > 0 && { insteadOf: [...earlierKeys] }),
      };
      const send = () => askUntilAnswered(post(body, sending.translated ?? text));
      // By news of its ticket the page may know it already.
      const hasArrived = () => !isUnanswered(store.get(), clientKey);
      const answer = await send()
        .catch((error: unknown) => {
          // Whoever is still there presses again, or thinks better of it.
          if (isShown() || !wasLost(error) || hasArrived()) throw error;
          return askAgain(send);
        })
        .catch((error: unknown) => {
          // Whoever has taken it back, or put other words in its place, knows that it did not go.
          const isKnown = wasLost(error) ? hasArrived() : wasRefused(error) && error.code === 'stopped';
          if (!isKnown) tellElsewhere(error);
          // Who may not send any more is told so before anybody looks at the reply, which may have arrived before.
          if (wasRefused(error) && error.status !== 403)
            forgetAttempt(store, clientKey, error.code === 'sent');
          throw error;
        });
      const now = store.get();
      // What has been tried since takes its place, and leaves the box with its own answer.
      if (now.attempt === null || !now.earlierKeys.includes(clientKey)) {
        if (!hasArrived()) store.set((reply) => withoutSent(reply, { text, files }, isRewritten()));
        uploads.clear(files);
      }
      await applyTicket(answer);
      return { ...sending, answer, text, clientKey };
    },
    onSuccess: onSent,
  });
}

/** While the form is there it tells of a failure itself; afterwards a toast does. */
export function useTellElsewhere(ticketId: string) {
  const toast = useToast();
  const navigate = useNavigate();
  const isThere = useRef(false);
  useEffect(() => {
    isThere.current = true;
    return () => {
      isThere.current = false;
    };
  }, []);
  return {
    isShown: () => isThere.current,
    tellElsewhere: (error: unknown) => {
      if (isThere.current || isOthersTurn(error)) return;
      const open = () => void navigate(`/app/tickets/${ticketId}`);
      toast(errorText(error), 'error', { label: translate('Open'), onClick: open });
    },
  };
}

function bodyOf({ then, sendAt, recipients }: Sending, files: readonly FileInfo[], clientKey: string) {
  const { to = '', cc = [] } = recipients ?? {};
  return {
    then,
    clientKey,
    ...(sendAt !== undefined && { sendAt }),
    ...(files.length > 0 && { fileIds: files.map(({ id }) => id) }),
    ...(to !== '' && { to }),
    ...(cc.length > 0 && { cc: [...cc] }),
  };
}

/** Answers whether the text became another one since, and not only a longer one. */
export function watchText(store: ReplyStore, text: string): () => boolean {
  let isRewritten = false;
  const stop = store.subscribe(() => {
    isRewritten ||= !store.get().text.startsWith(text);
  });
  return () => {
    stop();
    return isRewritten;
  };
}
