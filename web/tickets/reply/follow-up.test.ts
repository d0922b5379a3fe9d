/*
 * Checks that the follow-up's date stays English while the app runs in Arabic.
 */
import { expect, test } from 'vitest';
import type { TicketMessage } from '#shared/records/messages.ts';
import { setLanguage } from '#web/foundation/words.ts';
import { followUpFor } from './follow-up.ts';

test('a customer reads when it was sent in the language of the sentence', async () => {
  await setLanguage('ar');
  const email = { subject: 'Your boiler', at: '2027-01-02T10:00:00.000Z' } as TicketMessage;
  // Hour and time zone stay open, since they depend on the machine.
  expect(followUpFor(email)).toMatch(
    /^Please disregard my earlier email “Your boiler” sent Jan 2, 2027, [\d:]+\s[AP]M \S+\. /,
  );
});
