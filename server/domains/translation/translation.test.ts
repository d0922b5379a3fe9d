/*
 * Drives translation end to end. Messages and mails are made on a test server, asked for through
 * `POST /translations`, and answered by a translator that the tests start themselves and can teach
 * or make fail. The tests share one organization, Ann and Ben, so what one may read and the other
 * may not is the measure of access. What the translator was asked counts as much as what readers
 * get. The last table tries `sameNumbers` alone, without any server.
 */
import { afterAll, beforeEach, expect, test } from 'vitest';
import { all, get, sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startTranslator } from '#server/outside/translator/translator.ts';
import type { Translation } from '#shared/records/translation.ts';
import { sameNumbers } from './numbers.ts';

const server = openTestServer();
const translator = await startTranslator();
afterAll(translator.stop);
// The address is looked up at each request, so setting it here, after the imports, is early
// enough.
settings.translation.url = translator.address;
beforeEach(() => void translator.asked.splice(0));

const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
const ben = server.join(organizationId, 'Ben');
const channel = makeConversation([ann, ben]);

/**
 * Asks for one item and takes the first answer. It is undefined where the reader may not see the
 * item or it is gone.
 */
const read = async (who: Asking, id: string, kind = 'chat', target = 'en') => {
  const { body } = await who.ask<Translation[]>('POST', '/translations', { target, items: [{ kind, id }] });
  return body[0];
};
const sayIn = async (place: string, text: string) => (await say(ann, place, text)).body.id;

test('a text is translated once for all readers, and anew once it says something else', async () => {
  const id = await sayIn(channel, 'Das Dach ist nicht dicht, wir kommen um 10:30.');
  translator.teach('Das Dach ist nicht dicht, wir kommen um 10:30.', 'The roof leaks, we come at 10.30.');
  const told = { state: 'translated', text: 'The roof leaks, we come at 10.30.', from: 'de', numbers: 'ok' };
  // Two readers at once and a third read afterwards must make one request between them.
  expect(await Promise.all([read(ann, id), read(ben, id)])).toMatchObject([told, told]);
  expect(await read(ben, id)).toMatchObject(told);
  expect(translator.asked).toHaveLength(1);

  await ann.ask('PATCH', `/chat/messages/${id}`, { text: 'Das Dach ist dicht.', mentions: [] });
  expect(await read(ben, id)).toMatchObject({ text: '(en) Das Dach ist dicht.' });
  // The text is German already, so nothing is translated and the state says so.
  expect(await read(ben, id, 'chat', 'de')).toMatchObject({ state: 'left_alone', text: null });
  await ann.ask('DELETE', `/chat/messages/${id}`);
  expect(await read(ben, id)).toBeUndefined();
  expect(all(sql`select * from translations`)).toEqual([]);
});

test('nobody reads through a translation what they do not read otherwise', async () => {
  const secret = await sayIn(makeConversation([ann], { private: true }), 'Das ist geheim.');
  const own = makeMailbox(organizationId, [ann]);
  const ticket = makeTicket(organizationId, { mailboxId: own }, { text: 'Das ist geheim.\n\n> Die Antwort' });
  const email = get<{ id: string }>(sql`select id from ticketMessages where ticketId = ${ticket}`)?.id ?? '';
  expect([await read(ben, secret), await read(ben, email, 'email')]).toEqual([undefined, undefined]);
  // A refusal alone would not do: the text must not have reached the translator either.
  expect(translator.asked).toEqual([]);
  // The quoted line of the mail is not in the translation.
  expect(await read(ann, email, 'email')).toMatchObject({ text: '(en) Das ist geheim.' });
});

test('a translator that fails is asked again', async () => {
  const id = await sayIn(channel, 'Wir kommen nicht.');
  translator.fail(true);
  expect(await read(ben, id)).toMatchObject({ state: 'failed', text: null });
  const reply = { text: 'We come at ten.', target: 'de' };
  expect((await ben.ask('POST', '/translations/draft', reply)).status).toBe(502);
  translator.fail(false);
  // The failure was not kept, or this same message would still show as failed.
  expect(await read(ben, id)).toMatchObject({ state: 'translated' });
  expect((await ben.ask('POST', '/translations/draft', reply)).body).toEqual({
    text: '(de) We come at ten.',
    numbers: 'none',
  });
});

// Separators and the script of the digits make no difference: 1,234.50 equals 1.234,50, and ۱۲
// equals 12. Numbers in words do not count, so "Two" against "2" is a mismatch.
test.each([
  ['We come.', 'Wir kommen.', 'none'],
  ['It costs 1,234.50', 'Es kostet 1.234,50', 'ok'],
  ['It costs 1,234.50', 'Es kostet 1234.50', 'ok'],
  ['In ۱۲ days', 'In 12 Tagen', 'ok'],
  ['May 3, at 10:30', 'Am 3. Mai um 10.30', 'ok'],
  ['15 of 20', '15 von 30', 'mismatch'],
  ['Two', '2', 'mismatch'],
])('%s → %s: %s', (written, translated, are) => {
  expect(sameNumbers(written, translated)).toBe(are);
});
