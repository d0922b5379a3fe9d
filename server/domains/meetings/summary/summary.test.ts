import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { memberById } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, insert, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { BoardItem, BoardList } from '#shared/records/boards.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { MeetingLive, MeetingSummary, ReadyPack, TranscriptView } from '#shared/records/meetings.ts';
import type { SibboDay } from '#shared/records/sibbo.ts';
import { meetingSummaryRule, transcriptViewRule } from '#shared/rules/meeting-records.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { makeMeeting } from '../public/testing.ts';
import { searchMeetings } from './finding.ts';
import { beginNotes } from './notes.ts';
import { plainSummary } from './plain-notes.ts';
import { inMessages } from './posting.ts';
import { beginSummary, trySummaryAgain } from './summarizing.ts';
import type { SummaryInput } from './summary-task.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
// Tests below change these three settings, so they are set again each time. Answers given with
// `engine.teach` are not: a test that teaches its own summary has to put `plainSummary` back if
// later ones count on it.
beforeEach(() => {
  settings.ai.url = engine.address;
  settings.ai.model = 'right';
  settings.ai.monthlyTokens = 20_000_000;
});

const organizationId = server.organization();
/**
 * Ann hosts the meetings here. Ben is in the same organization but sees nothing of them until
 * something is shared with him.
 */
const ann = server.join(organizationId, 'Ann Lee', 'owner');
const ben = server.join(organizationId, 'Ben Ross');
await ann.ask('PATCH', '/ketto-ai', { enabled: true });

/**
 * One line of each kind, in a fixed order: decision (seq 0), next step (1), a wrong sum (2) and an
 * open question (3). Tests check these numbers and this order, so a new line belongs at the end or
 * in the test that needs it.
 */
const SAID: [string, string][] = [
  ['Speaker', 'We decided to open on Saturdays.'],
  ['Speaker 2', 'I will call Anna about the keys.'],
  ['Speaker', 'So 12 times 40 is 460 for the chairs.'],
  ['Speaker 2', 'Who pays for the paint?'],
];

function meetingWith(said = SAID) {
  const id = makeMeeting(ann, { announcedAt: fromNow(-600_000), endedAt: now(), timeZone: 'Europe/Berlin' });
  const path = `/sibbo/meetings/${id}`;
  // Kept outside `say`, so that lines said later carry on the count: after the four of `SAID` the
  // next one gets seq 4.
  let seq = 0;
  const say = (lines: [string, string][]) =>
    write(() => {
      for (const [label, text] of lines) {
        // Lines start five minutes before now and follow a second apart, within the ten minutes
        // that the meeting lasted.
        insert('meetingLines', {
          meetingId: id,
          seq,
          at: fromNow(-300_000 + seq * 1000),
          pieceSeq: 1,
          text,
          label,
        });
        seq += 1;
      }
    });
  say(said);
  // `beginSummary` only begins the work, inside a write; without `allWorked` the checks after it
  // could run before there is a summary.
  const sumUp = async () => {
    write(() => beginSummary(id));
    await allWorked();
  };
  const live = async () => (await ann.ask<MeetingLive>('GET', `${path}/live`)).body;
  const pack = async () => (await ann.ask<ReadyPack>('POST', `${path}/pack`)).body;
  return { id, path, say, sumUp, live, pack };
}

/**
 * Keeps what a host can edit and leaves out promises, numbers and the revision. An edit without a
 * revision is not checked against newer changes, so tests about conflicts add it themselves.
 */
const edit = ({ body: { overview, decisions, nextSteps, openQuestions } }: MeetingSummary) => ({
  overview,
  decisions,
  nextSteps,
  openQuestions,
});

test('a summary is the host’s draft, its sums are worked out here, and each point knows its line', async () => {
  const { path, sumUp, live, pack } = meetingWith();
  await sumUp();
  const { summary, meeting } = await live();
  expect(meeting.summaryStatus).toBe('draft');
  // Parsing returns the same object only if the answer fits the shared rule and has no field that
  // the rule would strip.
  expect(meetingSummaryRule.parse(summary)).toEqual(summary);
  // The speaker said 460, but 12 × 40 is 480, so `answer` holds the worked result and `ok` is
  // false. `seq` 2 points to the third line of `SAID`.
  expect(summary).toMatchObject({
    status: 'draft',
    postable: true,
    body: {
      decisions: ['We decided to open on Saturdays.'],
      nextSteps: [{ owner: 'Speaker 2', text: 'Call Anna about the keys.' }],
      openQuestions: ['Who pays for the paint?'],
    },
    numbers: [{ answer: '480', ok: false, seq: 2 }],
  });
  const transcript = (await ann.ask<TranscriptView>('GET', `${path}/transcript`)).body;
  expect(transcriptViewRule.parse(transcript)).toEqual(transcript);
  // Moments come grouped by kind, not by time: the question at seq 3 stands before the number at
  // seq 2.
  expect(transcript.moments).toEqual([
    { kind: 'decision', index: 0, seq: 0 },
    { kind: 'todo', index: 0, seq: 1 },
    { kind: 'question', index: 0, seq: 3 },
    { kind: 'number', index: 0, seq: 2 },
  ]);
  // 404 and not 403, so that Ben does not even learn that the meeting exists.
  expect((await ben.ask('GET', `${path}/live`)).status).toBe(404);

  // The label differs in case and has two spaces, and still has to match "Speaker 2".
  const named = await ann.ask<MeetingSummary>('PUT', `${path}/speakers`, {
    label: 'speaker  2',
    membershipId: ben.membershipId,
  });
  // Naming a speaker reaches back into the finished summary: the owner changes there, and the
  // draft task gets Ben as its assignee.
  expect(named.body.body.nextSteps).toEqual([{ owner: 'Ben Ross', text: 'Call Anna about the keys.' }]);
  expect((await pack()).meetingTasks?.tasks).toMatchObject([
    { title: 'Call Anna about the keys.', status: 'draft', assignee: { name: 'Ben Ross' } },
  ]);
  const changed = { ...edit(named.body), decisions: ['New hours', 'We decided to open on Saturdays.'] };
  await ann.ask('PUT', `${path}/summary`, changed);
  const { moments, lines } = (await ann.ask<TranscriptView>('GET', `${path}/transcript`)).body;
  expect(moments.filter(({ kind }) => kind === 'decision')).toEqual([{ kind: 'decision', index: 1, seq: 0 }]);
  // The label stays beside the name, and `me` is false because Ann is the one asking.
  expect(lines[1]?.who).toEqual({ label: 'Speaker 2', name: 'Ben Ross', me: false });
});

test('nothing is posted before it is approved, and then once, with its tasks', async () => {
  const { path, sumUp, live, pack } = meetingWith();
  await sumUp();
  const general = makeConversation([ann, ben], { name: 'general' });
  // Ann is not in this channel, so she must not be able to post there.
  const secret = makeConversation([ben], { name: 'secret', private: true });
  const post = (id: string) =>
    ann.ask<MeetingLive>('POST', `${path}/post`, { place: { kind: 'channel', id } });
  const messages = async () =>
    (await ben.ask<MessagePage>('GET', `/chat/conversations/${general}/messages`)).body.messages;
  expect((await post(general)).status).toBe(409);
  // Another window has changed it since this one read it.
  const { summary: read } = await live();
  if (!read) throw new Error('There is a summary.');
  // Carries the revision that was read, which is what makes the server notice a change in between.
  const mine = { ...edit(read), overview: 'Mine', revision: read.revision };
  const saved = (await ann.ask<MeetingSummary>('PUT', `${path}/summary`, mine)).body;
  // The same edit sent again, with the revision that is now old, gives the saved summary back
  // instead of a conflict, so a repeated request does no harm.
  expect((await ann.ask('PUT', `${path}/summary`, mine)).body).toEqual(saved);
  const approve = ({ revision }: MeetingSummary) =>
    ann.ask<MeetingSummary>('POST', `${path}/summary/approve`, { revision });
  // With the old revision, other words are refused, and so is an approval: the host would approve
  // a text they have not read.
  expect([
    (await ann.ask('PUT', `${path}/summary`, { ...mine, overview: 'Late' })).status,
    (await approve(read)).status,
  ]).toEqual([409, 409]);
  expect((await approve(saved)).body.status).toBe('approved');
  expect((await approve(saved)).status).toBe(200);
  expect((await post(secret)).status).toBe(404);
  // The refused attempt must not leave the meeting marked as posted.
  expect((await live()).posted).toBe(false);
  await ann.ask('PUT', '/me/language', { language: 'de' });
  // The later two answer with the first place and post nothing new. Even `secret`, a 404 a moment
  // ago, now gives "general".
  const answers = [await post(general), await post(general), await post(secret)];
  expect(answers.map(({ body }) => [body.posted, body.place?.title])).toEqual(
    Array.from({ length: 3 }, () => [true, 'general']),
  );
  await ann.ask('PUT', '/me/language', { language: null });
  // Its tasks stay where it was posted.
  await ann.ask('PUT', `${path}/place`, { place: null });
  expect((await live()).place?.title).toBe('general');
  // Three requests have left two messages, the summary and then its tasks; `more` has to be empty.
  const [summary, tasks, ...more] = await messages();
  expect(summary?.text).toMatch(/^\*\*Meeting am \w+, \d+\. /);
  // Only the headings follow the host's language. What was said stays in the language in which it
  // was said.
  expect(summary?.text).toContain('**Entscheidungen**\n- We decided to open on Saturdays.');
  expect([tasks?.tasks?.tasks.length, more]).toEqual([1, []]);
  expect((await pack()).meetingTasks).toMatchObject({ state: 'posted', postNow: false });
  const summaryNow = (await live()).summary;
  // Once posted, the summary is closed to edits, also to one without a revision.
  expect(summaryNow && (await ann.ask('PUT', `${path}/summary`, edit(summaryNow))).status).toBe(409);
});

test('what the host changes in a next step, or takes out, holds for its promise too', async () => {
  // "Call Lakside" is both a next step and a promise, "Sweep" only a promise. This shows how the
  // two lists are joined.
  engine.teach('meeting summary', () => ({
    nextSteps: [{ owner: 'Ann', text: 'Call Lakside' }],
    promises: [
      { owner: 'Ann', text: 'Call Lakside', due: '2026-11-03' },
      { owner: 'Ben', text: 'Sweep', due: '2026-11-04' },
    ],
  }));
  const { path, sumUp, live } = meetingWith();
  await sumUp();
  const { summary } = await live();
  if (!summary) throw new Error('There is a summary.');
  const change = async (nextSteps: MeetingSummary['body']['nextSteps']) =>
    (
      await ann.ask<MeetingSummary>('PUT', `${path}/summary`, { ...edit(summary), nextSteps })
    ).body.promises.map(({ owner, text, due }) => [owner, text, due]);
  // "Sweep" has come into the next steps from the promises. The default value is there for the
  // types only; the check below fails if it is ever used.
  const [, sweep = { owner: null, text: '' }] = summary.body.nextSteps;
  expect(sweep).toEqual({ owner: 'Ben', text: 'Sweep' });
  // The corrected spelling and the removed owner reach the promise, while its due day stays.
  expect(await change([{ owner: null, text: 'Call Lakeside' }, sweep])).toEqual([
    [null, 'Call Lakeside', '2026-11-03'],
    ['Ben', 'Sweep', '2026-11-04'],
  ]);
  // This edit starts from the summary as first read, too. The step about Lakeside is missing from
  // it, so its promise goes as well.
  expect(await change([sweep])).toEqual([['Ben', 'Sweep', '2026-11-04']]);
  engine.teach('meeting summary', ({ lines }: SummaryInput) => plainSummary(lines));
});

test('promises count once they are approved, for those who can read the summary', async () => {
  // The due day is long past, so the promise is late as soon as it counts.
  engine.teach('meeting summary', () => ({
    overview: 'The boiler of Mrs Ashworth.',
    promises: [{ owner: 'Ben', text: 'Send the quote', due: '2020-11-03' }],
  }));
  const { path, sumUp } = meetingWith();
  await sumUp();
  engine.teach('meeting summary', ({ lines }: SummaryInput) => plainSummary(lines));
  const promised = async (who = ben) =>
    (await who.ask<{ data: { id: string; state: string }[] }>('GET', '/sibbo/promises')).body.data;
  const day = async () => (await ann.ask<SibboDay>('GET', '/sibbo/agent/day')).body.meetings;
  expect((await day()).length).toBeGreaterThan(0);
  await ann.ask('POST', `${path}/summary/approve`);
  // Approval alone is not enough for Ben: he cannot read the summary until it is posted in a
  // channel he is in.
  expect(await promised()).toEqual([]);
  const id = makeConversation([ann, ben], { name: 'quotes' });
  await ann.ask('POST', `${path}/post`, { place: { kind: 'channel', id } });
  const [promise] = await promised();
  expect(promise).toMatchObject({ text: 'Send the quote', state: 'late' });
  const member = memberById(ben.membershipId);
  const look = (words: string) =>
    member &&
    searchMeetings(member, { words, from: null, to: null, limit: 10 }, 'UTC').hits.map(({ text }) => text);
  // Case and order of the words do not matter. "Sweep" stands in the meeting of the test before,
  // which was never posted, so Ben must not find it.
  expect([look('the ashworth boiler'), look('sweep')]).toEqual([['The boiler of Mrs Ashworth.'], []]);
  expect((await ben.ask('PATCH', `/sibbo/promises/${promise?.id}`, { kept: true })).status).toBe(200);
  expect(await promised()).toEqual([]);
});

test('an approved summary becomes a board, which is its host’s until they share it', async () => {
  // Enough decisions to test the layout: all thirty have to be on the board, and inside its page.
  const decided = Array.from({ length: 30 }, (_, n) => `We decided to do thing ${n}.`);
  engine.teach('meeting summary', () => ({
    decisions: decided.map((text) => ({ text })),
    numbers: [
      { said: '12 times 40 is 460', sum: '12 * 40 = 460' },
      { said: '2 times 100 is 200', sum: '2 * 100 = 200' },
    ],
  }));
  const bar = (number: number) => ({ label: `Bar ${number}`, value: 7, number });
  // Some parts lead nowhere: a risk without text, an edge to `n7`, which is no node, and a bar for
  // number 59 where there are two numbers. The board has to be made in spite of them.
  engine.teach('meeting board', () => ({
    risks: [{ text: 'It may rain', seq: 0, minute: null }, { text: '' }],
    flow: {
      nodes: [
        { name: 'n1', label: 'Paint' },
        { name: 'n2', label: 'Open' },
      ],
      edges: [
        { from: 'n1', to: 'n2' },
        { from: 'n2', to: 'n7' },
      ],
    },
    charts: [{ title: 'Costs', bars: [bar(0), bar(1), bar(59)] }],
    timeline: [{ on: '2026-11-03', label: 'Opening' }],
  }));
  const { path, sumUp, pack } = meetingWith();
  await sumUp();
  engine.teach('meeting summary', ({ lines }: SummaryInput) => plainSummary(lines));
  expect((await pack()).board).toMatchObject({ state: 'proposed', action: null });
  await ann.ask('POST', `${path}/summary/approve`);
  const { action } = (await pack()).board;
  // Asking for the pack again must give the same action, not propose a second one.
  expect((await pack()).board.action?.id).toBe(action?.id);
  await ann.ask('POST', `/sibbo/agent/actions/${action?.id}/confirm`);
  const { state, boardId } = (await pack()).board;
  expect(state).toBe('draft');
  expect((await ann.ask('GET', `${path}/board`)).body).toEqual({ boardId });
  const items = all<{ item: string }>(sql`select item from boardItems where boardId = ${boardId}`).map(
    ({ item }) => JSON.parse(item) as BoardItem,
  );
  const onPage = items.every(({ x, y, w, h }) => x >= 0 && y >= 0 && x + w <= 8000 && y + h <= 5000);
  const texts = items.flatMap(({ data }) => ('text' in data && data.text ? data.text : []));
  // The filter lists the decisions that are missing, so a failure shows which ones did not get
  // onto the board.
  expect([onPage, decided.filter((text) => !texts.includes(text))]).toEqual([true, []]);
  // 480 is the worked result of the sum that was told as 460; the chart's own value of 7 is not
  // what is looked for.
  expect(texts).toEqual(
    expect.arrayContaining(['It may rain', 'Paint', '480', '200', 'Tue, Nov 3\nOpening']),
  );
  expect(items.filter(({ data }) => 'shape' in data && data.shape === 'arrow')).toHaveLength(2);
  const boards = async () => (await ben.ask<BoardList>('GET', '/boards')).body.boards.map(({ id }) => id);
  expect(await boards()).toEqual([]);
  const id = makeConversation([ann, ben], { name: 'plans' });
  const share = () => ann.ask<ReadyPack>('POST', `${path}/board/share`, { place: { kind: 'channel', id } });
  // Shared twice on purpose: below, the channel has to hold one message only.
  await share();
  expect((await share()).body.board).toMatchObject({ state: 'shared', sharedTo: { title: 'plans' } });
  expect(await boards()).toEqual([boardId]);
  const { messages } = (await ben.ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body;
  expect(messages).toHaveLength(1);
});

test('sound that comes late brings a new summary, and what the host changed stays', async () => {
  const { path, say, sumUp, live, pack } = meetingWith();
  await sumUp();
  say([['Speaker', 'We agreed to paint it blue.']]);
  await sumUp();
  const { summary } = await live();
  // Nobody has edited the summary yet, so the new one replaces it and brings the second decision.
  expect(summary?.body.decisions).toHaveLength(2);
  // Still one task: untouched drafts are dropped and made again, not added to.
  expect((await pack()).meetingTasks?.tasks).toHaveLength(1);
  expect((await pack()).meetingTasks?.left).toEqual([]);
  await ann.ask('PUT', `${path}/summary`, { ...(summary && edit(summary)), overview: 'Mine' });
  say([['Speaker', 'We agreed to paint it red.']]);
  await sumUp();
  // Now the host has edited it, so "paint it red" does not come in and the decisions stay at two.
  expect((await live()).summary?.body).toMatchObject({ overview: 'Mine', decisions: { length: 2 } });
});

test('tasks follow the summary until the host touches them; then what is new can be added', async () => {
  const { path, sumUp, live, pack } = meetingWith([
    ['Speaker', 'I will sweep.'],
    ['Speaker', 'I will mop.'],
  ]);
  await sumUp();
  const { summary } = await live();
  if (!summary) throw new Error('There is a summary.');
  const [task] = (await pack()).meetingTasks?.tasks ?? [];
  // Both steps fall to the same assignee, so `tasksFrom` makes one task with two steps and a
  // general title. A single step without a due day would be the title itself.
  expect([task?.title, task?.steps.map(({ text }) => text)]).toEqual([
    'Follow-ups from the meeting',
    ['Sweep.', 'Mop.'],
  ]);
  // A changed title counts as touched: the number of untouched drafts no longer equals
  // `tasksMade`, and `draftTasks` leaves the tasks alone from here on.
  await ann.ask('PATCH', `/tasks/${task?.id}`, { title: 'Clean up' });
  const nextSteps = [...summary.body.nextSteps, { owner: null, text: 'Dust' }];
  await ann.ask('PUT', `${path}/summary`, { ...edit(summary), nextSteps });
  const { tasks, left } = (await pack()).meetingTasks ?? {};
  // "Dust" is not among the texts in `taken`, so it is offered as left.
  expect([tasks?.map(({ title }) => title), left?.map(({ text }) => text)]).toEqual([['Clean up'], ['Dust']]);
  const add = () => ann.ask<ReadyPack>('POST', `${path}/tasks/left/${left?.[0]?.id}`, { taskId: task?.id });
  const added = (await add()).body.meetingTasks;
  expect([added?.tasks[0]?.steps.length, added?.left]).toEqual([3, []]);
  // Adding it has put its text into `taken`, so the same id is no longer found and the step is not
  // added twice.
  expect((await add()).status).toBe(404);
});

test('a summary waits for the spending limit, tells why there is none, and is tried again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { id, sumUp, live } = meetingWith();
  settings.ai.monthlyTokens = 1;
  await sumUp();
  // Reaching the limit is no failure: the work waits, with its reason, and the status stays
  // pending.
  expect((await live()).meeting).toMatchObject({
    summaryStatus: 'pending',
    processing: { waiting: [{ reason: 'halvo_qimo_spending_limit' }] },
  });
  const stop = jobs.start?.();
  settings.ai.monthlyTokens = 20_000_000;
  settings.ai.model = 'wrong';
  // Far enough ahead for the waiting work to be due again; it then meets the wrong model and
  // fails.
  passTime(4 * HOUR_MS);
  await vi.waitFor(async () => {
    await allWorked();
    expect((await live()).meeting).toMatchObject({
      summaryStatus: 'failed',
      processing: { waiting: [], failed: [{ attempts: 2 }] },
    });
  }, 10_000);
  stop?.();
  settings.ai.model = 'right';
  // A failed summary does not start again just because the settings are right; somebody has to ask
  // for it.
  write(() => trySummaryAgain(id));
  await allWorked();
  expect((await live()).meeting).toMatchObject({ summaryStatus: 'draft', processing: { failed: [] } });
});

test('a long meeting is summed up from its notes; without an engine a summary is a sample', async () => {
  // 4,000 characters for each of twenty lines, some 80,000 in all, which is long enough for notes
  // to be taken first.
  const words = 'and so on '.repeat(400);
  const long = meetingWith(
    Array.from({ length: 20 }, (_, n) => ['Speaker', `I will do thing ${n}, ${words}`]),
  );
  // Forgets what earlier tests asked, so the last two tasks heard belong to this meeting.
  engine.heard.length = 0;
  let read: SummaryInput | undefined;
  engine.teach('meeting summary', (record: SummaryInput) => {
    read = record;
    return { overview: 'Long' };
  });
  await long.sumUp();
  expect([engine.heard.map(({ task }) => task).slice(-2), read?.areNotes]).toEqual([
    ['meeting notes', 'meeting summary'],
    true,
  ]);
  expect((await long.live()).notes?.points).toHaveLength(20);

  settings.ai.url = '';
  const { path, sumUp, live, pack } = meetingWith();
  await sumUp();
  expect((await live()).summary).toMatchObject({ postable: false, engine: { sample: true } });
  // A sample cannot be approved, and `packFor` gives it neither tasks nor left steps, so
  // `meetingTasks` is null.
  expect([(await ann.ask('POST', `${path}/summary/approve`)).status, (await pack()).meetingTasks]).toEqual([
    409,
    null,
  ]);
});

test('notes are taken every half minute while people talk', async () => {
  const stop = jobs.start?.();
  const id = makeMeeting(ann);
  write(() => {
    SAID.forEach(([label, text], seq) =>
      insert('meetingLines', { meetingId: id, seq, at: now(), pieceSeq: 1, text, label }),
    );
    beginNotes(id);
    // Begun twice in one write and once more later, yet each item may appear only once in the
    // notes.
    beginNotes(id);
  });
  // Just past the half minute after which new lines are looked for.
  passTime(31_000);
  write(() => beginNotes(id));
  await vi.waitFor(async () => {
    await allWorked();
    const { notes } = (await ann.ask<MeetingLive>('GET', `/sibbo/meetings/${id}/live`)).body;
    expect(notes?.items.map(({ label }) => label)).toEqual(['decision', 'action', 'number', 'question']);
  });
  stop?.();
});

test('what does not fit into one message follows, cut between lines', () => {
  // "one\ntwo" has 7 characters and fits into 8. "three four" has 10 and no line break, so it is
  // cut after the eighth.
  expect(inMessages('one\ntwo\nthree four', 8)).toEqual(['one\ntwo', 'three fo', 'ur']);
});
