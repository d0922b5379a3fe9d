/*
 * Chooses the name shown as the writer of a message.
 */
import type { TicketMessage } from '#shared/records/messages.ts';
import { inEnglish } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

type Written = Pick<TicketMessage, 'kind' | 'from' | 'author' | 'byQimo' | 'autoReply' | 'sentOutside'>;

export function writerName({ kind, from, author, byQimo, autoReply, sentOutside }: Written): string {
  // An empty name counts as missing, so the address takes its place.
  const sender = from.name || from.email;
  if (kind === 'in') return sender || translate('Unknown sender');
  // The checks run from machine to person: an automatic message never shows an author.
  if (byQimo) return inEnglish('Halvo Qimo');
  if (autoReply) return translate('Automatic reply');
  return (sentOutside ? sender : author?.name) || inEnglish('Halvo Varno');
}
