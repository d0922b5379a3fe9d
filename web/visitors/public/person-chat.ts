/** A chat with a person of the team, as its visitor's page reads and writes it. */
import type { PersonChatMessage, PersonChatNews } from '#shared/records/live-chat.ts';
import { waitOrAbort } from '#web/foundation/wait-or-abort.ts';
import { HelpError, helpJson } from './help-fetch.ts';

/** For so long the server holds a request open while there is nothing new. */
export const personChatWaitSeconds = 25;
const personChatRetryMs = 5000;
/** On top of it, for the answer. */
const ANSWER_MS = 15_000;

type Poll = { wait?: number; after?: string | undefined; signal?: AbortSignal };

/** What came after the message `after`; everything without it. */
export async function pollPersonChat(
  token: string,
  { wait, after, signal }: Poll = {},
): Promise<PersonChatMessage[]> {
  const query = new URLSearchParams({
    ...(wait !== undefined && { wait: String(wait) }),
    ...(after !== undefined && { after }),
  }).toString();
  const patience = (wait ?? 0) * 1000 + ANSWER_MS;
  const path = `/api/lc/chat${query && `?${query}`}`;
  const { messages } = await helpJson<PersonChatNews>(path, { token, signal, patience });
  return messages;
}

export async function sendPersonChat(
  token: string,
  text: string,
  clientKey: string,
): Promise<PersonChatMessage> {
  const { message } = await helpJson<{ message: PersonChatMessage }>('/api/lc/chat/messages', {
    method: 'POST',
    token,
    json: { text, clientKey },
  });
  return message;
}

type Following = {
  signal: AbortSignal;
  /** First all there are, then each time what is new. */
  onMessages: (messages: PersonChatMessage[]) => void;
  /** The chat has ended. */
  onGone: () => void;
};

/**
 * Hears of every message until the signal comes. Only what this reads moves the place up to which the page has everything:
 * a message of one's own may have overtaken answers that came while the line was down.
 */
export async function followPersonChat(
  token: string,
  { signal, onMessages, onGone }: Following,
): Promise<void> {
  let after: string | undefined;
  while (!signal.aborted) {
    const isHidden = document.visibilityState === 'hidden';
    const wait = isHidden ? 0 : personChatWaitSeconds;
    try {
      const messages = await pollPersonChat(token, { after, wait, signal });
      if (signal.aborted) return;
      after = messages[messages.length - 1]?.id ?? after;
      onMessages(messages);
      if (isHidden) await untilShown(signal);
    } catch (error) {
      if (signal.aborted) return;
      if (error instanceof HelpError && error.status === 404) {
        onGone();
        return;
      }
      await waitOrAbort(personChatRetryMs, signal);
    }
  }
}

/**
 * Browsers open few connections to one server, and each wait takes one: the tabs that nobody looks at ask now and then
 * instead.
 */
async function untilShown(signal: AbortSignal): Promise<void> {
  const shown = new AbortController();
  const look = () => {
    if (signal.aborted || document.visibilityState === 'visible') shown.abort();
  };
  document.addEventListener('visibilitychange', look);
  signal.addEventListener('abort', look);
  await waitOrAbort(personChatWaitSeconds * 1000, shown.signal);
  document.removeEventListener('visibilitychange', look);
  signal.removeEventListener('abort', look);
}
