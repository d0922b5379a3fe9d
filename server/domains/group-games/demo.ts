/** Group games in the demo company's channel for breaks: one to join, one that is over. */
import { randomUUID } from 'node:crypto';
import { get, insert, sql, update } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo } from '#server/core/demo.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import type { GroupGameInvitation } from '#shared/rules/games.ts';
import { groupGames } from '#shared/vocabulary/games.ts';
import { addGroupGame } from './posting.ts';

/**
 * Must run after the demo team's channel is written, since it looks the channel up and throws
 * without it.
 */
export function writeDemoGroupGames(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const channel = get<{ id: string }>(
    sql`select id from conversations where organizationId = ${organizationId} and name = 'coffee-break'`,
  );
  if (!channel) throw new Error('The demo company has no channel for breaks.');
  const post = (
    host: string,
    invitation: GroupGameInvitation,
    players: readonly string[],
    minutes: number,
  ) => {
    // The game and its message share this id, by which they are joined later.
    const id = randomUUID();
    const member = { organizationId, membershipId: idOf(host) };
    const recordId = addGroupGame(id, member, invitation);
    const { name: text } = groupGames[invitation.kind];
    const card = { name: 'groupGame', recordId } as const;
    addMessage(channel.id, { id, authorId: member.membershipId, text, card, at: minutesAgo(minutes) });
    // Replaces the list of players, with the host first and the names turned into membership ids.
    update('groupGames', { players: JSON.stringify([host, ...players].map(idOf)) }, sql`id = ${id}`);
    return id;
  };

  const sprint = post('Ben', { kind: 'sprint', options: {} }, ['Ella', 'Leo'], 18);
  // In each pair the right ones come first, then the wrong ones; they get those names below.
  const counts = { [idOf('Ben')]: [14, 2], [idOf('Ella')]: [17, 1], [idOf('Leo')]: [14, 0] };
  const state = {
    sums: [],
    counts: Object.fromEntries(Object.entries(counts).map(([id, [right, wrong]]) => [id, { right, wrong }])),
  };
  // The row is set straight to its end without a move being played, so life, outcome, phase and
  // state have to fit together here.
  const over = { life: 'finished', outcome: 'done', phase: 'over', phaseCount: 2, version: 50 };
  update('groupGames', { ...over, state: JSON.stringify(state) }, sql`id = ${sprint}`);

  // Nothing but its players is updated afterwards, so otherwise it stays as addGroupGame wrote it.
  post('Ella', { kind: 'sketch', options: {} }, ['Ben', 'Jonas'], 2);

  // The right answer comes first in each entry, hence correct is 0; the answers are mixed when a
  // game asks them.
  for (const [question = '', ...answers] of QUESTIONS) {
    insert('triviaQuestions', {
      id: randomUUID(),
      organizationId,
      question,
      answers: JSON.stringify(answers),
      correct: 0,
      createdAt: minutesAgo(60),
    });
  }
}

/**
 * Read only when the function above runs, so it may stand below it. Calling that function while
 * this module is still loading would fail.
 */
const QUESTIONS = [
  ['What did Marlow & Finch sell in its first year?', 'Wood stoves', 'Boilers', 'Radiators', 'Fans'],
  ['Who waters the plants in the depot?', 'Whoever comes first', 'Ben', 'Ella', 'Nobody'],
];
