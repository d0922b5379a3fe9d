/*
 * Drives drafts and scheduled messages through the routes of one test server, with Ann as the
 * writer and Ben as a colleague who must not see or touch what is hers. Each test makes its own
 * conversation, but the server, the clock and Ann's lists are shared, and `moveClock` adds up from
 * test to test. Her waiting list is compared as a whole, so a test has to leave it empty; the last
 * one leaves a failed message there and must stay last.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, expect, test } from 'vitest';
import { startSession } from '#server/core/accounts.ts';
import { fromNow, moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { ChatDraft, MessagePage, ScheduledMessage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { makeConversation, say } from '../public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');
/**
 * Scheduled messages go out in the background while the tests only move the clock, so the jobs
 * have to run until the last test is over.
 */
const stopJobs = jobs.start?.();
afterAll(() => stopJobs?.());

test('a sent text takes its own draft along, and no late save brings it back', async () => {
  const id = makeConversation([ann], { name: 'drafts' });
  const save = async (text: string, draftKey: string, parentId: string | null = null) =>
    (await ann.ask('PUT', `/chat/conversations/${id}/draft`, { text, draftKey, parentId })).status;
  const drafts = async () =>
    (await ann.ask<{ data: ChatDraft[] }>('GET', '/chat/drafts')).body.data
      .map(({ text }) => text)
      .toSorted();
  const [first, next, inThread] = [randomUUID(), randomUUID(), randomUUID()];
  const { body: root } = await say(ann, id, 'Root');

  await save('Hel', first);
  await save('A reply', inThread, root.id);
  expect(await drafts()).toEqual(['A reply', 'Hel']);
  // The first text waits for its files while the person types on.
  await save('And another thing', next);
  // The key decides which draft goes, not the conversation: the text under `next` and the one in
  // the thread both stay.
  await say(ann, id, 'Hello', { draftKey: first });
  expect(await drafts()).toEqual(['A reply', 'And another thing']);
  // This save was under way when the text was sent. Its key is spent, so it is refused and 'Hell'
  // does not come back as a draft.
  expect(await save('Hell', first)).toBe(409);
  // Another device emptied a text of its own.
  await save(' ', randomUUID());
  // A blank text under a key without a draft removes nothing, while the empty one under `next`
  // takes that draft away.
  expect(await drafts()).toEqual(['A reply', 'And another thing']);
  await save('', next);
  expect(await drafts()).toEqual(['A reply']);
  expect((await ben.ask<{ data: ChatDraft[] }>('GET', '/chat/drafts')).body.data).toEqual([]);
});

test('what somebody wrote on two devices that did not know of each other is all there', async () => {
  const id = makeConversation([ann], { name: 'devices' });
  // A second session of the same member, so both devices work on the same drafts.
  const phone = { ask: server.asking(startSession(ann.userId, organizationId)) };
  const draftKey = randomUUID();
  // `known` is the saved text that the device last saw. An answer has a body only where the saved
  // text became another than the one sent.
  const save = async ({ ask }: Pick<typeof ann, 'ask'>, text: string, known: string) =>
    (await ask('PUT', `/chat/conversations/${id}/draft`, { text, known, draftKey })).body;
  const draft = async () =>
    (await ann.ask<{ data: ChatDraft[] }>('GET', '/chat/drafts')).body.data.find(
      ({ conversationId }) => conversationId === id,
    );

  await save(ann, 'Hello all.', '');
  expect(await save(phone, 'Hello all. The boiler leaks.', 'Hello all.')).toBeUndefined();
  const both = 'Hello all. The boiler leaks. And';
  // Both devices started from 'Hello all.': the phone added ' The boiler leaks.' and this one '
  // And'. Both additions are kept in the order of saving, and the device is told the joined text.
  expect(await save(ann, 'Hello all. And', 'Hello all.')).toEqual({ text: both });
  expect(await save(ann, 'Hello all. Now', 'Hello all. The boiler leaks.')).toBeUndefined();

  await save(phone, 'Written on the train', 'Hello all. Now');
  // The sender knew 'Hello all. Now', but the phone has since saved something else under the same
  // key. That text survives as a draft, under a new key because the old one is spent.
  await say(ann, id, 'Hello all', { draftKey, knownDraft: 'Hello all. Now' });
  expect((await draft())?.text).toBe('Written on the train');
  expect((await draft())?.draftKey).not.toBe(draftKey);
});

const textsIn = async (id: string) =>
  (await ann.ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body.messages.map(
    ({ text }) => text,
  );
/**
 * Pairs each text with the reason why it failed, or with its status while there is none.
 */
const waiting = async (who = ann) =>
  (await who.ask<{ data: ScheduledMessage[] }>('GET', '/chat/scheduled')).body.data.map(
    ({ text, status, failReason }) => [text, failReason ?? status],
  );
const schedule = (id: string, text: string, inMs: number, more: object = {}) =>
  ann.ask<ScheduledMessage>('POST', `/chat/conversations/${id}/scheduled`, {
    text,
    sendAt: fromNow(inMs),
    ...more,
  });

test('a scheduled message goes at its time, once, with its files', async () => {
  const id = makeConversation([ann, ben], { name: 'later' });
  const upload = await server.fetch('/api/v1/files', {
    method: 'POST',
    headers: { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', 'x-file-name': 'plan.txt' },
    body: 'Plan',
  });
  const file = (await upload.json()) as FileInfo;
  const draftKey = randomUUID();
  // The same key twice means one message: the second call replaces the text and adds the file, so
  // a single entry waits.
  await schedule(id, 'Good mornin', HOUR_MS, { draftKey });
  await schedule(id, 'Good morning', HOUR_MS, { draftKey, fileIds: [file.id] });
  expect([await waiting(), await waiting(ben)]).toEqual([[['Good morning', 'waiting']], []]);
  // One second before it is due nothing may be sent; the next step of two seconds ends one second
  // after.
  moveClock(HOUR_MS - 1000);
  expect(await textsIn(id)).toEqual([]);
  moveClock(2000);
  // Sending happens outside any request, so the result is polled for.
  await expect.poll(() => textsIn(id)).toEqual(['Good morning']);
  expect(await waiting()).toEqual([]);
  const { messages } = (await ben.ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body;
  expect(messages[0]?.files).toMatchObject([{ id: file.id, name: 'plan.txt' }]);
});

test('a text goes once, also from a second box and beside its scheduled self', async () => {
  const id = makeConversation([ann], { name: 'once' });
  const [sent, scheduled] = [randomUUID(), randomUUID()];
  const heard = await ann.listen();
  await say(ann, id, 'Hello', { draftKey: sent });
  // The event about the draft may come before or after the one about the message, so two are read
  // and either may match.
  expect([await heard(), await heard()]).toContainEqual({ type: 'draft_sent', draftKey: sent });
  // The repeated key adds no second message, which the list of texts at the end proves.
  await say(ann, id, 'Hello', { draftKey: sent });
  expect((await schedule(id, 'Hello', HOUR_MS, { draftKey: sent })).status).toBe(409);

  await schedule(id, 'Lunch?', HOUR_MS, { draftKey: scheduled });
  // Sending a text at once under the key of its scheduled self also takes that one off the waiting
  // list.
  await say(ann, id, 'Lunch, anyone?', { draftKey: scheduled });
  expect(await waiting()).toEqual([]);
  expect(await textsIn(id)).toEqual(['Hello', 'Lunch, anyone?']);
});

test('it can be moved, changed, sent now and deleted until then', async () => {
  const id = makeConversation([ann], { name: 'moved' });
  const [moved, now, gone] = [
    (await schedule(id, '@Ben moved', HOUR_MS, { mentions: [ben.membershipId] })).body,
    (await schedule(id, 'Now', HOUR_MS)).body,
    (await schedule(id, 'Gone', HOUR_MS)).body,
  ];
  const { body: changed } = await ann.ask<ScheduledMessage>('PATCH', `/chat/scheduled/${moved.id}`, {
    sendAt: fromNow(3 * HOUR_MS),
    text: 'Moved',
  });
  // The new text no longer names Ben, so the mention is dropped with it.
  expect([moved.mentions.length, changed.mentions.length]).toEqual([1, 0]);
  // For anyone but its writer a scheduled message does not exist, and the refused call leaves it
  // for Ann to delete.
  expect((await ben.ask('DELETE', `/chat/scheduled/${gone.id}`)).status).toBe(404);
  await ann.ask('DELETE', `/chat/scheduled/${gone.id}`);
  await ann.ask('POST', `/chat/scheduled/${now.id}/send`);
  expect(await textsIn(id)).toEqual(['Now']);
  moveClock(2 * HOUR_MS);
  // That nothing comes cannot be polled for, so the jobs get a moment of real time. Two hours have
  // passed: the first time of one hour is over, the new one of three is not.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await textsIn(id)).toEqual(['Now']);
  moveClock(HOUR_MS);
  await expect.poll(() => textsIn(id)).toEqual(['Now', 'Moved']);
  expect((await schedule(id, 'Too late', 91 * DAY_MS)).status).toBe(422);
  expect((await schedule(id, 'Too early', -HOUR_MS)).status).toBe(422);
});

test('what cannot be said any more stays with its writer, with the reason', async () => {
  const id = makeConversation([ann], { name: 'closed' });
  await schedule(id, 'Too late', HOUR_MS);
  // Archived straight in the database after scheduling, so the refusal comes only when the message
  // is due.
  write(() => run(sql`update conversations set archived = true where id = ${id}`));
  moveClock(HOUR_MS);
  await expect.poll(() => waiting()).toEqual([['Too late', 'This channel is archived.']]);
});
