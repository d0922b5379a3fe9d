import type { ChatMessage } from '#shared/records/chat.ts';
import { cardViews } from '../features.ts';

/** Answers messages once the code of their cards is there: a row that grew later would move what somebody reads. */
export async function withCards<Answer>(
  reading: Promise<Answer>,
  messagesOf: (answer: Answer) => readonly ChatMessage[],
): Promise<Answer> {
  const answer = await reading;
  const messages = messagesOf(answer);
  const needed = cardViews.filter(([name]) => messages.some((message) => message[name] !== undefined));
  const code = needed.flatMap(([, { Card }]) => Card.preload?.() ?? []);
  // A card whose code does not come says so in its place.
  if (code.length > 0) await Promise.allSettled(code);
  return answer;
}
