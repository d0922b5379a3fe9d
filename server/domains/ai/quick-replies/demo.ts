/** The demo company's people have sent some replies often enough, and saved others for all. */
import { randomUUID } from 'node:crypto';
import { insert } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import { saveReply } from '#server/domains/settings/public/saved-replies.ts';
import { normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';

/**
 * `toQuestions` is the part of `uses` that answered a question, so it may not be greater than
 * `uses`.
 */
const SENT: readonly [text: string, uses: number, toQuestions: number][] = [
  ['On it.', 7, 5],
  ['Thanks, that helps!', 6, 1],
  ['Yes, go ahead.', 4, 4],
  ['I will look at it this afternoon.', 5, 4],
];

const SAVED: readonly [name: string, text: string][] = [
  [
    'No hot water: first steps',
    'Hello,\n\nI am sorry to hear that you have no hot water. Please look at the pressure gauge under the boiler: it should show between 1 and 1.5 bar. If it shows less, leave the boiler off, and we will come by today.',
  ],
  [
    'Annual boiler service',
    'Hello,\n\nThank you for asking about your annual boiler service. It takes about an hour, and somebody has to be at home. Which day of next week would suit you?',
  ],
  [
    'Wrong address on an invoice',
    'Hello,\n\nI am sorry about the wrong address on your invoice. We will send you a corrected invoice today; there is nothing else for you to do.',
  ],
  [
    'Quote for a bathroom',
    'Hello,\n\nThank you for thinking of us for your bathroom. For a quote we would like to see it first. Would a visit next week suit you? It costs nothing.',
  ],
];

/**
 * Saved replies are written once for the organization, with no membership, while the sent ones are
 * written again for each member: three members would get twelve rows in `usualReplies`.
 */
export function writeDemoReplies(): void {
  const { organizationId, members } = demoTeam(MARLOW_FINCH);
  for (const [name, text] of SAVED) saveReply({ organizationId, membershipId: null }, { name, text });
  for (const { id: membershipId } of members) {
    for (const [text, uses, toQuestions] of SENT) {
      // `plain` comes from the shared normalising function rather than being typed out above, so
      // it follows along when a text or the rule changes. `text` keeps the wording as people see
      // it.
      const plain = normaliseReplyText(text);
      // All rows get the same `lastAt`, so only the two counts tell one reply from another.
      const times = { uses, toQuestions, lastAt: workday(1, '16:20') };
      insert('usualReplies', { id: randomUUID(), membershipId, organizationId, plain, text, ...times });
    }
  }
}
