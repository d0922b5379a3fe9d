/** The demo company's people have sent some replies often enough. */
import { randomUUID } from 'node:crypto';
import { insert } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import { normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';

const SENT: readonly [text: string, uses: number, toQuestions: number][] = [
  ['On it.', 7, 5],
  ['Thanks, that helps!', 6, 1],
  ['Yes, go ahead.', 4, 4],
  ['I will look at it this afternoon.', 5, 4],
];

export function writeDemoReplies(): void {
  const { organizationId, members } = demoTeam(MARLOW_FINCH);
  for (const { id: membershipId } of members) {
    for (const [text, uses, toQuestions] of SENT) {
      const plain = normaliseReplyText(text);
      const times = { uses, toQuestions, lastAt: workday(1, '16:20') };
      insert('usualReplies', { id: randomUUID(), membershipId, organizationId, plain, text, ...times });
    }
  }
}
