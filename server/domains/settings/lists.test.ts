/*
 * Drives the lists of categories, sorting rules and saved replies through their routes, as people
 * with different roles. Most tests start with a new team, so their lists are empty and positions
 * count from 0 although the server is shared. They cover who may add and change, what happens when
 * a request comes twice, how records change places, and that nothing crosses from one organization
 * or person to another.
 */
import { describe, expect, test } from 'vitest';
import { sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Category, SavedReply, SortingRule } from '#shared/records/tickets.ts';

const server = openTestServer();
/**
 * A person together with the means to send requests in their name.
 */
type Asking = ReturnType<typeof server.join>;

const newTeam = () => {
  const organizationId = server.organization();
  return { owner: server.join(organizationId, 'Olga', 'owner'), staff: server.join(organizationId, 'Ann') };
};
/**
 * Says nothing of `runsOn` and `keepChecking`, which the server fills in.
 */
const rule = {
  name: 'Invoices',
  conditions: [{ field: 'subject', op: 'contains', value: 'invoice' }],
  actions: { status: 'done' },
};
const reply = { name: 'Thanks', text: 'Thank you.' };

async function namesAt(who: Asking, list: string): Promise<string[]> {
  const { body } = await who.ask<{ data: { name: string }[] }>('GET', list);
  return body.data.map(({ name }) => name);
}
/**
 * Gives the body whatever the status was, so a refusal only shows in what the test expects next.
 */
async function add<Record>(who: Asking, list: string, record: object): Promise<Record> {
  return (await who.ask<Record>('POST', list, record)).body;
}

// This team is made while the tests are being declared, because the table of the second one names
// its people.
describe('who may change what', () => {
  const { owner, staff } = newTeam();
  const { organizationId } = owner;
  const people = {
    owner,
    staff,
    readOnly: server.join(organizationId, 'Ben', 'read_only'),
    guest: server.join(organizationId, 'Gus', 'guest'),
    stranger: server.join(server.organization(), 'Sam', 'owner'),
  };
  const statuses = (answers: { status: number }[]) => answers.map(({ status }) => status);
  // The answers come in the order of `people`: owner, staff, read only, guest, stranger. The
  // expected lists below are read in that order.
  const asEach = (work: (who: Asking) => Promise<{ status: number }>) =>
    Promise.all(Object.values(people).map(work)).then(statuses);

  test('each list is added to by those in charge of it', async () => {
    const post = (path: string, body: object) => asEach((who) => who.ask('POST', path, body));
    // The stranger's 200 is no leak: as an Owner elsewhere, Sam adds to the list of his own
    // organization.
    expect(await post('/rules', rule)).toEqual([200, 403, 403, 403, 200]);
    expect(await post('/categories', { name: 'Payroll' })).toEqual([200, 403, 403, 403, 200]);
    expect(await post('/saved-replies', reply)).toEqual([200, 200, 403, 403, 200]);
    // Even those who only read may keep replies of their own.
    expect(await post('/my-replies', reply)).toEqual([200, 200, 200, 403, 200]);
  });

  // In the last row the other person is the Owner of the same organization, since one's own
  // replies are closed to colleagues too.
  test.each([
    ['/rules', rule, 'PATCH', owner, people.stranger],
    ['/categories', { name: 'Tax' }, 'PATCH', owner, people.stranger],
    ['/saved-replies', reply, 'PUT', staff, people.stranger],
    ['/my-replies', reply, 'PUT', staff, owner],
  ])('%s of others are out of reach', async (list, record, change, theirs, other) => {
    const { id } = await add<{ id: string }>(theirs, list, record);
    // One after the other, as each answer depends on the one before. Both attempts by the other
    // person must leave the record there for the two that succeed, and the second removal finds
    // nothing.
    const answers = [
      await other.ask(change, `${list}/${id}`, record),
      await other.ask('DELETE', `${list}/${id}`),
      await theirs.ask(change, `${list}/${id}`, { ...record, name: 'Changed' }),
      await theirs.ask('DELETE', `${list}/${id}`),
      await theirs.ask('DELETE', `${list}/${id}`),
    ];
    expect(statuses(answers)).toEqual([404, 404, 204, 204, 404]);
  });
});

test('a category without a colour is plum, and no two have the same name', async () => {
  const { owner } = newTeam();
  // The spaces around the name are dropped before it is kept.
  const payroll = await add<Category>(owner, '/categories', { name: ' Payroll ' });
  expect(payroll).toEqual({ id: payroll.id, name: 'Payroll', color: 'plum', openCount: 0 });
  const tax = await add<Category>(owner, '/categories', { name: 'Tax' });
  // Names are compared without regard to capitals, so `payroll` is taken by `Payroll`.
  expect((await owner.ask('POST', '/categories', { name: 'payroll' })).status).toBe(422);
  expect((await owner.ask('PATCH', `/categories/${tax.id}`, { name: 'Payroll' })).status).toBe(422);
  // Its own name does not stand in its way, so a category can change just its capitals.
  expect((await owner.ask('PATCH', `/categories/${tax.id}`, { name: 'TAX', color: 'red' })).status).toBe(204);
  expect(await namesAt(owner, '/categories')).toEqual(['Payroll', 'TAX']);
});

test('a rule says everything about itself, also what nobody chose', async () => {
  const { owner } = newTeam();
  const { id } = await add<SortingRule>(owner, '/rules', rule);
  // Its answer was lost, and it came again.
  expect((await add<SortingRule>(owner, '/rules', rule)).id).toBe(id);
  // Actions are replaced as a whole: the `done` from the first request is gone, and `status` reads
  // null.
  await owner.ask('PATCH', `/rules/${id}`, { enabled: false, actions: { priority: 'high' } });
  const { body } = await owner.ask<{ data: SortingRule[] }>('GET', '/rules');
  expect(body.data).toEqual([
    {
      id,
      ...rule,
      enabled: false,
      position: 0,
      source: 'person',
      runsOn: 'new_ticket',
      keepChecking: false,
      actions: {
        categoryId: null,
        assigneeMembershipId: null,
        status: null,
        priority: 'high',
        askKettoAi: false,
      },
      matched: 0,
    },
  ]);
});

test('a saved reply whose answer was lost is there once', async () => {
  const { owner, staff } = newTeam();
  for (const list of ['/saved-replies', '/my-replies']) {
    const { id } = await add<SavedReply>(owner, list, reply);
    expect((await add<SavedReply>(owner, list, reply)).id).toBe(id);
    // Another text makes it another reply. The team's list then has two, while the Owner's own
    // list still has one, since the second of those is the staff member's.
    await add(staff, list, { ...reply, text: 'Thanks!' });
  }
  expect(await namesAt(owner, '/saved-replies')).toEqual(['Thanks', 'Thanks']);
  expect(await namesAt(owner, '/my-replies')).toEqual(['Thanks']);
});

test('a rule files nothing under another organization’s people and categories', async () => {
  const [{ owner }, other] = [newTeam(), newTeam()];
  const theirs = await add<Category>(other.owner, '/categories', { name: 'Payroll' });
  const { id } = await add<SortingRule>(owner, '/rules', rule);
  // Two foreign ids, each tried with a new rule and with an existing one, make four refusals.
  const answers = await Promise.all(
    [{ categoryId: theirs.id }, { assigneeMembershipId: other.staff.membershipId }].flatMap((actions) => [
      owner.ask('POST', '/rules', { ...rule, actions }),
      owner.ask('PATCH', `/rules/${id}`, { actions }),
    ]),
  );
  expect(answers.map(({ status }) => status)).toEqual([422, 422, 422, 422]);
});

test('rules change places, even when only one of the two requests arrives', async () => {
  const { owner } = newTeam();
  const rules: SortingRule[] = [];
  for (const name of ['a', 'b', 'c']) {
    rules.push(await add<SortingRule>(owner, '/rules', { ...rule, name }));
  }
  const [a, b, c] = rules as [SortingRule, SortingRule, SortingRule];
  const move = ({ id }: SortingRule, position: number) => owner.ask('PATCH', `/rules/${id}`, { position });
  // a stands at 0 and b at 1. Moving b to 0 gives a the 1, and the other request then finds a
  // where it should be. In the other order it ends the same.
  await Promise.all([move(b, a.position), move(a, b.position)]);
  expect(await namesAt(owner, '/rules')).toEqual(['b', 'a', 'c']);
  // `b.position` is still the 1 from when b was made. By now a stands there, so a takes c's 2.
  await move(c, b.position);
  expect(await namesAt(owner, '/rules')).toEqual(['b', 'c', 'a']);

  // Leaves a gap: b at 0, c at 1, a at 1000. Adding d closes it, so a becomes 2 and d gets 3.
  write(() => update('sortingRules', { position: 1000 }, sql`id = ${a.id}`));
  const last = await add<SortingRule>(owner, '/rules', { ...rule, name: 'd' });
  expect(last.position).toBe(3);
});

test('a starter set adds what is not there yet', async () => {
  const { owner } = newTeam();
  const invoices = await add<Category>(owner, '/categories', { name: 'Invoices' });
  const start = () =>
    owner.ask<{ categories: number; rules: number }>('POST', '/rules/starter', { kind: 'general' });
  const { body: added } = await start();
  // One category was there already, which leaves the rules one ahead.
  expect(added.rules).toBe(added.categories + 1);
  expect((await start()).body).toEqual({ categories: 0, rules: 0 });
  const { body } = await owner.ask<{ data: SortingRule[] }>('GET', '/rules');
  // The rule from the set uses the category that the team had made itself, found by its name.
  expect(body.data.find(({ name }) => name === 'Invoices')?.actions.categoryId).toBe(invoices.id);
});

test('own replies are the person’s alone', async () => {
  const { owner, staff } = newTeam();
  await add<SavedReply>(staff, '/my-replies', { ...reply, name: 'Mine' });
  const { id } = await add<SavedReply>(staff, '/saved-replies', { ...reply, name: 'Ours' });
  expect(await namesAt(staff, '/my-replies')).toEqual(['Mine']);
  expect(await namesAt(owner, '/my-replies')).toEqual([]);
  expect(await namesAt(owner, '/saved-replies')).toEqual(['Ours']);
  expect((await owner.ask('POST', `/saved-replies/${id}/used`)).status).toBe(204);
  // The reply exists, but it is the team's, so it is not found among one's own.
  expect((await owner.ask('POST', `/my-replies/${id}/used`)).status).toBe(404);
});

test('open pages hear of a change', async () => {
  const { owner, staff } = newTeam();
  // Listening starts before the change, or its event could be missed.
  const heard = await staff.listen();
  await add(owner, '/categories', { name: 'Payroll' });
  expect(await heard()).toEqual({ type: 'settings' });
});
