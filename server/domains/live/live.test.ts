/*
 * Checks the live events from outside, through a test server: people join an organization, open
 * the event stream or listen, and the tests compare what each hears with what others did. Presence
 * is tested on a faked clock, typing and the names of changes on the real one. Every test makes
 * its own organization, as the server is shared by them all.
 */
import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestServer, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';

const server = openTestServer();

/** Opens a person's page; the answer closes it. */
async function openPage({ token }: TestPerson, read: (text: string) => void = () => {}) {
  const answer = await server.fetch('/api/v1/events', { headers: { authorization: `Bearer ${token}` } });
  const page = new WritableStream<Uint8Array>({ write: (part) => read(new TextDecoder().decode(part)) });
  const leaving = new AbortController();
  // The controller itself serves as the options of pipeTo, which reads only its signal. Nobody
  // awaits the pipe here, since it runs for as long as the page is open.
  const reading = answer.body?.pipeTo(page, leaving);
  return () => {
    leaving.abort();
    // An aborted pipe rejects only after it has cancelled the answer's body, so whoever awaits the
    // closer can move the clock afterwards.
    return expect(reading).rejects.toThrow('aborted');
  };
}

test('a reload goes unnoticed, leaving is told after a moment', async () => {
  // Only these two are faked, as the delay before leaving rests on them; everything else keeps
  // real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const online = async () => (await ann.ask<{ online: string[] }>('GET', '/chat/presence')).body.online;
  let heard = '';
  await openPage(ann, (text) => (heard += text));
  // Ann's stream brings her own presence too, so only the events about Ben are kept, in their
  // order.
  const toldOfBen = () =>
    [...heard.matchAll(/^data: (.+)$/gm)]
      .map(([, data]) => JSON.parse(data ?? ''))
      .filter(({ membershipId }) => membershipId === ben.membershipId)
      .map(({ online }) => online);

  const closeFirst = await openPage(ben);
  await closeFirst();
  vi.advanceTimersByTime(5000);
  // Five of the ten seconds have passed, so this page still stops the timer. Ben was never taken
  // out, and no second true is sent.
  const closeSecond = await openPage(ben);
  vi.advanceTimersByTime(60_000);
  expect(await online()).toEqual([ann.membershipId, ben.membershipId]);
  expect(toldOfBen()).toEqual([true]);
  await closeSecond();
  // Now nothing stops the timer: it fires after ten of these sixty seconds and tells that Ben
  // left.
  vi.advanceTimersByTime(60_000);
  expect(await online()).toEqual([ann.membershipId]);
  expect(toldOfBen()).toEqual([true, false]);
});

test('typing is told to the others of the conversation, by its members only', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben', 'guest');
  const eve = server.join(organizationId, 'Eve');
  const conversationId = makeConversation([ann, ben]);
  const typing = `/chat/conversations/${conversationId}/typing`;
  const [annHears, benHears] = [await ann.listen(), await ben.listen()];

  // Eve belongs to the organization but not to the conversation.
  expect((await eve.ask('POST', typing, {})).status).toBe(404);
  const parentId = randomUUID();
  expect((await ann.ask('POST', typing, { parentId })).status).toBe(204);
  expect((await ben.ask('POST', typing, {})).status).toBe(204);
  const mark = { type: 'typing', conversationId };
  expect(await benHears()).toEqual({ ...mark, membershipId: ann.membershipId, parentId });
  // Ann typed before Ben, so her own typing, had it come back to her, would stand before his.
  expect(await annHears()).toEqual({ ...mark, membershipId: ben.membershipId });
});

test('news of a change carries the name that its page gave it', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const conversationId = makeConversation([ann, ben]);
  const hears = await ben.listen();
  const post = (change: string) =>
    server.fetch(`/api/v1/chat/conversations/${conversationId}/messages`, {
      method: 'POST',
      headers: { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', 'x-varno-change': change },
      body: JSON.stringify({ text: 'Hello', clientKey: randomUUID() }),
    });
  await post('change1');
  expect(await hears()).toMatchObject({ type: 'message', change: 'change1' });
  // With a name of 65 characters the message is still told, only without the name.
  await post('x'.repeat(65));
  expect(await hears()).not.toHaveProperty('change');
});
