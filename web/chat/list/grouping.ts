/** Which messages stand together under one name, and where a list of them is divided. */
import type { ChatMessage } from '#shared/records/chat.ts';
import { isSameDay } from '#web/foundation/format.ts';

const GROUPED_WITHIN_MS = 5 * 60_000;

type Grouped = Pick<ChatMessage, 'kind' | 'author' | 'app' | 'deleted' | 'at'>;

/** Whether a message goes on what stands above it, so that it needs no picture and no name. */
export function continuesMessage(previous: Grouped | undefined, message: Grouped): boolean {
  if (!previous || previous.deleted || previous.kind !== 'text' || message.kind !== 'text') return false;
  const writer = writerId(message);
  return (
    writer !== undefined &&
    writer === writerId(previous) &&
    Date.parse(message.at) - Date.parse(previous.at) < GROUPED_WITHIN_MS &&
    isSameDay(previous.at, message.at)
  );
}

const writerId = ({ author, app }: Grouped) => author?.membershipId ?? app?.id;

/** The same for the first of the reader's messages that are on their way. */
export const continuesWithPending = (
  last: Grouped | undefined,
  membershipId: string | undefined,
  at: string,
): boolean =>
  last !== undefined && last.author?.membershipId === membershipId && continuesMessage(last, { ...last, at });

/** A message with what the list shows above it. */
export type ListedMessage = {
  message: ChatMessage;
  isFirstOfDay: boolean;
  /** The first that the person had not read when they came. */
  isFirstUnread: boolean;
  isCompact: boolean;
};

/** The first message that the reader, who had read as far as `readSeq`, does not know. */
export const firstAfter = (readSeq: number, messages: readonly ChatMessage[], readerId: string | undefined) =>
  messages.find(({ seq, author }) => seq > readSeq && author?.membershipId !== readerId);

/** `readSeq`: how far the reader had read; 0 when they are new here. */
export function listed(
  messages: readonly ChatMessage[],
  readSeq: number,
  readerId: string | undefined,
): ListedMessage[] {
  const firstUnread = readSeq > 0 ? firstAfter(readSeq, messages, readerId) : undefined;
  return messages.map((message, place) => {
    const previous = messages[place - 1];
    const isFirstOfDay = !previous || !isSameDay(previous.at, message.at);
    return {
      message,
      isFirstOfDay,
      isFirstUnread: place > 0 && message === firstUnread,
      isCompact: !isFirstOfDay && continuesMessage(previous, message),
    };
  });
}
