/*
 * Plays a meeting through from its transcript to tasks in the CRM, with a test server, a taught AI
 * engine and a CRM made for tests. The steps build on each other: the CRM is linked and the AI
 * enabled before the summary begins, and the pack is asked for only once the queued work is done.
 * The same pack is then read three times, to see the cards appear, one of them change, and all of
 * them go.
 */
import { expect, test } from 'vitest';
import { fromNow, now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { ReadyPack } from '#shared/records/meetings.ts';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { makeMeeting } from '../public/testing.ts';
import { beginSummary } from './summarizing.ts';

test('who works alone has the promises of a meeting as tasks in their CRM, each once', async () => {
  const server = openTestServer();
  const engine = await startAiEngine();
  Object.assign(settings.ai, { url: engine.address, model: 'right' });
  const ann = server.join(server.organization(), 'Ann Lee', 'owner');
  const crm = makeCrm();
  crm.employ(ann.userId, 'owner');
  const clientId = crm.addClient('Lakeside Plumbing', 'office@lakeside.example');
  await ann.ask('PUT', '/crm-link', crm.link());
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  // The three owners cover the three ways a title is written: a member, a name nobody here has,
  // and a speaker without a name.
  engine.teach('meeting summary', () => ({
    overview: 'Two promises.',
    promises: [
      { owner: 'Ann', text: 'Send the quote to Lakeside Plumbing', due: '2027-01-04' },
      { owner: 'Tom', text: 'Sweep' },
      { owner: 'Speaker 2', text: 'Paint' },
    ],
    clients: [{ name: 'Lakeside Plumbing' }],
  }));
  const id = makeMeeting(ann, { announcedAt: fromNow(-600_000), endedAt: now() });
  write(() => {
    insert('meetingLines', { meetingId: id, seq: 0, at: now(), pieceSeq: 1, text: 'So.', label: 'Speaker' });
    beginSummary(id);
  });
  await allWorked();
  const pack = async () => (await ann.ask<ReadyPack>('POST', `/sibbo/meetings/${id}/pack`)).body;
  const { tasks, meetingTasks } = await pack();
  // Only Tom is added to his title: Ann is a member, and 'Speaker 2' is nobody. The first card
  // finds its client because the client's full name stands in the promise.
  expect([tasks.map(({ card }) => card), meetingTasks]).toMatchObject([
    [
      {
        kind: 'crm.task',
        title: 'Send the quote to Lakeside Plumbing',
        dueOn: '2027-01-04',
        client: { id: clientId },
      },
      { title: 'Sweep (Tom)', client: null },
      { title: 'Paint' },
    ],
    null,
  ]);
  const pressed = await ann.ask<SibboAction>('POST', `/sibbo/agent/actions/${tasks[0]?.id}/confirm`);
  expect(pressed.body.status).toBe('done');
  // Equal ids show that the cards were kept and not drawn anew. Pressing one leaves the other two
  // open.
  expect((await pack()).tasks.map(({ id: card, status }) => [card, status])).toEqual([
    [tasks[0]?.id, 'done'],
    [tasks[1]?.id, 'proposed'],
    [tasks[2]?.id, 'proposed'],
  ]);
  // A colleague joins: from now on a meeting leaves tasks for the team.
  server.join(ann.organizationId, 'Ben Ross');
  expect((await pack()).tasks).toEqual([]);
  await engine.stop();
});
