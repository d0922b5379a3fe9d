/** What somebody writes to go after an e-mail that they are about to recall. */
import type { TicketMessage } from '#shared/records/messages.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import type { Store } from '#web/foundation/store.ts';

type FollowUp = { text: string | null };
/** Null for the words that stand there by themselves. */
export const USUAL: FollowUp = { text: null };

/** Stays when one only looks up something else and comes back. Once the e-mail is recalled, `ReplyArea` empties it. */
export const followUpStore = (writerId: string | undefined, messageId: string): Store<FollowUp> =>
  unsentStore(`recall.${writerId}.${messageId}`, USUAL);

const inEnglish = (time: string) =>
  // oxlint-disable-next-line no-restricted-properties -- whatever the sender's own language: the customer reads it
  new Intl.DateTimeFormat('en', {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    // Who knows by which clocks they live.
    timeZoneName: 'short',
  }).format(new Date(time));

export function followUpFor({ subject, at, locked }: TicketMessage): string {
  const email = subject ? `my earlier email “${subject}”` : 'my earlier email';
  const sentence = `Please disregard ${email} sent ${inEnglish(at)}. It went out by mistake.`;
  return `${sentence}${locked ? ' Its link no longer works.' : ''}\n\n`;
}
