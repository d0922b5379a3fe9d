/*
 * Plays whole set-ups through the routes, from the first request to what has been added to the
 * inbox. The tests share one server and one engine, and each makes an organization of its own
 * through `owner`. Without an engine address the set-up comes from the samples; a test that wants
 * to see what is sent, or to make it fail, sets the address itself. Requests wait for the
 * background work, so a test can read the finished state straight afterwards.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allWorked, goOnWorking } from '#server/domains/qimo/public/work.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { QimoSetup, SetupApplied, SetupInList } from '#shared/records/qimo-setup.ts';
import type { Category, SavedReply, SortingRule } from '#shared/records/tickets.ts';
import type { SetupEngineInput } from '#shared/rules/qimo-setup.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
// goOnWorking is called here at once; what it returns runs at the end.
afterAll(goOnWorking());
// Settings are shared by the tests, so each begins without an engine address and with the model
// that answers well. The list is emptied in place, because `engine` holds on to the same array.
beforeEach(() => {
  settings.ai.url = '';
  settings.ai.model = 'right';
  engine.heard.length = 0;
});

type Answer = { setup: QimoSetup; applied: SetupApplied };

async function owner() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  // The answer was made before the work was done, and is returned after it. That is why the tests
  // see 'generating' in the body of a post and 'idle' in the `read` that follows.
  const post = async (path: string, body: object = {}) => {
    const answer = await ann.ask<Answer>('POST', `/ketto-ai/${path}`, body);
    await allWorked();
    return answer;
  };
  const read = async (id: string) => (await ann.ask<Answer>('GET', `/ketto-ai/setups/${id}`)).body.setup;
  const list = async <Item>(path: string) => (await ann.ask<{ data: Item[] }>('GET', path)).body.data;
  return { organizationId, ann, post, read, list };
}

test('a set-up adds what is missing and was kept, once', async () => {
  const { ann, organizationId, post, read, list } = await owner();
  makeMailbox(organizationId);
  // Same name as the sample's 'Invoices' but for its case, so that applying has to use this one
  // and add no second.
  await ann.ask('POST', '/categories', { name: 'INVOICES', color: 'red' });
  const { setup } = (await post('setups', { industry: 'cleaning' })).body;
  expect(setup).toMatchObject({ work: 'generating', revision: 0, status: 'draft' });
  const written = await read(setup.id);
  expect(written).toMatchObject({ work: 'idle', stage: 'complete', engine: { demo: true } });
  const { varnoCategories, savedReplies } = written.content;
  const [reply] = savedReplies;
  const leaving = { part: 'savedReplies', id: reply?.id, include: false };
  await ann.ask('PATCH', `/ketto-ai/setups/${setup.id}/items`, leaving);

  const { applied } = (await post(`setups/${setup.id}/apply`)).body;
  // One category fewer because INVOICES was there, one reply fewer because it was left out. The
  // rules are as many as the categories, since each sample category brings one.
  expect(applied.added).toEqual({
    varnoCategories: varnoCategories.length - 1,
    varnoRules: varnoCategories.length,
    savedReplies: savedReplies.length - 1,
    acknowledgements: 1,
  });
  // The answer got lost, and the button was pressed once more.
  expect((await post(`setups/${setup.id}/apply`)).body.applied).toEqual(applied);
  // The other route does not repeat the first result: it applies anew and finds nothing left to
  // add.
  expect((await post('setup/apply', { id: setup.id })).body.applied).toEqual({ added: {}, notes: [] });
  const categories = await list<Category>('/categories');
  const rules = await list<SortingRule>('/rules');
  expect(rules.find(({ name }) => name === 'Invoices')?.actions.categoryId).toBe(
    categories.find(({ name }) => name === 'INVOICES')?.id,
  );
  expect((await list<SavedReply>('/saved-replies')).map(({ name }) => name)).not.toContain(reply?.name);
  expect((await ann.ask('PATCH', `/ketto-ai/setups/${setup.id}/items`, leaving)).status).toBe(409);
});

test('after a rewrite, what was left out stays out, and the engine gets names alone', async () => {
  const { ann, post, read } = await owner();
  settings.ai.url = engine.address;
  const { setup } = (await post('setups', { about: 'We clean.', industry: 'cleaning' })).body;
  const [first] = (await read(setup.id)).content.varnoCategories;
  await ann.ask('PATCH', `/ketto-ai/setups/${setup.id}/items`, {
    part: 'varnoCategories',
    id: first?.id,
    include: false,
  });
  // Otherwise `heard[0]` would be a request of the first writing, not that of the rewrite.
  engine.heard.length = 0;
  const changed = (await post(`setups/${setup.id}/improve`, { instruction: 'Fewer rules' })).body.setup;
  expect(changed).toMatchObject({ work: 'generating', revision: 1 });
  const { content } = await read(setup.id);
  expect(content.varnoCategories.map(({ include }) => include)).toEqual([false, true, true, true, true]);
  const heard = JSON.parse(engine.heard[0]?.text ?? '') as SetupEngineInput;
  // What was left out goes in lower case. Only the category was left out, so the rule of that name
  // is still among the earlier ones.
  expect(heard).toMatchObject({ about: 'We clean.', instruction: 'Fewer rules', leftOut: ['new bookings'] });
  expect(heard.earlier.rules).toContain('New bookings');
});

test('what failed can be tried again, and a new one takes the place of a draft', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ann, post, read } = await owner();
  settings.ai.url = engine.address;
  settings.ai.model = 'cut-off';
  const { setup } = (await post('setups', { about: '' })).body;
  expect(await read(setup.id)).toMatchObject({ work: 'failed', workError: 'engine_failed' });
  settings.ai.model = 'right';
  // No instruction: a second try at the same revision.
  await post(`setups/${setup.id}/improve`);
  expect(await read(setup.id)).toMatchObject({ work: 'idle', workError: null, stage: 'complete' });
  const next = (await post('setups')).body.setup;
  const { setups } = (await ann.ask<{ setups: SetupInList[] }>('GET', '/ketto-ai/setups')).body;
  expect(setups.map(({ id, status }) => [id, status])).toEqual([
    [next.id, 'draft'],
    [setup.id, 'archived'],
  ]);
  expect((await post(`setups/${setup.id}/apply`)).status).toBe(409);
});
