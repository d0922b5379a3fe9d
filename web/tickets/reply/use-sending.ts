import { useMutation } from '@tanstack/react-query';
import type { FileInfo } from '#shared/records/files.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { SendDraft } from '#shared/rules/tickets.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { applyTicket } from '../queries.ts';
import type { Recipients } from './recipients.ts';
import { forgetAttempt, type ReplyStore, withoutSent } from './unsent-reply.ts';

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
 * Sends what is in the store, also when its writer leaves the page meanwhile. What they type after pressing the button
 * stays theirs.
 */
export function useSending(
  ticket: Ticket,
  store: ReplyStore,
  uploads: Uploads,
  post: (body: SendingBody, text: string) => Promise<Ticket>,
  onSent: (sent: Sent) => void,
) {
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
      const answer = await post(body, sending.translated ?? text).catch((error: unknown) => {
        // Who may not send any more is told so before anybody looks at the reply, which may have arrived before.
        if (wasRefused(error) && error.status !== 403) forgetAttempt(store, clientKey, error.code === 'sent');
        throw error;
      });
      store.set((reply) => withoutSent(reply, { text, files }, isRewritten()));
      uploads.clear(files);
      await applyTicket(answer);
      return { ...sending, answer, text, clientKey };
    },
    onSuccess: onSent,
  });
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
