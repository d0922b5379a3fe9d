/*
 * Follows the removal of one person from other apps, from the list of apps to each app's answer.
 * Seats are written straight into the database, Ann asks over the routes, and a background job
 * carries the requests out. The job runner is therefore started for the whole file and stopped at
 * the end, and the test polls for the outcome.
 */
import { afterAll, expect, test } from 'vitest';
import { insert, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { ElsewhereApp, ElsewhereRemoval } from '#shared/records/team.ts';

const server = openTestServer();
const stopJobs = jobs.start?.();
afterAll(() => stopJobs?.());

test('other apps are asked to remove somebody too, and tell why they do not', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben');
  // Each row is a product, an organization in it, Ann's role and Ben's role. Null means that Ben
  // has no seat there.
  const places = [
    ['halvocrm', 'ours', 'owner', 'staff'],
    ['halvobookkeeping', 'books', 'staff', 'staff'],
    ['halvobookkeeping', 'shop', 'owner', null],
    ['quillmoor', 'old', 'owner', 'staff'],
  ] as const;
  write(() => {
    for (const [product, orgId, anns, bens] of places) {
      const seat = { product, orgId };
      // A seat belongs to somebody through the address, so it has to be the one that the test
      // server gives its people.
      insert('seatsElsewhere', { ...seat, email: `${ann.userId}@test.example`, role: anns });
      if (bens) insert('seatsElsewhere', { ...seat, email: `${ben.userId}@test.example`, role: bens });
    }
  });
  const path = `/organization/members/${ben.membershipId}`;
  const apps = async () => (await ann.ask<{ apps: ElsewhereApp[] }>('GET', `${path}/elsewhere`)).body.apps;
  // The shop is missing because Ben has no seat in it. Ann is mere staff in the books, yet they
  // count as removable here: that app decides for itself when it is asked.
  expect((await apps()).map(({ app, canRemove }) => [app, canRemove])).toEqual([
    ['Halvo Bookkeeping', true],
    ['Halvo CRM', true],
    ['Quillmoor', false],
  ]);
  // Ben is removed here first. The routes below still have to find him by his old membership.
  await ann.ask('DELETE', path);
  // All four places are asked for, but just two requests come out: the shop is not on Ben's list,
  // and Quillmoor cannot be asked.
  const targets = places.map(([product, orgId]) => ({ product, orgId }));
  const { requested } = (
    await ann.ask<{ requested: { id: string; app: string }[] }>('POST', `${path}/remove-elsewhere`, {
      targets,
    })
  ).body;
  expect(requested.map(({ app }) => app)).toEqual(['Halvo Bookkeeping', 'Halvo CRM']);
  const ids = requested.map(({ id }) => id);
  const answers = async () =>
    (await ann.ask<{ removals: ElsewhereRemoval[] }>('POST', '/organization/removals/status', { ids })).body
      .removals;
  // The answers arrive in the background and in no fixed order, so they are compared as a map by
  // app. The books refuse because Ann is no admin there.
  await expect
    .poll(async () => new Map((await answers()).map(({ app, status, reason }) => [app, [status, reason]])))
    .toEqual(
      new Map([
        ['Halvo Bookkeeping', ['refused', 'not_admin']],
        ['Halvo CRM', ['removed', null]],
      ]),
    );
  // Where the removal was refused, the seat is still listed and can be seen.
  expect((await apps()).map(({ app }) => app)).toEqual(['Halvo Bookkeeping', 'Quillmoor']);
});
