/*
 * Checks the search route from the outside, by asking a test server as different people and
 * comparing what each of them finds. The tests share that server but make new organizations, so
 * what one test writes stays out of the results of the next. They cover who may find which
 * messages and tickets, how several words work together, scripts without spaces, and a crowd of
 * matches in another organization.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeTicket, takeApart } from '#server/domains/tickets/public/testing.ts';
import type { SearchResults } from '#shared/records/search.ts';

/**
 * Shared by all tests below, so a test that reused an organization would also find what others
 * wrote there.
 */
const server = openTestServer();

/**
 * URLSearchParams encodes the question. Without it the "#" in "#1" would begin a fragment and
 * never reach the server.
 */
const search = async ({ ask }: Asking, q: string) =>
  (await ask<SearchResults>('GET', `/search?${new URLSearchParams({ q })}`)).body;

test('finds what was said wherever somebody reads, and nowhere else', async () => {
  const organizationId = server.organization();
  const [ann, ben, cleo] = ['Ann', 'Ben', 'Cleo'].map((name) => server.join(organizationId, name));
  const gus = server.join(organizationId, 'Gus', 'guest');
  const stranger = server.join(server.organization(), 'Zoe');
  // Taking names out of a mapped array leaves each possibly undefined for the type checker; this
  // narrows them for the rest of the test.
  if (!ann || !ben || !cleo) throw new Error('Everyone was made.');
  const places = {
    open: makeConversation([ann], { name: 'open' }),
    closed: makeConversation([ann], { name: 'closed', private: true }),
    direct: makeConversation([ann, ben], { kind: 'direct' }),
    visited: makeConversation([ann, gus], { name: 'visited', private: true }),
  };
  // Said one after another, so that their order is certain: open first and visited last. The
  // expectation for Ann below is the reverse, the newest first.
  for (const [name, id] of Object.entries(places)) {
    await say(ann, id, `A boiler in ${name}`);
  }
  // Cuts each text down to the name of its place. The usual question is only the beginning of
  // "boiler", so this also checks that beginnings are enough.
  const found = async (who: Asking, q = 'boil') =>
    (await search(who, q)).messages.map(({ text }) => text.replace('A boiler in ', ''));
  expect(await found(ann)).toEqual(['visited', 'direct', 'closed', 'open']);
  // "ann" is not in the text "A boiler in closed"; it matches the one who said it, while "clos"
  // matches the text.
  expect(await found(ann, 'ann clos')).toEqual(['closed']);
  // Ben was not put into the open conversation, but it is not private. Gus, a guest, does not find
  // it.
  expect(await found(ben)).toEqual(['direct', 'open']);
  expect(await found(cleo)).toEqual(['open']);
  expect(await found(gus)).toEqual(['visited']);
  expect(await found(stranger)).toEqual([]);
  // A direct conversation is titled for the reader: Ben sees Ann's name.
  expect((await search(ben, 'boil')).messages[0]?.conversation).toMatchObject({ title: 'Ann' });
});

test('the ticket whose number was typed stands before those that mention it', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const gus = server.join(organizationId, 'Gus', 'guest');
  // Made the oldest on purpose, so that it cannot stand first merely for being new.
  makeTicket(organizationId, { subject: 'Tap' }, { at: fromNow(-1000) });
  makeTicket(organizationId, { subject: 'Like #1' });
  makeTicket(organizationId, { subject: 'Roof' }, { text: 'As in #1, the gutter drips' });
  const subjects = async (q: string, who: Asking = ann) =>
    (await search(who, q)).tickets.map(({ subject }) => subject);
  expect((await subjects('#1'))[0]).toBe('Tap');
  // Sorted before comparing, because only the first place is promised, not the order of the
  // others.
  expect((await subjects('#1')).toSorted()).toEqual(['Like #1', 'Roof', 'Tap']);
  expect(await subjects('gutter drip')).toEqual(['Roof']);
  expect(await subjects('helen roof')).toEqual(['Roof']);
  // A name and a word of the message, in no place together.
  expect(await subjects('ashworth gutter')).toEqual(['Roof']);
  // One word that matches nowhere is enough to find nothing, even though "ashworth" alone fits.
  expect(await subjects('ashworth chimney')).toEqual([]);
  expect(await subjects('gutter', gus)).toEqual([]);
});

test('words are found in scripts that put no spaces between them', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  makeTicket(organizationId, { subject: 'Remote' }, { text: 'リモコンの電池が切れました。' });
  makeTicket(organizationId, { subject: 'Phone' }, { text: '手机的电池坏了' });
  takeApart(100);
  const found = async (q: string) => (await search(ann, q)).tickets.map(({ subject }) => subject);
  // The last question has the two signs of the first in reverse order and must find nothing. The
  // first two show that the Japanese and the simplified Chinese form of the same word are kept
  // apart.
  expect([await found('電池'), await found('电池'), await found('切れ'), await found('池電')]).toEqual([
    ['Remote'],
    ['Phone'],
    ['Remote'],
    [],
  ]);
});

test('what other companies write keeps no ticket from being found', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  makeTicket(organizationId, { subject: 'Roof' }, { text: 'The chimney leans' });
  const busy = server.organization();
  write(() => {
    // These are newer than Ann's ticket and hold the same word. A search that took a limited
    // number of matches first and looked at the organization afterwards would fill up with them
    // and lose hers.
    for (let times = 0; times < 320; times += 1) makeTicket(busy, {}, { text: 'Another chimney' });
  });
  expect((await search(ann, 'chimney')).tickets).toMatchObject([{ subject: 'Roof' }]);
});
