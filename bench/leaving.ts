/**
 * Somebody leaves with 200 open tickets, ten channels and ten conversations, and a colleague takes them over: each within
 * 50 ms, in a company of fifty with 20,000 tickets.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { now } from '#server/core/clock.ts';
import { closeDatabase, openDatabase, run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startServer } from '../tests/support/server.ts';

const ROUNDS = 15;
const OPEN = 200;
const TICKETS = 20_000;

/**
 * The middle time, so that one slow round does not count for much: of 15 sorted times the one at
 * index 7. Without any times it is 0.
 */
const half = (times: readonly number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
const tell = (what: string, times: readonly number[]) =>
  console.log(
    `${half(times).toFixed(1).padStart(8)} ms  ${what} (at most ${Math.max(...times).toFixed(1)} ms)`,
  );

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const olga = makePerson(organizationId, 'Olga', 'owner');
const team = Array.from({ length: 50 }, (_, place) => makePerson(organizationId, `Ann ${place}`));
/**
 * Places 0 to 14 leave, 15 to 29 take over, and 30 to 49 stay as company in the channels. So
 * nobody who takes over has left before. More rounds than 15 would reach into the last group.
 */
const leavers = team.slice(0, ROUNDS);
const successors = team.slice(ROUNDS, ROUNDS * 2);
for (let place = 0; place < TICKETS; place += 1) makeTicket(organizationId);
// Has no condition, so it must run before the leavers get their tickets. Those 200 each, made
// below, keep the status they are made with.
write(() => run(sql`update tickets set status = 'done'`));
leavers.forEach((leaver, round) => {
  const mailboxId = makeMailbox(organizationId, [leaver]);
  const theirs = Array.from({ length: OPEN }, () => makeTicket(organizationId, { mailboxId }));
  // The 200 ids travel as one JSON parameter, which `json_each` unfolds into rows, so one
  // statement assigns them all.
  const ids = JSON.stringify(theirs);
  write(() =>
    run(
      sql`update tickets set assigneeId = ${leaver.membershipId} where id in (select value from json_each(${ids}))`,
    ),
  );
  for (let place = 0; place < 10; place += 1) {
    const name = `channel-${round}-${place}`;
    // Every second channel is private, five of the ten.
    makeConversation([leaver, ...team.slice(30)], { name, private: place % 2 === 0 });
    // Places 40 to 49, so each of the ten conversations is with somebody else.
    const direct = makeConversation([leaver, team[40 + place] ?? olga], { kind: 'direct' });
    write(() => addMessage(direct, { authorId: leaver.membershipId, text: 'Hello', at: now() }));
  }
});
closeDatabase();

const server = await startServer(data);
const ask = async (method: string, path: string, body?: object) => {
  const start = performance.now();
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${olga.token}`, 'x-ketto-request': '1' },
    body: body && JSON.stringify(body),
  });
  // The body belongs to the measured time. A refusal throws and ends the run, or a quick error
  // would pass for a quick result.
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
  return { ms: performance.now() - start, text };
};
const removing: number[] = [];
const handing: number[] = [];
let given = '';
for (const [round, { membershipId }] of leavers.entries()) {
  // The removal has to come first, as the handover is asked of a former member. One leaver follows
  // the other, so no two requests slow each other.
  removing.push((await ask('DELETE', `/organization/members/${membershipId}`)).ms);
  const toMembershipId = successors[round]?.membershipId;
  const answer = await ask('POST', `/team/former/${membershipId}/handover`, { toMembershipId });
  handing.push(answer.ms);
  given = answer.text;
}
console.log(`Each hands over ${given}`);
tell(`to remove somebody with ${OPEN} open tickets`, removing);
tell('to hand them over', handing);
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
