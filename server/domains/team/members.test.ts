/*
 * Tries the member routes on a test server, from the list and changes of role to removal and the
 * handover that follows. Each test begins with team(), which makes an organization of its own with
 * one person for each role, and then sends requests as one of them through `ask`. Most of what is
 * checked is the status or error code, since the rules lie in who is refused and why. The tests on
 * fresh sign-in, tickets and mailboxes first prepare rows that the routes then meet.
 */
import { expect, test } from 'vitest';
import { run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import type { TeamMembers } from '#shared/records/team.ts';

const server = openTestServer();

/**
 * There is exactly one Owner at first, which the tests of the last Owner count on. Ben joins
 * without naming a role and serves as ordinary staff.
 */
function team() {
  const organizationId = server.organization('Tea house');
  return {
    organizationId,
    owner: server.join(organizationId, 'Olga', 'owner'),
    admin: server.join(organizationId, 'Ada', 'admin'),
    staff: server.join(organizationId, 'Ben'),
    guest: server.join(organizationId, 'Gus', 'guest'),
  };
}
type Somebody = ReturnType<typeof team>['owner'];

const pathOf = ({ membershipId }: Somebody) => `/organization/members/${membershipId}`;
const setRole = (who: Somebody, whose: Somebody, role: string) => who.ask('PATCH', pathOf(whose), { role });

// Who acts, on whom, the new role and the status. Where both names are the same, people change
// themselves: an Admin may step down, but the only Owner gets 409. 403 is a missing right, and 422
// is a guest, who has no role to change.
test.each<
  [who: 'owner' | 'admin' | 'staff', whose: 'owner' | 'admin' | 'staff' | 'guest', role: string, number]
>([
  ['owner', 'admin', 'owner', 204],
  ['admin', 'staff', 'admin', 204],
  ['admin', 'admin', 'staff', 204],
  ['admin', 'staff', 'owner', 403],
  ['admin', 'admin', 'owner', 403],
  ['admin', 'owner', 'staff', 403],
  ['staff', 'staff', 'admin', 403],
  ['owner', 'owner', 'admin', 409],
  ['owner', 'guest', 'staff', 422],
])('%s makes %s %s: %i', async (who, whose, role, status) => {
  // Anew for each row: the first one makes a second Owner, and in a shared organization the Owner
  // who steps down later would no longer be the last.
  const people = team();
  expect((await setRole(people[who], people[whose], role)).status).toBe(status);
});

test('the last Owner stays, also when two act at once', async () => {
  const { owner, admin, staff } = team();
  await setRole(owner, admin, 'owner');
  // Both are Owners here and each demotes the other. The first request makes Ada staff, so the
  // second, which reads her rights anew inside its write, gets 403 instead of leaving nobody as
  // Owner.
  const both = await Promise.all([setRole(owner, admin, 'staff'), setRole(admin, owner, 'staff')]);
  expect(both.map(({ status }) => status)).toEqual([204, 403]);
  expect((await owner.ask('DELETE', pathOf(owner))).status).toBe(422);

  // Who was an Owner a moment ago removes nobody either.
  expect((await admin.ask('DELETE', pathOf(staff))).status).toBe(403);
});

test('changes of access ask for a fresh sign-in', async () => {
  const { owner, staff } = team();
  // Puts the recent sign-in of all sessions in the past, while the sessions themselves go on.
  write(() => run(sql`update sessions set recentAuthUntil = '2020-01-01T00:00:00.000Z'`));
  const answers = await Promise.all([
    setRole(owner, staff, 'admin'),
    owner.ask('DELETE', pathOf(staff)),
    owner.ask('POST', `${pathOf(staff)}/temporary-password`),
    owner.ask('POST', '/organization/members/direct', {
      displayName: 'Dan',
      email: 'dan@x.example',
      role: 'staff',
    }),
  ]);
  expect(answers.map(({ body }) => (body as { error: { code: string } }).error.code)).toEqual(
    Array.from({ length: 4 }, () => 'reauth_required'),
  );
});

test('open pages of somebody with another role begin anew, and those of somebody removed find no organization', async () => {
  const { owner, staff, organizationId } = team();
  const ticket = makeTicket(organizationId);
  // Opened before the change of role, since the test is about a page that is already listening.
  const answer = await server.fetch('/api/v1/events', {
    headers: { authorization: `Bearer ${staff.token}` },
  });
  const reader = answer.body?.pipeThrough(new TextDecoderStream()).getReader();
  await setRole(owner, staff, 'read_only');
  let heard = '';
  // Collects the pieces, as an event may arrive split over two of them. If the stream ends first,
  // the words added here stop the loop and make the next check fail, instead of reading for ever.
  while (!heard.includes('event: reset')) heard += (await reader?.read())?.value ?? 'event: reset, never';
  expect(heard).not.toContain('never');
  expect((await staff.ask('PATCH', `/tickets/${ticket}`, { status: 'done' })).status).toBe(403);

  await owner.ask('DELETE', pathOf(staff));
  expect((await staff.ask<Me>('GET', '/me')).body.organizations).toEqual([]);
});

test('the list goes on until everybody is there, people of the same name too', async () => {
  const { organizationId, admin, staff } = team();
  // Four times kim and three times Kim, which are equal without regard to case, so only the ids
  // can put them in order across pages of two.
  for (let number = 0; number < 7; number += 1) server.join(organizationId, number % 2 ? 'Kim' : 'kim');
  const read = async (who: Somebody) => {
    const ids: string[] = [];
    // The empty start leaves `after` out of the first request; later ones pass on `next` until it
    // is null.
    for (let after: string | null = ''; after !== null; ) {
      const query: string = after && `&after=${after}`;
      const { body } = await who.ask<TeamMembers>('GET', `/organization/members?limit=2${query}`);
      ids.push(...body.data.map(({ id }) => id));
      after = body.next;
    }
    // Both numbers are needed: the first shows that nobody is missing, the second that nobody came
    // twice.
    return [ids.length, new Set(ids).size];
  };
  // Four from team() and seven more make 11. Ben does not see Gus, so he counts 10, which also
  // tries a last page that is exactly full.
  expect(await read(admin)).toEqual([11, 11]);
  // Guests are not on the team.
  expect(await read(staff)).toEqual([10, 10]);
});

test('a mailbox that only the leaver saw is not lost with them', async () => {
  const { owner, staff, organizationId } = team();
  const mailboxId = makeMailbox(organizationId, [staff]);
  const ticket = makeTicket(organizationId, { mailboxId });
  await staff.ask('PATCH', `/tickets/${ticket}`, { assigneeMembershipId: staff.membershipId });
  await owner.ask('DELETE', pathOf(staff));
  // Not even the Owner sees the ticket while its mailbox has no one left; the handover below is
  // what opens it to them.
  expect((await owner.ask('GET', `/tickets/${ticket}`)).status).toBe(404);
  const path = `/team/former/${staff.membershipId}/handover`;
  const { body } = await owner.ask('POST', path, { toMembershipId: owner.membershipId });
  expect(body).toEqual({ tickets: 1, mailboxes: 1, channels: 0, conversations: 0 });
  expect((await owner.ask('GET', `/tickets/${ticket}`)).status).toBe(200);
});
