import type { MessageLine } from '#shared/records/chat.ts';
import { translate } from '#web/foundation/words.ts';

/** What was said, for one line of a list. */
export function messageSnippet({
  text,
  gif,
  forwarded,
  sharedTicket,
}: Pick<MessageLine, 'text' | 'gif' | 'forwarded' | 'sharedTicket'>): string {
  if (text) return text;
  if (sharedTicket) return translate('Shared ticket #{number}', { number: sharedTicket.number ?? '' });
  if (gif) return translate('GIF');
  if (!forwarded) return '';
  return translate('Forwarded: {text}', { text: forwarded.gif ? translate('GIF') : forwarded.text });
}

/** The same behind the subject of an e-mail. */
export const subjectAndSnippet = (message: MessageLine): string =>
  [message.email?.subject, messageSnippet(message)].filter(Boolean).join(': ');
