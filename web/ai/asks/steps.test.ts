/*
 * Pins down what the helpers for bulk steps say, mark, send and take back, with no server behind
 * them. The first tests call pure functions: wording, found words, and the undo requests built
 * from tickets as they were before a step. The later ones run whole options through a faked fetch
 * that logs each request body in `sent` and takes its replies from `answers`, in order. Both
 * arrays are shared and emptied before each test, so a test queues its replies before it runs
 * anything. Client keys are compared throughout, since a repeated request must carry the key it
 * had at first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AskStep } from '#shared/records/qimo-asks.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { putBack } from './ask-session.ts';
import { type BulkStep, buildUndoRequests } from './bulk-requests.ts';
import { partsWithWords } from './found-words.ts';
import {
  alreadyDoneText,
  bulkActionPhrase,
  describeAskOptions,
  describeDoneSteps,
  describeOfferedSteps,
} from './phrases.ts';
import { askStep } from './quick-actions.tsx';
import { newRunKeys, runOptionSteps, settleLostStep } from './run-steps.ts';

const done = askStep('done');
const billing = askStep('category', { categoryId: 'c1', target: 'Billing' });
const toBen = askStep('assign', { assigneeId: 'ben', target: 'Ben' });

// Each phrase is checked against the entry at the same place below. Counts of options add up: 2
// tickets in one and 10 in the other give "Make 2 changes to 12 tickets". Without a count,
// bulkActionPhrase speaks of "them"; with 1 it has to turn singular in both halves, "1 ticket" and
// "has it".
test('steps in words', () => {
  expect([
    describeOfferedSteps([done, billing], 3),
    describeDoneSteps([toBen, done], 1),
    describeAskOptions([
      { steps: [done], count: 2 },
      { steps: [askStep('delete')], count: 10 },
    ]),
    bulkActionPhrase(askStep('unassign')),
    bulkActionPhrase(askStep('unassign'), 1),
    bulkActionPhrase(askStep('priority', { priority: 'high' }), 2),
    bulkActionPhrase(askStep('reply'), 5),
    alreadyDoneText({ already: 4, leftDone: 0, steps: [done, billing] }),
    alreadyDoneText({ already: 1, leftDone: 1, steps: [toBen] }),
    alreadyDoneText({ already: 2, leftDone: 1, steps: [toBen] }),
  ]).toEqual([
    'Mark 3 tickets done and file them under Billing',
    'Gave 1 ticket to Ben and marked it done',
    'Make 2 changes to 12 tickets',
    'Take them off whoever has them',
    'Take 1 ticket off whoever has it',
    'Set 2 tickets to high priority',
    'Write 5 reply drafts',
    'All 4 matching tickets already have these changes. Nothing to change.',
    'The one matching ticket is done, and was left alone.',
    'The matching tickets are done, and were left alone, or have that already.',
  ]);
});

// Short words would light up half of each subject, so "re", "is" and "it" stay plain even where
// they match.
test('the words for which a ticket was found are marked, short ones not', () => {
  // Keeps the marked parts alone, in the order of the text.
  const marked = (text: string, words: string) =>
    partsWithWords(text, words).flatMap(({ part, isWord }) => (isWord ? part : []));
  // The capitals differ between text and words, and "order" is marked both times, also behind the
  // hyphen in "re-order", while its "re" is not.
  expect(marked('Re: The Kitchen order (re-order)', 're: the kitchen order')).toEqual([
    'The',
    'Kitchen',
    'order',
    'order',
  ]);
  expect(marked('Is it so?', 'is it')).toEqual([]);
  // A plus sign means something in a regular expression; here it has to match as itself.
  expect(marked('a+b (c) costs', 'a+b')).toEqual(['a+b']);
});

/**
 * Builds a ticket that nobody has, with no category and no snooze, so that a case names just what
 * differs. The cast lets it leave out the fields that do not matter here.
 */
const ticket = (id: string, more: Partial<TicketListItem> = {}) =>
  ({
    id,
    status: 'needs_reply',
    automatic: false,
    assignee: null,
    category: null,
    priority: 'normal',
    snoozedUntil: null,
    waitingOn: null,
    ...more,
  }) as TicketListItem;

// Each row holds a name, the step, the tickets before it, and the requests that should take it
// back. Tickets get their index as id, so '2' is the third one. In the first row ticket 3 was done
// already, so no request names it, and the other three fall into one request per earlier status.
// In the row on putting away, ticket 1 needs two requests, and its status comes back before its
// snooze.
test.each<[string, AskStep, Partial<TicketListItem>[], Partial<TicketBulkRequest>[]]>([
  [
    'statuses in the order in which they are met, with whom they waited on',
    done,
    [{}, { status: 'waiting', waitingOn: { kind: 'customer' } }, {}, { status: 'done' }],
    [
      { ids: ['0', '2'], action: 'needs_reply', putBack: { 0: null, 2: null } },
      { ids: ['1'], action: 'waiting', putBack: { 1: { kind: 'customer' } } },
    ],
  ],
  [
    'who had them',
    toBen,
    [{ assignee: { membershipId: 'ann', name: 'Ann' } }, {}],
    [
      { ids: ['0'], action: 'assign', assigneeMembershipId: 'ann' },
      { ids: ['1'], action: 'unassign' },
    ],
  ],
  ['no category', billing, [{}], [{ ids: ['0'], action: 'category', categoryId: null }]],
  [
    'not snoozed',
    askStep('snooze', { until: '2027-01-04T09:00:00.000Z' }),
    [{}],
    [{ ids: ['0'], action: 'snooze', until: null }],
  ],
  [
    'where they were put away, and among what machines wrote',
    askStep('needs_reply'),
    [{ automatic: true }, { status: 'waiting', snoozedUntil: 'later' }],
    [
      { ids: ['1'], action: 'waiting', putBack: { 1: null } },
      { ids: ['0'], action: 'needs_reply', putBack: { 0: null }, automatic: true },
      { ids: ['1'], action: 'snooze', until: 'later' },
    ],
  ],
  ['a reminder without a time', askStep('remind'), [{}], []],
  ['deleted ones', askStep('delete'), [{}, {}], [{ ids: ['0', '1'], action: 'restore' }]],
])('undo knows %s', (_, step, before, expected) => {
  // The index becomes the id that the expected requests name.
  const tickets = before.map((more, index) => ticket(String(index), more));
  // Counts each ticket as changed, so whatever is absent from the result was left out because of
  // its earlier state.
  const changed = new Set(tickets.map(({ id }) => id));
  expect(buildUndoRequests(tickets, step as BulkStep, changed)).toEqual(expected);
});

// What got lost is asked for again after seconds.
vi.mock('#web/foundation/sleep.ts', () => ({ sleep: async () => {} }));

/**
 * Request bodies in the order sent, including those whose answer gets lost.
 */
const sent: TicketBulkRequest[] = [];
/**
 * Functions rather than finished responses, so that a rejection comes into being only when its
 * request is made.
 */
const answers: (() => Response | Promise<Response>)[] = [];
// Emptied in place, because the fake fetch and the tests hold on to the same two arrays.
beforeEach(() => {
  sent.length = 0;
  answers.length = 0;
  // The body is logged before the answer is looked up, so a lost request still counts as sent.
  // Once the queue is empty, a request gets a success with nothing skipped, and an `at` that
  // differs each time: "at 1", "at 2" and so on.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, request) => {
    sent.push(JSON.parse(request?.body as string) as TicketBulkRequest);
    return (answers.shift() ?? (() => Response.json({ changed: 0, skipped: [], at: `at ${sent.length}` })))();
  });
});
/**
 * A fetch that finds no network rejects with a TypeError, too.
 */
const lost = () => Promise.reject(new TypeError('offline'));
/**
 * Two steps for two tickets. The cast gives it the parameter type of runOptionSteps without the
 * fields these tests do without.
 */
const option = { label: '', steps: [toBen, done], match: {}, count: 2 } as never as Parameters<
  typeof runOptionSteps
>[0];

// The first step changes a and skips b; the second gets no answer in three tries. The run must
// then tell apart what is known to have changed and what is still open.
test('what was done before a failure can be taken back, and so can what nobody knows of', async () => {
  const tickets = [ticket('a'), ticket('b')];
  const seen = new Map([
    ['a', 'at first'],
    ['b', 'at first'],
  ]);
  // One key per step, made before the run, so the test can tell which step a request belongs to.
  const keys = newRunKeys(option);
  const skips = Response.json({
    changed: 1,
    skipped: [{ id: 'b', number: 2, reason: 'Taken.' }],
    at: 'then',
  });
  // One answer for the assign step, then three losses, which use up the tries of the done step.
  answers.push(() => skips, lost, lost, lost);
  const run = await runOptionSteps(option, tickets, { seen, keys });
  // Ticket a has moved on to the version "then" by the first answer, while b was skipped and keeps
  // "at first". All three tries for done carry the same key and the same versions.
  expect(sent.map(({ action, clientKey, versions }) => [action, clientKey, versions])).toEqual([
    ['assign', keys[0], { a: 'at first', b: 'at first' }],
    ...[1, 2, 3].map(() => ['done', keys[1], { a: 'then', b: 'at first' }]),
  ]);
  // Ticket a had no assignee before, so its undo is to unassign. The lost step adds nothing to the
  // undo yet, as nobody knows whether it happened.
  expect([[...run.changed], run.undo, run.skipped]).toEqual([
    ['a'],
    [{ ids: ['a'], action: 'unassign' }],
    [{ id: 'b', number: 2, reason: 'Taken.' }],
  ]);
  // The throw also tells TypeScript that there is a step from here on.
  const step = run.failure?.lost;
  if (!step) throw new Error('Its answer was lost.');
  // It had arrived after all.
  expect(await settleLostStep(step, seen)).toMatchObject([{ ids: ['a', 'b'], action: 'needs_reply' }]);
  // Settling asks with the key of the lost request and `settle` set. The queue is empty by now, so
  // the answer skips nobody, and both tickets get an undo back to needs_reply.
  expect(sent.at(-1)).toMatchObject({ clientKey: keys[1], settle: true });
});

// The first press gets its first request through and loses the second three times: places 0, 1, 1,
// 1. The second press starts over with 0 and 1 under the same keys. Ticket a is in both requests,
// yet is counted as one ticket.
test('whoever presses Undo again after its answer got lost sends the same', async () => {
  const requests = ['needs_reply', 'unassign'].map((action) => ({ ids: ['a'], action }) as TicketBulkRequest);
  const undo = { requests, lost: null, seen: new Map([['a', 'at first']]), key: 'undo-of-one' };
  answers.push(() => Response.json({ changed: 1, skipped: [], at: 'then' }), lost, lost, lost);
  await expect(putBack(undo)).rejects.toMatchObject({ status: 0 });
  // Answers come from the default here, which reports 0 changed, and still the text speaks of the
  // 1 ticket put back.
  expect(await putBack(undo)).toMatchObject({ said: 'Put back: 1 ticket as they were.' });
  expect(sent.map(({ clientKey }) => clientKey)).toEqual(
    [0, 1, 1, 1, 0, 1].map((place) => `undo-of-one-${place}`),
  );
});

// The reply stands first in the option but is sent second. The 409 with the code "draft" ends up
// in `draftInWay`, with the words to write, and not in `failure`, so that the person can be asked
// about replacing the draft.
test('replies come last, and a draft that a person wrote is a question', async () => {
  const replying = { ...option, steps: [askStep('reply', { words: 'Yes' }), done] };
  const message = 'This ticket already has a draft someone wrote or changed.';
  answers.push(
    () => Response.json({ changed: 1, skipped: [], at: 'then' }),
    () => Response.json({ error: { code: 'draft', message } }, { status: 409 }),
  );
  const run = await runOptionSteps(replying, [ticket('a')], { seen: new Map(), keys: newRunKeys(replying) });
  expect(sent).toMatchObject([
    { action: 'done' },
    { task: 'draft_reply', instruction: 'Yes', replace: false },
  ]);
  expect([run.failure, run.draftInWay]).toEqual([null, { ticketId: 'a', words: 'Yes' }]);
});
