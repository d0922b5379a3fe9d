/*
 * Plays support visits through the HTTP API, from the code a customer makes to the record that
 * stays behind, with customer and visitor as separate signed-in people. One server, one support
 * organization and one main visitor serve all the tests. What keeps the tests apart is makeCode,
 * which founds a new organization at each call; visited goes on from there, enters with the code
 * and hands out helpers bound to that visit. Some tests also read or write the database directly,
 * to set up a state or to find an id.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { moveClock, now } from '#server/core/clock.ts';
import { get, insert, run, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type {
  FixDone,
  FixPreview,
  NewSupportCode,
  RecordedVisit,
  RepVisit,
  SupportAccess,
  SupportBanner,
  VavadoMatch,
  VisitConversation,
  VisitDevice,
  VisitFile,
  VisitMessage,
  VisitPage,
  VisitPerson,
  VisitTicket,
  VisitTicketThread,
} from '#shared/records/support-visits.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import type { SupportMode } from '#shared/vocabulary/support-visits.ts';

const server = openTestServer();
const api = '/api/support/v1';
// repOf reads this setting whenever it is asked, so it has to name the organization before the
// first request that depends on who is staff.
settings.supportOrganization = server.organization('Halvo Support');
/**
 * The role matters: manager is among those that repOf turns into level 2, and the tests that carry
 * out fixes need that level.
 */
const rep = server.join(settings.supportOrganization, 'Ines Okafor', 'manager');

type Person = typeof rep;

/** A company that made a code, with its Owner and a colleague. */
async function makeCode(mode: SupportMode = 'fix') {
  // A new organization for each call, because one organization can have just one visit that goes
  // on: with a shared one, a test would end the visit of another.
  const organizationId = server.organization('Marlow');
  const [owner, ben] = [
    server.join(organizationId, 'Nora Finch', 'owner'),
    server.join(organizationId, 'Ben Reed'),
  ];
  const { body: code } = await owner.ask<NewSupportCode>('POST', '/support/codes', { mode });
  // Both arguments have defaults, so `enter()` is the right person with the right digits, and
  // `enter(undefined, victor)` keeps the right digits but sends somebody else.
  const enter = (digits = code.code, by: Person = rep) =>
    by.ask<RepVisit>('POST', `${api}/visits`, { organizationId, code: digits });
  // Looked up by id, since the list that the team reads does not contain the digits.
  const codeNow = async () =>
    (await owner.ask<SupportAccess>('GET', '/support/access')).body.codes.find(({ id }) => id === code.id);
  return { organizationId, owner, ben, code, enter, codeNow };
}

/**
 * Without a mode, the default of makeCode applies and the visitor may fix.
 */
async function visited(mode?: SupportMode) {
  const place = await makeCode(mode);
  const { status, body: visit } = await place.enter();
  // Checked here so that a failed entry shows up at once, not later as a puzzling answer to a path
  // with no visit id in it.
  expect(status).toBe(200);
  const path = `${api}/visits/${visit.id}`;
  // Gives back the body without the status. A refusal therefore looks like any other answer,
  // except that it has `error` in it; tests that need the status ask directly.
  const look = async <Answer>(what: string) => (await rep.ask<Answer>('GET', `${path}/${what}`)).body;
  const show = (by: Person, kind: string, id: string) =>
    by.ask('POST', `/support/visits/${visit.id}/show`, { kind, id });
  // Read as the Owner, so this is the customer's account of the visit. It is undefined if the
  // visit is not in the list.
  const record = async () => {
    const { body } = await place.owner.ask<{ data: RecordedVisit[] }>('GET', '/support/visits');
    return body.data.find(({ id }) => id === visit.id);
  };
  // Asks for the preview at once but leaves the confirmation to the caller, who can do it later,
  // several times or not at all. `by` changes who previews; the confirmation comes from the shared
  // visitor in any case.
  const fix = async (kind: string, targetId: string, by: Person = rep) => {
    const preview = await by.ask<FixPreview>('POST', `${path}/fixes/preview`, { kind, targetId });
    const confirm = () => rep.ask<FixDone>('POST', `${path}/fixes`, { previewId: preview.body.previewId });
    return { preview, confirm };
  };
  return { ...place, visit, path, look, show, record, fix };
}

test('a code lets one person of Halvo Support in, once', async () => {
  const { owner, code, enter, codeNow, organizationId } = await makeCode();
  expect(code.code).toMatch(/^\d{8}$/);
  // The digits are in the answer that creates the code and nowhere in the later list.
  expect(JSON.stringify(await codeNow())).not.toContain(code.code);
  // The address is sent in capitals to show that the search does not mind the case. The two people
  // it counts are the Owner and the colleague from makeCode.
  const { body: found } = await rep.ask<{ data: VavadoMatch[] }>(
    'GET',
    `${api}/vavados?email=${owner.userId.toUpperCase()}%40test.example`,
  );
  expect(found.data).toMatchObject([{ organizationId, name: 'Marlow', role: 'owner', people: 2 }]);

  // Right digits do not help somebody who is not staff. The attempt must not use up the code
  // either, or the next entry would fail.
  expect((await enter(code.code, owner)).status).toBe(403);
  const { body: visit } = await enter();
  // The answer was lost, and the same person types the code again.
  expect((await enter()).body.id).toBe(visit.id);
  const colleague = server.join(settings.supportOrganization, 'Victor Lang');
  // For a colleague the used code is refused like a wrong one, and the visit itself is not found,
  // because ownVisit also compares the user.
  expect((await enter(code.code, colleague)).status).toBe(422);
  expect((await colleague.ask('GET', `${api}/visits/${visit.id}`)).status).toBe(404);
  expect(await codeNow()).toMatchObject({ state: 'used' });
  // A used code can't be cancelled any more: the visit it opened has to be ended instead.
  expect((await owner.ask('DELETE', `/support/codes/${code.id}`)).status).toBe(409);
});

// Each row has the end of the test's name, the state that the team should then see, and what
// brings the code into that state.
test.each<[string, string, (place: Awaited<ReturnType<typeof makeCode>>) => unknown]>([
  [
    'that somebody cancelled',
    'cancelled',
    ({ owner, code }) => owner.ask('DELETE', `/support/codes/${code.id}`),
  ],
  ['after 15 minutes', 'expired', () => passTime(15 * 60_000)],
  [
    'after five wrong tries',
    'locked',
    async ({ enter, code }) => {
      // Eight digits that are surely not the right ones, even if the random code happens to be the
      // first choice.
      const wrong = code.code === '11111111' ? '22222222' : '11111111';
      // Sent together, so the count of wrong tries has to hold when they overlap: if one got lost,
      // the code would still be waiting instead of locked.
      const tries = Array.from({ length: 5 }, () => enter(wrong));
      expect(new Set((await Promise.all(tries)).map(({ status }) => status))).toEqual(new Set([422]));
    },
  ],
])('a code %s lets nobody in', async (_, state, before) => {
  const place = await makeCode();
  await before(place);
  expect(await place.codeNow()).toMatchObject({ state });
  // These are the right digits, so the refusal comes from the state of the code alone.
  expect((await place.enter()).status).toBe(422);
});

test('only who manages the organization lets somebody in, and only Halvo Support can come', async () => {
  const { organizationId, ben } = await makeCode();
  // The colleague joined without a role of his own choice in makeCode, and that is not enough to
  // make a code.
  expect((await ben.ask('POST', '/support/codes', { mode: 'fix' })).status).toBe(403);
  expect((await ben.ask('GET', `${api}/me`)).body).toMatchObject({ staff: false });
  expect((await ben.ask('GET', `${api}/vavados?email=a@b.example`)).status).toBe(403);
  // A guest of the support organization is a member of it, yet repOf turns guests away.
  const guest = server.join(settings.supportOrganization, 'Gus', 'guest');
  expect((await guest.ask('GET', `${api}/me`)).body).toMatchObject({ staff: false });
  // At work elsewhere, they are still who they are.
  const elsewhere = server.join(organizationId, 'Ines', 'staff', rep.userId);
  // The same user, now signed in under the customer's organization. repOf swaps in the support
  // organization before it looks up the membership, so the place of work makes no difference.
  expect((await elsewhere.ask('GET', `${api}/me`)).body).toEqual({ staff: true, message: '' });
});

test('a visitor sees no word, subject, file name or address that nobody has shown', async () => {
  const { organizationId, owner, ben, look } = await visited();
  // One rare word goes into the subject, body, quote, names, addresses, file and error text. A
  // single search through all the answers then finds a leak from any of these places.
  const word = 'zanzibar';
  const address = `${word}@${word}.example`;
  const mailboxId = makeMailbox(organizationId, undefined, { name: address, address, lastError: word });
  const text = { subject: word, text: `${word}\n> ${word}`, html: `<b>${word}</b>` };
  const file = await addFile([Buffer.from(word)], {
    organizationId,
    name: `${word}.pdf`,
    uploadedById: null,
  });
  // The size agrees with the content: the word has eight letters, one byte each.
  const attachments = [{ fileId: file.id, name: file.name, size: 8 }];
  const ticketId = makeTicket(
    organizationId,
    { subject: word, mailboxId, customerName: null, customerEmail: address, clientName: word },
    { ...text, from: { name: address, email: address }, to: [address], attachments },
  );
  expect((await owner.ask('PATCH', `/tickets/${ticketId}`, { subject: `${word} again` })).status).toBe(200);
  // Written straight into the table, so that both the rule and the detail of a ticket's history
  // carry the word too.
  write(() => {
    const event = { id: randomUUID(), organizationId, ticketId, at: now(), kind: 'client', rule: word };
    insert('ticketEvents', { ...event, detail: JSON.stringify({ to: word, from: address }) });
  });
  const people = [owner, ben];
  // Five conversations for two outcomes. The channel, the private channel and the direct
  // conversation of two are listed without their words; the notes to self and the ticket's
  // discussion are not listed at all.
  const open = makeConversation(people, { name: 'general', description: word });
  const hidden = makeConversation(people, { name: word, private: true });
  const direct = makeConversation(people, { kind: 'direct' });
  const notes = makeConversation([ben], { kind: 'direct' });
  const discussion = makeConversation(people, { kind: 'ticket', ticketId });
  for (const id of [open, hidden, direct, notes, discussion]) {
    expect((await say(ben, id, word)).status).toBe(200);
  }

  const conversations = (await look<{ data: VisitConversation[] }>('conversations')).data;
  // Sorted on both sides, because the order of the list is not what is tested here.
  expect(conversations.map(({ id }) => id).toSorted()).toEqual([open, hidden, direct].toSorted());
  // Knowing the id does not help: what the list leaves out is refused, not answered with an empty
  // page.
  const unlisted = [notes, discussion].map((id) => look<{ error: object }>(`conversations/${id}/messages`));
  for (const answer of await Promise.all(unlisted)) expect(answer).toHaveProperty('error');
  const answers = await Promise.all([
    look('overview'),
    look('tickets?view=all'),
    look(`tickets/${ticketId}`),
    look('conversations'),
    ...conversations.map(({ id }) => look(`conversations/${id}/messages`)),
    look('files'),
    look('people'),
    look(`people/${ben.membershipId}/devices`),
    look('mailboxes'),
  ]);
  // This has to come before the search for the word. A refusal would not contain the word either,
  // and the search would pass without having tested anything.
  expect(answers.filter((answer) => 'error' in (answer as object))).toEqual([]);
  expect(JSON.stringify(answers).toLowerCase()).not.toContain(word);
  // Leaving things out is not enough: the visitor still gets the masked address and the number of
  // files, which are needed to recognize a ticket.
  expect(answers[1]).toMatchObject({ data: [{ id: ticketId, customer: 'z…@z….example', files: 1 }] });
  // Counted from the end, because the number of conversations in the middle can vary: mailboxes
  // are -1, devices -2, people -3 and files -4.
  expect(answers.at(-4)).toMatchObject({
    data: [{ kind: 'pdf', hidden: true, where: 'email', fileName: null }],
  });
});

test('the team shows single things, which the visitor reads until somebody stops it', async () => {
  const { organizationId, owner, ben, visit, path, look, show, record } = await visited();
  // Private and without the Owner, so that she can serve below as somebody on the team who can't
  // read the message.
  const conversation = makeConversation([ben], { name: 'general', private: true });
  const { id: message } = (await say(ben, conversation, 'The boiler code is 22')).body;
  const { id: answer } = (await say(ben, conversation, 'It is 23 now', { parentId: message })).body;
  const ticketId = makeTicket(
    organizationId,
    {},
    { subject: 'Leak', text: 'It drips.\n> An earlier e-mail' },
  );
  const email =
    get<{ id: string }>(sql`select id from ticketMessages where ticketId = ${ticketId}`)?.id ?? '';
  // Of his notes to self, which the visitor has no list of.
  const upload = { organizationId, name: 'plan.pdf', uploadedById: ben.membershipId };
  const file = await addFile([Buffer.from('plan')], upload);
  const notes = makeConversation([ben], { kind: 'direct' });
  expect((await say(ben, notes, 'Mine', { fileIds: [file.id] })).status).toBe(200);

  // She is not in that channel.
  expect((await show(owner, 'message', message)).status).toBe(404);
  // Only the answer is shown, not the message it replies to, so that the page read later has one
  // of each.
  const shown = [show(ben, 'message', answer), show(ben, 'email', email), show(ben, 'file', file.id)];
  expect((await Promise.all(shown)).map(({ status }) => status)).toEqual([204, 204, 204]);
  // Showing the same e-mail again succeeds but adds nothing: the banner below still has three
  // items.
  expect((await show(ben, 'email', email)).status).toBe(204);
  const { body: banner } = await ben.ask<SupportBanner>('GET', '/support/banner');
  expect(banner.visit).toMatchObject({ id: visit.id, repFirstName: 'Ines', canEnd: false });
  expect(banner.visit?.shown.map(({ kind }) => kind).toSorted()).toEqual(['email', 'file', 'message']);

  // The newest comes first. The message that nobody showed keeps its place in the page, with null
  // for its text.
  const read = await look<VisitPage<VisitMessage, number>>(`conversations/${conversation}/messages`);
  expect(read.data.map(({ text }) => text)).toEqual(['It is 23 now', null]);
  const thread = await look<VisitTicketThread>(`tickets/${ticketId}`);
  // The quoted line is cut from the text: of the two lines in the e-mail, the visitor reads the
  // first.
  expect(thread.messages).toMatchObject([{ hidden: false, subject: 'Leak', text: 'It drips.' }]);
  const [found] = (await look<VisitPage<VisitFile>>('files')).data;
  const headers = { authorization: `Bearer ${rep.token}` };
  // Fetched without the `ask` helper, since the bytes and the headers are what matters here.
  const download = await server.fetch(`${found?.contentUrl}?organizationId=${organizationId}`, { headers });
  expect(await download.text()).toBe('plan');
  // Both headers keep the browser from opening a customer's file as a page: it is saved, and its
  // type is not guessed from the content.
  expect(download.headers.get('content-disposition')).toContain('attachment');
  expect(download.headers.get('x-content-type-options')).toBe('nosniff');

  // The Owner takes back what her colleague showed, including the message that she can't read
  // herself. stopShowing asks for no right to read, unlike show.
  for (const { id } of banner.visit?.shown ?? []) {
    expect((await owner.ask('DELETE', `/support/visits/${visit.id}/show/${id}`)).status).toBe(204);
  }
  expect((await server.fetch(found?.contentUrl ?? '', { headers })).status).toBe(404);
  expect(JSON.stringify(await look(`tickets/${ticketId}`))).not.toContain('drips');
  // Showing and taking back stand under the names of the two members who did it, not under the
  // visitor's.
  const kinds = (await record())?.events.map(({ kind, byName }) => [kind, byName]);
  expect(kinds).toContainEqual(['shown', 'Ben Reed']);
  expect(kinds).toContainEqual(['unshown', 'Nora Finch']);
  expect((await rep.ask('POST', `${path}/end`)).status).toBe(204);
  // The colleague can still read this e-mail, so 409 comes from needLive, which show calls before
  // it checks anything else.
  expect((await show(ben, 'email', email)).status).toBe(409);
});

test('a page that knows of an earlier time stops what is shown now', async () => {
  const { organizationId, ben, visit, look, show } = await visited();
  const ticketId = makeTicket(organizationId, {}, { text: 'It drips.' });
  const email =
    get<{ id: string }>(sql`select id from ticketMessages where ticketId = ${ticketId}`)?.id ?? '';
  // Asks the banner for the id of the showing, which is new each time, not for the id of the
  // e-mail.
  const shownNow = async () =>
    (await ben.ask<SupportBanner>('GET', '/support/banner')).body.visit?.shown[0]?.id ?? '';
  const stop = (id: string) => ben.ask('DELETE', `/support/visits/${visit.id}/show/${id}`);
  await show(ben, 'email', email);
  const earlier = await shownNow();
  await stop(earlier);
  await show(ben, 'email', email);
  // By now there are two rows for the e-mail, and `earlier` names the one already taken back.
  // stopShowing goes by kind and item, so the second row is the one that gets closed.
  expect((await stop(earlier)).status).toBe(204);
  expect(await shownNow()).toBe('');
  expect(JSON.stringify(await look(`tickets/${ticketId}`))).not.toContain('drips');
});

test('what is shown comes with the first page, however old it is', async () => {
  const { organizationId, ben, look, show } = await visited();
  const conversation = makeConversation([ben], { name: 'general' });
  const { id: message } = (await say(ben, conversation, 'Tea?')).body;
  const ticketId = makeTicket(organizationId, {}, { at: '2026-01-01T00:00:00.000Z' });
  const email =
    get<{ id: string }>(sql`select id from ticketMessages where ticketId = ${ticketId}`)?.id ?? '';
  await Promise.all([show(ben, 'message', message), show(ben, 'email', email)]);
  // A page holds 50, so 51 newer ones would push the shown ticket and message off the first page
  // if they were not added to it.
  for (let number = 0; number < 51; number += 1) {
    // What came in one moment comes in one page.
    moveClock(1);
    makeTicket(organizationId);
    await say(ben, conversation, 'Coffee?');
  }
  const messages = `conversations/${conversation}/messages`;
  // Both paths end in a question mark so that `before=` can be put straight after them.
  for (const path of ['tickets?', `${messages}?`]) {
    const first = await look<VisitPage<{ id: string }, string | number>>(path);
    // The shown item stands last, after the newer ones. Going on from `next` must not bring it a
    // second time.
    expect(first.data.at(-1)?.id).toBe(path === 'tickets?' ? ticketId : message);
    const rest = await look<VisitPage<{ id: string }>>(`${path}before=${first.next}`);
    expect(rest.data.map(({ id }) => id)).not.toContain(first.data.at(-1)?.id);
  }
});

test('whoever goes on looking looks once, and no event follows from it', async () => {
  const { look, record, owner } = await visited();
  // Listening starts after the visit has opened, so the event of its opening is not mistaken for
  // one caused by looking.
  const next = await owner.listen();
  const looks = async () =>
    (await record())?.events.filter(({ what }) => what === 'tickets').map(({ detail }) => detail);
  // Looks at 0, 1 and 2 minutes count as one, because each follows soon after the last.
  for (let times = 0; times < 3; times += 1) {
    await look('tickets');
    moveClock(60_000);
  }
  expect(await looks()).toEqual([{ count: 1 }]);
  // The clock stands at 3 minutes after the loop and at 8 after this, six minutes since the last
  // look. That counts as a new look, added to the same event even though the view is another.
  moveClock(5 * 60_000);
  await look('tickets?view=all');
  expect(await looks()).toEqual([{ count: 2 }]);
  await say(owner, makeConversation([owner]), 'Tea?');
  // Events arrive in order: had a look sent one, it would come out here before that of the
  // message.
  expect((await next()).type).not.toBe('support_visit');
});

test('a visit ends when either side ends it, the next one begins, or its time is over', async () => {
  // Runs one way of ending on a visit of its own, then returns the status, who ended it, and who
  // the team's banner names afterwards.
  const ends = async (end: (place: Awaited<ReturnType<typeof visited>>) => unknown) => {
    const place = await visited();
    await end(place);
    // What is seen in the visit is refused once it is over, while the visit itself can still be
    // read. That is the difference between liveVisit and ownVisit.
    const { status, body } = await rep.ask<{ error: { code: string } }>('GET', `${place.path}/overview`);
    expect([status, body.error.code]).toEqual([409, 'visit_ended']);
    const { body: ended } = await rep.ask<RepVisit>('GET', place.path);
    const banner = (await place.ben.ask<SupportBanner>('GET', '/support/banner')).body.visit;
    return [ended.status, ended.endedBy, banner?.repFirstName];
  };
  expect(await ends(({ owner, visit }) => owner.ask('POST', `/support/visits/${visit.id}/end`))).toEqual([
    'ended',
    'customer',
    undefined,
  ]);
  expect(await ends(({ path }) => rep.ask('POST', `${path}/end`))).toEqual(['ended', 'rep', undefined]);
  // A visit from a code made without a length of its own is over after an hour, and reads as
  // expired whether or not its end has been written down.
  expect(await ends(() => passTime(HOUR_MS))).toEqual(['ended', 'expired', undefined]);
  const victor = server.join(settings.supportOrganization, 'Victor Lang');
  // The second code is made while the first visit goes on, and its use ends that visit. The
  // customer counts as the one who ended it, and the banner goes over to the new visitor.
  const next = async ({ owner, enter }: Awaited<ReturnType<typeof visited>>) => {
    const { body } = await owner.ask<NewSupportCode>('POST', '/support/codes', { mode: 'look' });
    await enter(body.code, victor);
  };
  expect(await ends(next)).toEqual(['ended', 'customer', 'Victor']);
});

test('whoever leaves Halvo Support has left those whom they visited', async () => {
  const { owner, enter } = await makeCode();
  const victor = server.join(settings.supportOrganization, 'Victor Lang');
  const { id } = (await enter(undefined, victor)).body;
  endMembership(victor.membershipId);
  expect((await owner.ask<SupportBanner>('GET', '/support/banner')).body.visit).toBeNull();
  // The visit still exists, but ownVisit finds nothing for somebody who is no longer staff.
  expect((await victor.ask('GET', `${api}/visits/${id}`)).status).toBe(404);
});

test('a fix is told first, done once, and stands in both histories', async () => {
  const { organizationId, owner, look, record, fix } = await visited();
  const ticketId = makeTicket(organizationId);
  const trash = await fix('ticket_trash', ticketId);
  expect(trash.preview.body.words).toContain('Ticket #1');
  // Two confirmations at once and a third afterwards all get the same words, so a lost answer can
  // be asked for again without doing the fix twice.
  const both = await Promise.all([trash.confirm(), trash.confirm()]);
  expect([...both, await trash.confirm()].map(({ body }) => body)).toEqual(
    Array.from({ length: 3 }, () => ({ words: 'Ticket #1 is in Trash.' })),
  );
  const { body: ticket } = await owner.ask<Ticket>('GET', `/tickets/${ticketId}`);
  expect(ticket.deleted).not.toBeNull();
  // The ticket's history names the support organization as the actor; the first name of the
  // visitor stands in the record of the visit, checked at the end.
  expect(ticket.events.at(-1)).toMatchObject({ kind: 'deleted', actor: { name: 'Halvo Support' } });
  expect((await look<VisitPage<VisitTicket>>('tickets')).data).toEqual([]);

  // Meanwhile the team brings it back itself.
  const restore = await fix('ticket_restore', ticketId);
  await owner.ask('POST', `/tickets/${ticketId}/restore`);
  // The preview described a ticket in Trash. It is not there any more, so the confirmation is
  // refused instead of doing something other than what was told.
  expect((await restore.confirm()).status).toBe(409);
  // One change in all: neither the repeated confirmations nor the refused restore left an event.
  const changes = (await record())?.events.filter(({ kind }) => kind === 'change');
  expect(changes).toMatchObject([{ what: 'ticket_trash', byName: 'Ines' }]);
});

test('a visitor signs out a device that is at work here, and no other', async () => {
  const { ben, look, fix } = await visited();
  // The same user with a second session, at work in another organization.
  const other = server.join(server.organization(), 'Ben', 'staff', ben.userId);
  // Both sessions get the same label, so the label can't be what tells them apart.
  write(() => run(sql`update sessions set device = 'Mac', deviceKind = 'app' where userId = ${ben.userId}`));
  const person = (await look<{ data: VisitPerson[] }>('people')).data.find(
    ({ firstName }) => firstName === 'Ben',
  );
  // He has two sessions, but the visitor counts just the one at work in the visited organization.
  expect(person?.devices).toBe(1);
  const { data } = await look<{ data: VisitDevice[] }>(`people/${ben.membershipId}/devices`);
  expect(data).toMatchObject([{ label: 'Mac', kind: 'app' }]);
  const { confirm } = await fix('device_sign_out', data[0]?.sessionId ?? '');
  expect((await confirm()).body).toEqual({ words: 'Ben is signed out on Mac.' });
  expect((await ben.ask('GET', '/me')).status).toBe(401);
  expect((await other.ask('GET', '/me')).status).toBe(200);
  const theirs = get<{ id: string }>(sql`select id from sessions where userId = ${ben.userId}`);
  // Even with its id, the session at the other organization can't be reached from this visit.
  expect((await fix('device_sign_out', theirs?.id ?? '')).preview.status).toBe(404);
});

test.each<[string, SupportMode, number]>([
  ['who may only look', 'look', 403],
  ['who may fix', 'fix', 200],
])('a visitor %s', async (_, mode, status) => {
  const { organizationId, fix } = await visited(mode);
  expect((await fix('ticket_trash', makeTicket(organizationId))).preview.status).toBe(status);
  const elsewhere = makeTicket(server.organization());
  // Who may only look is refused before the target is looked up, so 403 says nothing about the
  // ticket. Who may fix gets 404, because it belongs to another organization.
  expect((await fix('ticket_trash', elsewhere)).preview.status).toBe(mode === 'fix' ? 404 : 403);
});

test('staff of level 1 fixes nothing', async () => {
  const { organizationId, enter } = await makeCode();
  // Joined without one of the roles in charge, hence level 1. The code allows fixes, so the level
  // alone is what stops him.
  const victor = server.join(settings.supportOrganization, 'Victor Lang');
  const { id, level } = (await enter(undefined, victor)).body;
  expect(level).toBe(1);
  const fix = { kind: 'ticket_trash', targetId: makeTicket(organizationId) };
  expect((await victor.ask('POST', `${api}/visits/${id}/fixes/preview`, fix)).status).toBe(403);
});

test('lists go on where a page ended', async () => {
  const { organizationId, ben, look } = await visited();
  const conversation = makeConversation([ben]);
  // One more than a page holds, so that exactly one is left for the second page.
  for (let number = 0; number < 51; number += 1) {
    // One minute apart from midnight on, which makes ticket 1 the oldest and therefore the one
    // left over.
    makeTicket(organizationId, {}, { at: new Date(Date.UTC(2026, 0, 1, 0, number)).toISOString() });
    await say(ben, conversation, 'Tea?');
  }
  const tickets = await look<VisitPage<VisitTicket>>('tickets');
  const older = await look<VisitPage<VisitTicket>>(`tickets?before=${tickets.next}`);
  // Null for `next` is how a list says that nothing older follows.
  expect([tickets.data.length, older.data.map(({ number }) => number), older.next]).toEqual([50, [1], null]);
  const path = `conversations/${conversation}/messages`;
  const messages = await look<VisitPage<VisitMessage, number>>(path);
  const earlier = await look<VisitPage<VisitMessage, number>>(`${path}?before=${messages.next}`);
  expect([messages.data.length, earlier.data.length, earlier.next]).toEqual([50, 1, null]);
});
