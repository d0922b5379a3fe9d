/*
 * Drives quick replies through the routes of a test server, with an engine started for these tests
 * whose answers can be taught and whose requests can be looked at. The tests first have people
 * talk, then count by hand what is otherwise counted at night, and then ask for suggestions as one
 * of them. Each of those tests makes its own team, while the server and the engine are shared by
 * the whole file. The last few tests call the text functions directly.
 */
import { afterAll, expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { QuickReplyPrefs, QuickReplyReport, QuickReplySet } from '#shared/records/quick-replies.ts';
import type { SavedReply } from '#shared/records/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { isRude } from './rude-words.ts';
import { countReplies, namesSomebody, withoutNames } from './usual-replies.ts';

const server = openTestServer();
const engine = await startAiEngine();
afterAll(engine.stop);
settings.ai.url = engine.address;

/**
 * Makes a new organization each time, so that counted replies and preferences of one test do not
 * show up in another. The third name has brackets in it, which would be read as a group if namesIn
 * did not escape them, and it begins with the letters of "Ann".
 */
async function team() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben Marlow');
  server.join(organizationId, 'Anne-Marie Klee (yard)');
  // Both switches are needed: without them prefsOf says that nothing is available and the answers
  // stay empty.
  await ann.ask('PATCH', '/ketto-ai', { enabled: true, quickReplies: true });
  return { organizationId, ann, ben };
}
const answersTo = async (who: Asking, message: string) =>
  (await who.ask<QuickReplySet>('GET', `/quick-replies?place=chat&message=${message}`)).body;
/**
 * countReplies takes a limited step, so it is repeated from where it stopped until it stops
 * moving. It begins at 0 and adds to what is stored, so calling it twice in one test would count
 * the same messages twice.
 */
const count = () => {
  for (let from = 0, to = 0; ; from = to) {
    const start = from;
    to = write(() => countReplies(start));
    if (to === from) return;
  }
};

test('where the team wants no quick replies, nobody’s answers are counted', async () => {
  const { organizationId, ann, ben } = await team();
  // The switch is read while counting, so it has to be off before count() runs.
  await ann.ask('PATCH', '/ketto-ai', { quickReplies: false });
  const yard = makeConversation([ann, ben]);
  await say(ben, yard, 'The keys are here.');
  await say(ann, yard, 'Thanks a lot');
  count();
  expect(all(sql`select 1 from usualReplies where organizationId = ${organizationId}`)).toEqual([]);
});

test('what somebody often answers is offered once they said yes, to questions what answered questions', async () => {
  const { ann, ben } = await team();
  const yard = makeConversation([ann, ben]);
  // Three rounds, because a reply is usual from three uses on. "On my way, Ben!" is stored as "On
  // my way!" with 3 uses, all 3 to questions. "Thanks a lot" also gets 3 uses, none of them to a
  // question.
  for (const day of ['Monday', 'Tuesday', 'Friday']) {
    await say(ben, yard, `Can you come on ${day}?`);
    await say(ann, yard, 'On my way, Ben!');
    await say(ben, yard, 'The keys are here.');
    await say(ann, yard, 'Thanks a lot');
  }
  count();
  const question = (await say(ben, yard, 'Where are you?')).body.id;
  // Two usual replies are enough for the offer, and until it is answered no usual reply is shown.
  expect(await answersTo(ann, question)).toMatchObject({ id: null, items: [], offer: true });
  const said = async (answer: string) =>
    (await ann.ask<QuickReplyPrefs>('POST', '/quick-replies/offer', { answer })).body;
  await said('not_now');
  expect(await answersTo(ann, question)).toMatchObject({ offer: false, items: [] });
  // "not_now" holds for 30 days, so 31 are enough for the question to come back.
  passTime(31 * DAY_MS);
  expect(await answersTo(ann, question)).toMatchObject({ offer: true });
  expect(await said('yes')).toEqual({ available: true, strip: true, usual: 'yes' });

  const set = await answersTo(ann, question);
  // For a question, "Thanks a lot" has 0 fitting uses and drops out. For the statement below it is
  // the other way round: "On my way!" has 3 - 3 = 0 uses left.
  expect(set.items.map(({ text }) => text)).toEqual(['On my way!']);
  const told = (await say(ben, yard, 'The door is open.')).body.id;
  expect((await answersTo(ann, told)).items.map(({ text }) => text)).toEqual(['Thanks a lot']);
  // Nobody else’s, and none to one’s own words.
  expect((await answersTo(ben, (await say(ann, yard, 'Fine.')).body.id)).items).toEqual([]);
  // The author of a message gets nothing for it, whether it is a question or not. In the line
  // above, Ben gets nothing because he never said yes, though "The keys are here." was counted
  // three times for him.
  expect((await answersTo(ann, (await say(ann, yard, 'Fine?')).body.id)).items).toEqual([]);

  // The ref does not have to belong to a real phrase for the outcome to be taken.
  const outcome = {
    place: 'chat',
    slots: [{ kind: 'phrase', ref: 'p:x' }],
    took: 0,
    how: 'light',
    ended: 'used',
  };
  const report = (who: Asking) => who.ask('POST', `/quick-replies/${set.id}/outcome`, outcome);
  // A set belongs to the person it was made for, so Ben does not find it. Ann can report on it
  // once, and after that it is gone for her too.
  expect([await report(ben), await report(ann), await report(ann)].map(({ status }) => status)).toEqual([
    404, 204, 404,
  ]);
  const { body: counted } = await ann.ask<QuickReplyReport>('GET', '/quick-replies/report');
  expect(counted).toMatchObject({ days: 30, people: 1 });
  // Ann was given a second set for "The door is open.", but nothing was reported about it, and it
  // is not among those shown.
  expect(counted.places[0]).toEqual({ place: 'chat', shown: 1, used: 1, dismissed: 0 });
  expect(counted.kinds[0]).toMatchObject({ kind: 'phrase', shown: 1, taken: 1, asIs: 0, light: 1 });
  await ann.ask('POST', '/quick-replies/forget');
  expect(all(sql`select * from usualReplies where membershipId = ${ann.membershipId}`)).toEqual([]);
});

test('what is sent again and again can be kept, and is asked about once', async () => {
  const { ann, ben } = await team();
  const yard = makeConversation([ann, ben]);
  // The yes comes first because `save` is looked for among the replies that the person lets us
  // suggest.
  await ann.ask('POST', '/quick-replies/offer', { answer: 'yes' });
  // Eight is the number from which keeping a reply is proposed. With seven rounds `save` would be
  // null.
  for (let times = 0; times < 8; times += 1) {
    await say(ben, yard, 'Ready?');
    await say(ann, yard, 'Almost there');
  }
  count();
  const { id } = (await say(ben, yard, 'Ready?')).body;
  const { save } = await answersTo(ann, id);
  expect(save).toMatchObject({ text: 'Almost there', uses: 8 });
  // The ref is "p:" and the id of the usual reply; the route wants the id alone.
  const answer = { phrase: save?.ref.slice(2), answer: 'save' };
  // Ben is refused because the reply is looked up among his own. His attempt must not use up the
  // question for Ann.
  expect((await ben.ask('POST', '/quick-replies/save', answer)).status).toBe(404);
  expect((await ann.ask('POST', '/quick-replies/save', answer)).body).toEqual({ saved: true });
  expect((await ann.ask<{ data: SavedReply[] }>('GET', '/my-replies')).body.data).toMatchObject([
    { text: 'Almost there' },
  ]);
  // Any answer sets `saveAnsweredAt`, and a reply that has it is not proposed again.
  expect((await answersTo(ann, id)).save).toBeNull();
});

test('the engine writes where one person is written to, for those who allow it', async () => {
  const { organizationId, ann, ben } = await team();
  // The second text is there to be dropped: asSet removes rude words from what the engine writes
  // as well.
  engine.teach('quick replies', () => ({ replies: ['Sure, see you there.', 'shit'] }));
  const [direct, channel] = [makeConversation([ann, ben], { kind: 'direct' }), makeConversation([ann, ben])];
  // Ann writes in both conversations first, because the engine is not asked for somebody without
  // earlier messages there. That leaves the kind of conversation as the reason for the empty
  // answer in the channel.
  await say(ann, direct, 'Hi there');
  await say(ann, channel, 'Hi there');
  const [one, all] = [
    (await say(ben, direct, 'Lunch at one')).body.id,
    (await say(ben, channel, 'Lunch')).body.id,
  ];
  await ann.ask('PUT', '/ketto-ai/consent', { agree: false });
  expect((await answersTo(ann, one)).items).toEqual([]);
  // Without consent the engine must not hear of the message at all, and not merely have its answer
  // hidden.
  expect(engine.heard).toEqual([]);
  await ann.ask('PUT', '/ketto-ai/consent', { agree: true });
  expect((await answersTo(ann, all)).items).toEqual([]);
  expect((await answersTo(ann, one)).items).toMatchObject([{ kind: 'voice', text: 'Sure, see you there.' }]);
  // The same message asked about again has the same key, so the engine is still heard only once.
  await answersTo(ann, one);
  expect(engine.heard).toHaveLength(1);

  await ann.ask('POST', '/saved-replies', {
    name: 'Boiler service',
    text: 'We service your boiler in spring.',
  });
  await ann.ask('POST', '/saved-replies', { name: 'Parking', text: 'Park behind the house.' });
  // The sentence about the boiler fits one of the two saved replies, and parking fits nothing
  // here. Ann has sent no email yet, so the engine adds nothing although she has agreed.
  const text = 'Hello,\nwhen do you service the boiler? Thanks.';
  const ticket = makeTicket(organizationId, {}, { text, at: fromNow(-1000) });
  const { body } = await ann.ask<QuickReplySet>('GET', `/quick-replies?place=ticket&ticket=${ticket}`);
  expect(body).toMatchObject({
    place: 'ticket',
    items: [{ kind: 'saved', name: 'Boiler service', mine: false }],
  });
});

test('an invoice that is named can be sent: its card to a colleague, its link to that client alone', async () => {
  const { organizationId, ann, ben } = await team();
  const crm = makeCrm();
  await ann.ask('PUT', '/crm-link', crm.link());
  const client = crm.addClient('Helen Ashworth', 'helen@mail.example');
  crm.addInvoice(client);
  // It has to be a direct conversation, since records are not looked up for messages in a channel.
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  const asked = (await say(ben, direct, 'Do you have INV-7?')).body.id;
  const [record] = (await answersTo(ann, asked)).items;
  expect(record).toMatchObject({ kind: 'record', card: { kind: 'invoice' } });
  // The token from the suggestion goes along with the text, and the message then carries the very
  // card that was suggested.
  const sent = await say(ann, direct, record?.text ?? '', { crmCard: record?.cardToken });
  expect(sent.body.crmCard).toEqual(record?.card);

  const text = 'Where is INV-7?';
  const ofClient = async (from: string) => {
    const message = { text, from: { name: 'Helen', email: from } };
    const ticket = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) }, message);
    // Both tickets are tied to the same client, so the sender's address is all that differs. A
    // stranger's message on the client's ticket must not bring up the invoice.
    write(() => update('tickets', { clientId: client }, sql`id = ${ticket}`));
    const { body } = await ann.ask<QuickReplySet>('GET', `/quick-replies?place=ticket&ticket=${ticket}`);
    return body.items.map(({ kind }) => kind);
  };
  expect([await ofClient('helen@mail.example'), await ofClient('eve@stranger.example')]).toEqual([
    ['record'],
    [],
  ]);
});

const names = /(?:Ben Marlow|Will|Ben)/u;
test.each([
  ['Thanks, Ben!', 'Thanks!'],
  ['@Ben Marlow thanks!', 'Thanks!'],
  ['Ben, on it', 'On it'],
  ['Will do', 'Will do'],
  ['I will', 'I will'],
])('%s without names: %s', (text, without) => {
  expect(withoutNames(text, names)).toBe(without);
});

test('what still names somebody is not counted', () => {
  // "Will do" passes as a verb at the start, and "Benefits" because a letter follows the name in
  // it.
  const texts = ['Ben has it', 'Ask Ben first', 'Will do', 'Benefits'];
  expect(texts.map((text) => namesSomebody(text, names))).toEqual([true, true, false, false]);
});

test('rude words in several languages', () => {
  // The last two contain rude letters inside harmless words and must pass, since whole words are
  // compared.
  expect(['What the fuck', 'Scheiße!', 'Assistant', 'Class at ten'].map(isRude)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
