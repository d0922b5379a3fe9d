/** A visit that everybody has time for is booked by asking Sibbo, and a board that it lays out ticks off tickets. */
import type { Page } from '@playwright/test';
import { all, get, sql, update, write } from '#server/core/database.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { makeCrm, openBadLine } from '#server/outside/halvo-crm/testing.ts';
import type { BoardSnapshot, OpenedBoard } from '#shared/records/boards.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { expectAccessible } from './support/accessible.ts';
import { ownServer } from './support/own-server.ts';
import { type Colleague, expect, test } from './support/test.ts';

/** The next Monday but one. */
const monday = (() => {
  // Works in UTC throughout, so the day and its ISO text cannot disagree near midnight.
  // `(getUTCDay() + 6) % 7` counts the days since Monday: Monday gives 0, Sunday 6. From a
  // Wednesday that is 14 - 2 = 12 days on, from a Sunday 8, from a Monday 14. The result thus lies
  // 8 to 14 days ahead, and the visit is never in the past.
  const day = new Date();
  day.setUTCDate(day.getUTCDate() + 14 - ((day.getUTCDay() + 6) % 7));
  return day.toISOString().slice(0, 10);
})();

const userOf = ({ membershipId }: Colleague): string =>
  get<{ userId: string }>(sql`select userId from memberships where id = ${membershipId}`)?.userId ?? '';

/** Looks for a time with everybody first, and then proposes a visit, or a board. */
function answer({ words, rounds, team = [], focus }: AgentEngineInput): object {
  // Tested before `rounds`, so a request for a board is answered at once, without a lookup.
  if (/board/.test(words)) {
    const tickets = {
      kind: 'tickets',
      heading: 'To answer',
      view: 'needs_reply',
      words: null,
      ticketIds: null,
    };
    const list = { kind: 'list', heading: 'Bring along', items: ['The long ladder', 'Two valves'] };
    const payload = {
      title: 'Monday',
      parts: [{ kind: 'calendar', heading: null, day: monday }, tickets, list],
    };
    return { kind: 'answer', text: 'A column for each.', proposals: [{ kind: 'board.make', payload }] };
  }
  // The engine is asked twice for one visit: with no rounds yet it asks for free times, and with a
  // round behind it it falls through to the proposal.
  if (rounds.length === 0) {
    // Leaves out the asker and anybody without an id. For Ann's question about Ben, only Ben's id
    // remains.
    const others = team.flatMap(({ me, id }) => (me || !id ? [] : id));
    const args = { from: monday, to: monday, minutes: 60, with: others };
    return { kind: 'lookup', lookups: [{ tool: 'calendar.free', args }] };
  }
  // Proposes 09:00 on purpose: the test later picks 15:00, so a booking at 09:00 would show that
  // the pick was ignored. `{time:en}` stands in the reply so that its words can follow the time
  // picked.
  const payload = {
    title: 'Boiler visit',
    start: `${monday}T09:00:00Z`,
    minutes: 60,
    clientId: null,
    video: false,
    reply: { ticketId: focus.ticketId, body: 'Hello Helen,\n\nwe come on {time:en}.' },
  };
  const proposals = [{ kind: 'crm.appointment', payload }];
  return { kind: 'answer', text: 'Ben has time, too.', cards: ['look1'], proposals };
}

const sheet = (page: Page) => page.getByRole('dialog', { name: 'Sibbo', exact: true });
const ask = async (page: Page, words: string) => {
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await sheet(page).getByRole('textbox', { name: 'Ask Sibbo anything' }).fill(words);
  await page.keyboard.press('Enter');
};

test('a visit is booked once, at the time that its reply names, and a board ticks off a ticket', async ({
  browser,
  server,
  team,
}) => {
  const [ann, ben] = [await team.join('Ann Lee', 'owner'), await team.join('Ben Ray')];
  const { organizationId, api } = ann;
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  // Holds the reply for 30 seconds, which leaves time to see the countdown and to read the hold
  // from the ticket.
  await api.patch('/api/v1/varno-settings', { data: { replyHoldSeconds: 30 } });
  const crm = makeCrm('Marlow Heating');
  crm.employ(userOf(ann), 'owner');
  crm.employ(userOf(ben), 'staff');
  await api.put('/api/v1/crm-link', { data: crm.link() });
  const line = await openBadLine();
  // The link is made with the CRM's own details first. Only then is its address replaced, so that
  // later calls run over the line whose answers can be lost.
  write(() => update('crmLinks', { url: line.url }, sql`organizationId = ${organizationId}`));
  const ticketId = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  const engine = await startAiEngine();
  engine.teach('sibbo', answer);
  const settings = { VARNO_AI_URL: engine.address, VARNO_AI_MODEL: 'right' };
  // Needs the engine's address in its settings, so the engine has to be running by now.
  const own = await ownServer(server, browser, [ann], settings);
  const [page] = own.pages;

  await page.goto(`/app/tickets/${ticketId}`);
  await ask(page, 'When can Ben and I look at her boiler?');
  const free = sheet(page).getByRole('region', { name: 'Free together' });
  await expect(free.getByText('You and Ben · Monday to Friday, 9 to 5')).toBeVisible();
  const time = (name: string) => free.getByRole('button', { name, exact: true });
  await expect(time('9:00 AM')).toHaveAttribute('aria-pressed', 'true');
  await expectAccessible(page);
  await time('3:00 PM').click();
  await expect(time('3:00 PM')).toHaveAttribute('aria-pressed', 'true');
  const card = sheet(page).getByRole('region', { name: 'Book in Halvo CRM and reply' });
  await expect(card.getByText(/we come on Monday.* at 3:00\sPM/)).toBeVisible();

  // The CRM has it, and nobody hears of it.
  line.loseAnswers(true);
  // The first click books in the CRM but its answer is lost, so the card shows an alert. The
  // second click repeats the same booking with the line restored.
  await card.getByRole('button', { name: 'Book and reply' }).click();
  await expect(card.getByRole('alert')).toContainText('it happens once');
  line.loseAnswers(false);
  await card.getByRole('button', { name: 'Book and reply' }).click();
  await expect(card.getByText(/^Goes out in \d+ s$/)).toBeVisible();
  const booked = all<{ at: string }>(
    sql`select content ->> 'at' as at from standInCrm where company = ${crm.company} and kind = 'appointment'`,
  );
  expect(booked).toEqual([{ at: `${monday}T15:00:00.000Z` }]);
  const ticket = async () => (await (await page.request.get(`/api/v1/tickets/${ticketId}`)).json()) as Ticket;
  expect((await ticket()).holds).toMatchObject([{ text: expect.stringMatching(/at 3:00\sPM/) }]);

  // The sheet is still open from the first question, so this fills its box directly; `ask` would
  // click the button that opens it.
  await sheet(page).getByRole('textbox', { name: 'Ask Sibbo anything' }).fill('Put that on a board');
  await page.keyboard.press('Enter');
  await sheet(page).getByRole('button', { name: 'Make board' }).click();
  await sheet(page).getByRole('link', { name: 'Open the board' }).click();
  await expect(page.getByText('Draft · only you see it')).toBeVisible();
  // The space after `#1` keeps a note that begins with `#10` from matching.
  await tapNote(page, '#1 ');
  await page.getByRole('button', { name: 'Mark done' }).click();
  await expect(page.getByRole('button', { name: 'Done · Reopen' })).toBeVisible();
  expect((await ticket()).status).toBe('done');
  // The server goes first, since it is the one that calls the engine and the line.
  await own.end();
  await engine.stop();
  line.close();
});

/** Notes are painted, so one is found by where it lies. */
async function tapNote(page: Page, words: string): Promise<void> {
  const id = new URL(page.url()).pathname.split('/').at(-1) ?? '';
  // Opening the board yields the key under which its snapshot is read.
  const { key } = (await (
    await page.request.post(`/api/v1/boards/${id}/open`, { headers: { 'x-ketto-request': '1' } })
  ).json()) as OpenedBoard;
  const { items } = (await (await page.request.get(`/api/j/${key}/snapshot`)).json()) as BoardSnapshot;
  const note = items.find((item) => item.kind === 'note' && item.data.text.startsWith(words));
  const stage = page.getByRole('application', { name: 'Board' });
  // Waits until the board has published its view; without that, the place to click could not be
  // worked out.
  await expect(stage).toHaveAttribute('data-view', /./);
  const [x = 0, y = 0, scale = 1] = ((await stage.getAttribute('data-view')) ?? '').split(',').map(Number);
  const middle = { x: (note?.x ?? 0) + (note?.w ?? 0) / 2, y: (note?.y ?? 0) + (note?.h ?? 0) / 2 };
  // Turns board coordinates into pixels on the stage. A note at x 200, 100 wide, has its middle at
  // 250; with the view starting at 50 and a scale of 0.5, the click lands at (250 - 50) * 0.5 =
  // 100.
  await stage.click({ position: { x: (middle.x - x) * scale, y: (middle.y - y) * scale } });
}
