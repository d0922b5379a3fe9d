/*
 * Follows approval requests through the HTTP API, from the chat message that carries one to its
 * answers, notices, record and export. The server is shared, but each test that talks to it builds
 * a company of its own with `team`, so what it lists and counts is its own. `ask` posts a request,
 * `decide` answers as an approver and `settle` acts as the requester, while `listed`, `news` and
 * `rights` boil answers down to short values to compare. The table of states calls `stateBy`
 * directly.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { nowInMs } from '#server/core/clock.ts';
import { clockTimeAt } from '#server/core/days.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type {
  ApprovalDetails,
  ApprovalPage,
  ApprovalRequest,
  ApprovalType,
} from '#shared/records/approvals.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { stateBy } from './answers.ts';

const server = openTestServer();

/** Ann asks, Ben and Cleo are asked, Olga owns the company. */
function team() {
  const organizationId = server.organization();
  const join = (name: string, role?: 'owner' | 'guest') => server.join(organizationId, name, role);
  const people = { ann: join('Ann'), ben: join('Ben'), cleo: join('Cleo'), olga: join('Olga', 'owner') };
  const { ann, ben, cleo } = people;
  // Olga is not in this private conversation. That makes her the one who cannot be asked here,
  // though as owner she sees the whole record.
  const place = makeConversation([ann, ben, cleo], { private: true });
  // Ann asks Ben and Cleo for time off unless told otherwise. What is given in `approval` replaces
  // a default whole, so the `values` of a budget leave no dates behind. Each call draws a new
  // client key, and a test that repeats a send has to pass its own.
  const ask = (approval: object, who: Asking = ann, clientKey: string = randomUUID()) =>
    who.ask<ChatMessage>('POST', `/chat/conversations/${place}/messages`, {
      approval: {
        type: 'leave',
        title: 'Time off',
        values: { dates: ASKED },
        approverIds: [ben.membershipId, cleo.membershipId],
        ...approval,
      },
      clientKey,
    });
  return { ...people, place, ask };
}
/**
 * Stands below `team` but is read only when a test calls `ask`, by which time it is set.
 */
const ASKED = { from: '2026-11-03', to: '2026-11-05' };
const OTHERS = { from: '2026-11-10', to: '2026-11-12' };
const BUDGET = {
  type: 'budget',
  values: { amount: { amount: 123_450, currency: 'CAD' }, what: 'A ladder' },
} as const;

const act =
  (kind: 'decide' | 'requester') =>
  async ({ ask }: Asking, { id }: ChatMessage, action: string, more: object = {}) => {
    // `more` is spread last, so a version in it wins over the 1. Without one, `decide` speaks for
    // a card from before any resend.
    const body = kind === 'decide' ? { version: 1, action, ...more } : { action, ...more };
    const path = `/chat/messages/${id}/approval/${kind}`;
    const answer = await ask<{ approval: ApprovalRequest }>('POST', path, body);
    // A refusal carries no approval and comes back as its bare status, to be compared with 409.
    return answer.body.approval ?? answer.status;
  };
/**
 * This `settle` posts what a requester does; it is not the function of that name in answers.ts.
 */
const [decide, settle] = [act('decide'), act('requester')];
const listed = async ({ ask }: Asking, query: string) => {
  const { status, body } = await ask<ApprovalPage>('GET', `/approvals?${query}`);
  return status === 200 ? body.data.map(({ title, state }) => `${title}: ${state}`) : status;
};
const news = async ({ ask }: Asking) =>
  (await ask<{ data: NotificationItem[] }>('GET', '/notifications')).body.data.map(({ kind }) => kind);

/**
 * Gives the rights that are true in the order the server lists them, such as 'approve decline'. A
 * status passes through as it is, so that a failed call shows its number.
 */
const rights = (request: ApprovalRequest | number | undefined) =>
  typeof request === 'object'
    ? Object.entries(request.can)
        .filter(([, may]) => may)
        .map(([right]) => right)
        .join(' ')
    : request;

// A null is an approver who has not answered yet.
test.each([
  ['any', ['declined', null], 'waiting'],
  ['any', ['declined', 'approved'], 'approved'],
  ['any', ['declined', 'declined'], 'declined'],
  ['any', ['changes', null], 'changes_asked'],
  ['all', ['approved', null], 'waiting'],
  ['all', ['approved', 'declined'], 'declined'],
  ['all', ['approved', 'approved'], 'approved'],
  ['all', ['changes', 'dates'], 'dates_suggested'],
] as const)('%s of them: %j is %s', (rule, answers, state) => {
  expect(stateBy(rule, answers)).toBe(state);
});

test('changes are asked for, made and approved, and an old card approves nothing that it did not show', async () => {
  const { ann, ben, cleo, ask } = team();
  const { body: message } = await ask({ ...BUDGET, title: 'New ladder' });
  expect(message).toMatchObject({ text: 'New ladder', can: { edit: false } });
  // Nobody has answered, so there is no suggestion to accept and no change to make: cancelling is
  // all that Ann can do.
  expect(rights(message.approval)).toBe('cancel');
  expect([await news(ben), await news(cleo)]).toEqual([['approval'], ['approval']]);

  // Having asked for changes, Ben may still approve or decline the request as it stands.
  expect(rights(await decide(ben, message, 'changes', { reason: 'Which one?' }))).toBe('approve decline');
  expect(await news(ann)).toEqual(['approval_update']);
  // Said in another window: the same words are there, others are refused instead of lost.
  expect(await decide(ben, message, 'changes', { reason: 'Which one?' })).toMatchObject({ version: 1 });
  // Another reason makes this a new answer and not a repeat, and Ben no longer has the right to
  // ask for changes.
  expect(await decide(ben, message, 'changes', { reason: 'How long?' })).toBe(409);
  const again = {
    title: 'Folding ladder',
    values: { ...BUDGET.values, what: 'A folding one' },
    version: 1,
  };
  // Carries version 1, which Ann saw, and is stored as 2 with the answers cleared. The same call
  // again is known as a repeat because its version is one behind and its words are there already.
  const resent = await settle(ann, message, 'resend', again);
  expect(resent).toMatchObject({ state: 'waiting', version: 2, approvers: [{ answer: null }, {}] });
  // The answer was lost.
  expect(await settle(ann, message, 'resend', again)).toMatchObject({ version: 2 });

  // Sends version 1 by default and so approves the words from before the resend, which is refused
  // until version 2 is named.
  expect(await decide(cleo, message, 'approve')).toBe(409);
  expect(await decide(cleo, message, 'approve', { version: 2 })).toMatchObject({ state: 'approved' });
  // The request is closed by now, but the same answer with the same reason returns before rights
  // are looked at.
  expect(await decide(cleo, message, 'approve', { version: 2 })).toMatchObject({ state: 'approved' });
  // One yes was enough here, so Cleo has closed the request and Ben has nothing left to decline.
  expect(await decide(ben, message, 'decline', { version: 2 })).toBe(409);
  const { body } = await ben.ask<ApprovalDetails>('GET', `/approvals/${message.id}`);
  // Repeats and refusals leave no event, so only the four calls that changed something are listed.
  expect(body.events.map(({ kind, actor }) => `${actor?.name} ${kind}`)).toEqual([
    'Ann asked',
    'Ben changes_asked',
    'Ann resent',
    'Cleo approved',
  ]);
});

test('accepted dates are the yes of whoever suggested them, and of nobody else', async () => {
  const { ann, ben, cleo, ask } = team();
  const { body: message } = await ask({ rule: 'all' });
  // This yes is for 3 to 5 November and must not outlive the change of dates below.
  await decide(cleo, message, 'approve');
  const suggested = await decide(ben, message, 'suggest_dates', { ...OTHERS, note: 'The week after' });
  expect([suggested, rights(suggested)]).toMatchObject([{ state: 'dates_suggested' }, 'withdraw']);
  expect(await listed(ann, 'tab=requests')).toEqual(['Time off: dates_suggested']);
  // She saw other days than those that are suggested now.
  expect(await settle(ann, message, 'accept_dates', ASKED)).toBe(409);
  // The approvers stand in the order in which they were asked: Ben's suggestion has become his
  // yes, while Cleo's yes to the old days is gone. As all have to agree, the request waits for
  // her.
  const accepted = await settle(ann, message, 'accept_dates', OTHERS);
  expect(accepted).toMatchObject({
    state: 'waiting',
    dates: OTHERS,
    suggested: null,
    approvers: [{ answer: 'approved' }, { answer: null }],
  });
  // Accepting dates leaves the version at 1, so it is the dates sent along that give away the old
  // card.
  expect(await decide(cleo, message, 'approve', { dates: ASKED })).toBe(409);
  expect(await decide(cleo, message, 'approve', { dates: OTHERS })).toMatchObject({ state: 'approved' });
});

test('a suggestion is withdrawn, or turned down, and then waits for another answer', async () => {
  const { ann, ben, ask } = team();
  const { body: message } = await ask({});
  await decide(ben, message, 'suggest_dates', OTHERS);
  // Withdrawing gives Ben back all the ways to answer; while his suggestion stood, he could do
  // nothing but withdraw it.
  expect(rights(await decide(ben, message, 'withdraw'))).toBe('approve decline changes suggestDates');
  await decide(ben, message, 'suggest_dates', OTHERS);
  // The dates are the same but the note is not, so this is no repeat. A second suggestion is
  // refused while the first one stands.
  expect(await decide(ben, message, 'suggest_dates', { ...OTHERS, note: 'Or later' })).toBe(409);
  // Turning the suggestion down wipes Ben's answer as well, which is why the request is on his own
  // list again below.
  const kept = await settle(ann, message, 'keep_dates');
  expect(kept).toMatchObject({ state: 'waiting', dates: ASKED, approvers: [{ answer: null }, {}] });
  expect(await listed(ben, 'tab=mine')).toEqual(['Time off: waiting']);
});

test('who is asked has to read the conversation, and nobody asks themselves', async () => {
  const { ann, ben, olga, place, ask } = team();
  const gus = server.join(ann.organizationId, 'Gus', 'guest');
  // One approver who cannot read the conversation is enough to refuse the whole request, though
  // Ben can read it.
  const outside = await ask({ approverIds: [ben.membershipId, olga.membershipId] });
  expect(outside).toMatchObject({ status: 422, body: { error: { message: /^Olga cannot read/ } } });
  expect((await ask({ approverIds: [ann.membershipId] })).status).toBe(422);
  expect((await ask({ approverIds: [gus.membershipId] })).status).toBe(422);
  expect((await ask({ ...BUDGET, values: { what: 'A ladder' } })).body).toMatchObject({
    error: { message: 'Amount is needed.', details: [{ path: 'values.amount' }] },
  });
  // Both sends share this key, so the second returns the message of the first. The default of
  // `ask` would make two messages.
  const key = randomUUID();
  expect((await ask({}, ann, key)).body.id).toBe((await ask({}, ann, key)).body.id);
  expect(place).toBeTruthy();
});

test('the record is for those concerned, and keeps what was deleted from chat', async () => {
  const { ann, ben, cleo, olga, ask } = team();
  // Cleo reads the conversation but is not asked. Her list therefore stays empty, and the details
  // answer 404 to her as if there were no such request.
  const { body: message } = await ask({ approverIds: [ben.membershipId] });
  // A spreadsheet would take this title for a formula, so the export has to put an apostrophe
  // before it, as checked below.
  await ask({ title: '=1+1', approverIds: [ben.membershipId] });
  // The later request comes first.
  const waits = ['=1+1: waiting', 'Time off: waiting'];
  expect([await listed(ben, 'tab=mine'), await listed(cleo, 'tab=mine')]).toEqual([waits, []]);
  expect([await listed(olga, 'tab=all'), await listed(ben, 'tab=all')]).toEqual([waits, 403]);
  expect((await ben.ask('GET', '/approvals/export.csv?tab=all')).status).toBe(403);
  const details = async ({ ask: get }: Asking) => (await get('GET', `/approvals/${message.id}`)).status;
  expect([await details(ben), await details(cleo), await details(olga)]).toEqual([200, 404, 200]);

  await ann.ask('DELETE', `/chat/messages/${message.id}`);
  expect(await listed(ben, 'tab=mine')).toEqual(['=1+1: waiting']);
  // Deleting the message cancelled the request but kept its row. Olga finds it among the cancelled
  // ones, in a conversation that she cannot read.
  const { body } = await olga.ask<ApprovalPage>('GET', '/approvals?tab=all&state=cancelled');
  expect(body.data).toMatchObject([{ deleted: true, conversation: { readable: false } }]);
  const file = await server.fetch('/api/v1/approvals/export.csv?tab=all', {
    headers: { authorization: `Bearer ${olga.token}` },
  });
  const text = await file.text();
  // Splitting gives one piece more than there are matches: 3 pieces mean that the first day stands
  // in the file twice, once for each request.
  expect([text.includes("'=1+1"), text.includes('Cancelled'), text.split('2026-11-03').length]).toEqual([
    true,
    true,
    3,
  ]);
  const inSydney = await server.fetch('/api/v1/approvals/export.csv?tab=all&tz=Australia/Sydney', {
    headers: { authorization: `Bearer ${olga.token}` },
  });
  // Cut to the date and hour, 13 characters, so that a few minutes between asking and checking
  // seldom matter. The line break before it in the check pins it to the start of a row.
  const asked = clockTimeAt(nowInMs(), 'Australia/Sydney').slice(0, 13).replace('T', ' ');
  expect(await inSydney.text()).toContain(`\n${asked}`);
  await olga.ask('PUT', '/me/language', { language: 'de' });
  const german = await server.fetch('/api/v1/approvals/export.csv?tab=all', {
    headers: { authorization: `Bearer ${olga.token}` },
  });
  // The header follows Olga's language, with semicolons between the columns. `\W*` lets a byte
  // order mark or a quote stand before the first word.
  expect((await german.text()).split('\n', 1)[0]).toMatch(
    /^\W*Angefragt am;Titel;Art;.*;"?Aus dem Chat gelöscht"?$/,
  );

  // Ann's leaving cancels the request that was still open, so nothing waits for Ben any more.
  endMembership(ann.membershipId);
  expect(await listed(ben, 'tab=mine')).toEqual([]);
});

test('nobody waits for an approver who has left, and their leaving is no yes', async () => {
  const { ann, ben, cleo, ask } = team();
  const { body: anyOfThem } = await ask({});
  const { body: allOfThem } = await ask({ rule: 'all' });
  const { body: cleoAlone } = await ask({ approverIds: [cleo.membershipId] });
  // Decides nothing yet, as Cleo could still say yes. It is her leaving that turns this no into
  // the outcome.
  await decide(ben, anyOfThem, 'decline');
  await decide(ben, allOfThem, 'approve');
  endMembership(cleo.membershipId);
  const shown = async ({ id }: ChatMessage) =>
    (await ann.ask<ChatMessage>('GET', `/chat/messages/${id}`)).body.approval;
  // Without Cleo, Ben's no is the only answer that counts in the first request. In the second she
  // stays in the count unanswered, and the third has nobody left to answer, so both wait until Ann
  // cancels them.
  expect([await shown(anyOfThem), await shown(allOfThem), await shown(cleoAlone)]).toMatchObject([
    { state: 'declined' },
    { state: 'waiting', approvers: [{ hasLeft: false }, { hasLeft: true }], can: { cancel: true } },
    { state: 'waiting', can: { cancel: true } },
  ]);
});

test('pages of the record go on where the one before ended, and filters hold on all', async () => {
  const { ann, olga, ask } = team();
  // Sent together, so several may share a time of creation, and the pages still have to reach all
  // five.
  await Promise.all(Array.from({ length: 5 }, (_, n) => ask({ title: `Day ${n}` })));
  await ask({ ...BUDGET, title: 'Ladder' });
  const read = async (query: string, found: string[] = []): Promise<string[]> => {
    const { body } = await olga.ask<ApprovalPage>('GET', `/approvals?tab=all&limit=2${query}`);
    const all = [...found, ...body.data.map(({ title }) => title)];
    // Goes on from `next` until a page has none: five requests at two a page make three pages.
    return body.next ? read(`&type=leave&before=${body.next}`, all) : all;
  };
  // A later page that dropped the type would bring in the ladder and make this 6.
  expect(new Set(await read('&type=leave')).size).toBe(5);
  const year = new Date().getFullYear();
  // A `from` two years ahead shuts out everything asked here, while a `to` that far ahead shuts
  // out nothing and leaves the narrowing to the type.
  expect(await listed(ann, `tab=requests&from=${year + 2}-01-01`)).toEqual([]);
  expect(await listed(ann, `tab=requests&type=budget&to=${year + 2}-01-01`)).toEqual(['Ladder: waiting']);
});

test('own types are asked with the fields that they have, and no more once they are archived', async () => {
  const { ann, ben, olga, ask } = team();
  const size = { key: 'size', label: 'Size', kind: 'choice', required: true, choices: ['S', 'M'] };
  const type = { name: 'Uniform', fields: [size], approverIds: [ben.membershipId], rule: 'all' };
  expect((await ann.ask('POST', '/approval-types', type)).status).toBe(403);
  await olga.ask('POST', '/approval-types', type);
  // With leave switched off it is missing from the list below, and a plain `ask({})`, which asks
  // for leave, gets 422.
  await olga.ask('PATCH', '/varno-settings', { approvalsBuiltinOff: ['leave'] });
  const types = async () => (await ann.ask<{ data: ApprovalType[] }>('GET', '/approval-types')).body.data;
  // A company's own type comes after the built-in ones, so the last entry is the one just made.
  const own = (await types()).at(-1);
  expect([(await types()).map(({ kind }) => kind), own?.approvers]).toEqual([
    ['expense', 'budget', 'general', 'question', 'custom'],
    [{ membershipId: ben.membershipId, name: 'Ben' }],
  ]);
  expect((await ask({})).status).toBe(422);
  const { body: message } = await ask({ type: { id: own?.id }, title: 'Cap', values: { size: 'M' } });
  expect(await decide(ben, message, 'changes', { reason: 'S is left.' })).toMatchObject({ version: 1 });
  await olga.ask('DELETE', `/approval-types/${own?.id}`);
  const { body: shown } = await ann.ask<ChatMessage>('GET', `/chat/messages/${message.id}`);
  // The request keeps the value it was filled with after its type is archived. Changes were asked
  // for, yet Ann has no right to resend and can just cancel.
  expect([shown.approval?.fields[0]?.value, rights(shown.approval)]).toEqual(['M', 'cancel']);
});
