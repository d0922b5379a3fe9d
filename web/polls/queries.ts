/*
 * Makes the two requests that change a poll, each addressed by the id of its message, and returns
 * the poll found in the server's answer.
 */
import type { Poll } from '#shared/records/polls.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** `options`: all that the person votes for from now on. */
export async function sendVote(messageId: string, options: readonly number[]): Promise<Poll> {
  const { poll } = await apiRequest<{ poll: Poll }>('PUT', `/chat/messages/${messageId}/vote`, { options });
  return poll;
}

export async function closePoll(messageId: string): Promise<Poll> {
  const { poll } = await apiRequest<{ poll: Poll }>('POST', `/chat/messages/${messageId}/poll/close`);
  return poll;
}
