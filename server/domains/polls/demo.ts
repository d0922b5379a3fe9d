/*
 * Puts a poll with votes into one channel of the demo company, then the message that shows it. The
 * channel and the voters are looked up by name, so the demo team has to be written first.
 */
import { randomUUID } from 'node:crypto';
import { get, insert, sql } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo } from '#server/core/demo.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';

const QUESTION = 'Summer party: what shall we do?';
/**
 * Leo is named twice, which is why the poll allows multiple answers.
 */
const VOTES = [
  ['Barbecue at the depot', ['Ben', 'Jonas', 'Leo']],
  ['Boats on the river', ['Ella', 'Leo']],
  ['Bowling', ['Tomas']],
] as const;

export function writeDemoPoll(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const channel = get<{ id: string }>(
    sql`select id from conversations where organizationId = ${organizationId} and name = 'boiler-team'`,
  );
  if (!channel) throw new Error('The demo company has no boiler team.');
  // Poll and message share this id. The poll comes first, which its deferred foreign key allows
  // within one transaction.
  const id = randomUUID();
  const options = JSON.stringify(VOTES.map(([text]) => text));
  insert('polls', { id, organizationId, question: QUESTION, options, multiple: true, anonymous: false });
  VOTES.forEach(([, people], option) => {
    for (const name of people) {
      insert('pollVotes', { pollId: id, option, membershipId: idOf(name), organizationId });
    }
  });
  const card = { name: 'poll', recordId: id } as const;
  addMessage(channel.id, { id, authorId: idOf('Nora'), text: QUESTION, card, at: minutesAgo(5) });
}
