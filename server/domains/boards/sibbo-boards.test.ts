/*
 * Checks boards proposed in a chat by sending requests to a test server as Ann, who asks for them,
 * and Ben, her colleague. A test first teaches the engine its proposal with `proposing`, then
 * `boardFor` asks in the chat and confirms the card, and the notes' links are read and ticked
 * through the board's own routes. The settings are one object that all tests share, so what a test
 * changes there must be put back.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addCrmTask } from '#server/domains/crm/public/tasks.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { BoardLink } from '#shared/records/boards.ts';
import type { SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import type { Task } from '#shared/records/tasks.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { SAMPLE_BOARD_TITLE } from '#shared/vocabulary/boards.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';
const engine = await startAiEngine();
afterAll(engine.stop);
// The last test empties the engine's address, so it is set again before each test and their order
// does not matter.
beforeEach(() => {
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
});

/**
 * Each test gets an organization of its own. `ticket` is handed out as a function, so that a test
 * decides itself which tickets there are, all in one mailbox.
 */
async function team() {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann', 'owner'), server.join(organizationId, 'Ben')];
  await allowQimo(ann);
  const mailboxId = makeMailbox(organizationId);
  return { ann, ben, ticket: (subject: string) => makeTicket(organizationId, { mailboxId, subject }) };
}
/**
 * Taken from what `join` gives, so it fits Ben as well as Ann.
 */
type Ann = Awaited<ReturnType<typeof team>>['ann'];

/**
 * Has to come before `boardFor`, as the engine gives this answer when the chat asks it. The parts
 * are the only thing that differs between tests.
 */
const proposing = (...parts: object[]) =>
  engine.teach('sibbo', () => ({
    kind: 'answer',
    text: 'Here it is.',
    proposals: [{ kind: 'board.make', payload: { title: 'Today', parts } }],
  }));

/**
 * Goes the whole way from question to board. The second confirmation must bring the same result,
 * with the same board id, and not a second board.
 */
async function boardFor(ann: Ann, words: string) {
  const { actions } = (await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', { ask: 'chat', words })).body;
  const [card] = actions as [SibboAction<'board.make'>];
  const confirm = () => ann.ask<SibboAction>('POST', `/sibbo/agent/actions/${card.id}/confirm`);
  const { result } = (await confirm()).body;
  // The answer was lost, and it is pressed again.
  expect((await confirm()).body.result).toEqual(result);
  return { card: card.card, boardId: result?.boardId ?? '' };
}

// The part kinds all appear once. Calendar and tasks come without a heading, to see that the card
// fills in the usual ones.
test('notes of a board stand for their tickets and tasks, which are ticked off there', async () => {
  const { ann, ben, ticket } = await team();
  const id = ticket('No hot water');
  const task = { title: 'Order the valve', steps: [], assigneeId: null, client: null };
  const { body: made } = await ann.ask<Task>('POST', '/tasks', { ...task, clientKey: crypto.randomUUID() });
  proposing(
    { kind: 'calendar', heading: null },
    { kind: 'tasks', heading: null },
    { kind: 'tickets', heading: 'To answer', view: 'needs_reply', words: null, ticketIds: null },
    { kind: 'list', heading: 'Bring along', items: ['The long ladder'] },
  );
  const { card, boardId } = await boardFor(ann, 'Put my day on a board');
  expect(card.parts.map(({ heading }) => heading)).toEqual(['Calendar', 'Tasks', 'To answer', 'Bring along']);

  // Until she shares it, it is hers.
  const links = async (who: Ann) =>
    (await who.ask<{ links: BoardLink[] }>('GET', `/boards/${boardId}/links`)).body.links;
  // Ben gets 404 and not 403, so the answer does not tell him that there is such a board.
  expect((await ben.ask('GET', `/boards/${boardId}/links`)).status).toBe(404);
  const found = await links(ann);
  // `toMatchObject` also compares the length of arrays: two links and no more, so the notes of the
  // calendar and the list stand for nothing. The ticket comes first, although the tasks were
  // proposed before it.
  expect(found).toMatchObject([
    { kind: 'ticket', done: false, canTick: true, url: `/app/tickets/${id}` },
    { kind: 'task', done: false, canTick: true },
  ]);
  for (const { itemId } of found) {
    const ticked = await ann.ask('POST', `/boards/${boardId}/links/${itemId}`, { done: true });
    expect(ticked.body).toEqual({ done: true });
  }
  expect((await links(ann)).map(({ done }) => done)).toEqual([true, true]);
  // Reads the ticket and then the task by their own routes, to see that the ticks reached them and
  // not just the board.
  expect((await ann.ask<Ticket>('GET', `/tickets/${id}`)).body.status).toBe('done');
  const { data } = (await ann.ask<{ data: Task[] }>('GET', '/tasks/mine')).body;
  expect(data).toMatchObject([{ id: made.id, status: 'done' }]);

  // Shared, it is everybody's. A task that Ben cannot reach is a plain note to him.
  expect((await ann.ask('POST', `/boards/${boardId}/approve`, { conversationId: null })).status).toBe(204);
  expect((await links(ben)).map(({ kind }) => kind)).toEqual(['ticket']);
  const taskNote = found.find(({ kind }) => kind === 'task')?.itemId;
  // The note's id comes from Ann's links, as Ben's list leaves it out. Knowing the id must not
  // help him.
  expect((await ben.ask('POST', `/boards/${boardId}/links/${taskNote}`, { done: false })).status).toBe(404);
});

// Ann has no tasks of her own here, so the single link that is expected can only be the one from
// the CRM.
test('tasks in the CRM are notes too, which are ticked off there', async () => {
  const { ann, ben } = await team();
  const crm = makeCrm();
  // Only Ann is employed in the CRM. That Ben is not decides what he gets at the end.
  crm.employ(ann.userId, 'owner');
  await ann.ask('PUT', '/crm-link', crm.link());
  const { id } = await addCrmTask(ann, { title: 'Send the offer' }, crypto.randomUUID());
  proposing({ kind: 'tasks', heading: null });
  const { boardId } = await boardFor(ann, 'Put my tasks on a board');
  const links = async (who: Ann) =>
    (await who.ask<{ links: BoardLink[] }>('GET', `/boards/${boardId}/links`)).body.links;
  const [link] = await links(ann);
  expect(link).toMatchObject({ kind: 'task', done: false, canTick: true });
  const tick = (who: Ann) => who.ask('POST', `/boards/${boardId}/links/${link?.itemId}`, { done: true });
  expect((await tick(ann)).status).toBe(200);
  // Looks into the CRM's own record, since the board's list alone would not show that the tick
  // arrived there.
  expect(crm.record('task', id ?? '')?.done).toBe(true);
  expect(await links(ann)).toMatchObject([{ done: true }]);

  // Ben does not work there.
  await ann.ask('POST', `/boards/${boardId}/approve`, { conversationId: null });
  expect(await links(ben)).toEqual([]);
  // He can open the shared board by now, so it is the CRM task behind the note that he is refused.
  expect((await tick(ben)).status).toBe(403);
});

test('where there is no room for another board, its card waits, and can be put away', async () => {
  const { ann } = await team();
  proposing({ kind: 'calendar', heading: null });
  const question = { ask: 'chat', words: 'Put my day on a board' };
  const { body } = await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', question);
  // Both presses go to the same action, which shows that a refused confirmation leaves the card
  // usable.
  const press = (what: string) => ann.ask('POST', `/sibbo/agent/actions/${body.actions[0]?.id}/${what}`);
  // At 0 even the first board is one too many, so the test needs no other boards to fill the
  // limit.
  settings.openBoards = 0;
  expect(await press('confirm')).toMatchObject({ status: 409, body: { error: { code: 'too_many' } } });
  // Also lifts the limit for the tests that follow, as `beforeEach` does not touch it.
  settings.openBoards = null;
  expect((await press('dismiss')).status).toBe(204);
});

// Without an address no engine is asked, so this test teaches it nothing and the proposal is a
// made-up one.
test('a board that was made without an AI engine says so, and is not shared', async () => {
  settings.ai.url = '';
  const { ann, ticket } = await team();
  ticket('No hot water');
  const { card, boardId } = await boardFor(ann, 'Make a board of my day');
  expect(card.title.startsWith(SAMPLE_BOARD_TITLE)).toBe(true);
  // The title is what first marked the board as made up. Changing it behind the server's back
  // shows that the refusal rests on what was stored when the board was made, and that a new name
  // does not get round it.
  write(() => update('boards', { title: 'All real' }, sql`id = ${boardId}`));
  expect((await ann.ask('POST', `/boards/${boardId}/approve`, { conversationId: null })).status).toBe(403);
});
