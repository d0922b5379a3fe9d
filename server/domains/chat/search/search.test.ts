/*
 * Runs the searches over HTTP against a test server: what was said, which files and links were
 * shared, and what a call can present. The tests share one server, one organization and the
 * members Ann and Ben, and each makes its own conversations so that what one test wrote stays out
 * of another's answers. Messages go in through the same helpers as elsewhere in chat, and no test
 * starts the reading of the index by hand. Lists come newest first, so the order in which things
 * are said decides what each test expects.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { all, run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import type { ChatFiles, FoundMessages, SharedFiles, SharedLinks } from '#shared/records/chat.ts';
import { makeConversation, say, talk } from '../public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const [ann, ben] = [server.join(organizationId, 'Ann Marlow'), server.join(organizationId, 'Ben Finch')];

/**
 * Answers with the body whatever the status was, so a search that is refused or has no words can
 * come back without any messages in it.
 */
const search = async (who: typeof ann, conversation: string, q: string) =>
  (await who.ask<FoundMessages>('GET', `/search?${new URLSearchParams({ q, conversation })}`)).body;
/**
 * Only for searches that answer with a list: without messages in the body, the map throws.
 */
const textsFor = async (conversation: string, q: string, who = ann) =>
  (await search(who, conversation, q)).messages.map(({ text }) => text);

test('finds any part of a word, in every script, with its signs', async () => {
  const id = makeConversation([ann, ben], { name: 'words' });
  // The order counts, as later ones are found first: "warm" is in the first and the fourth, and
  // the fourth has to come back ahead.
  const said = [
    'Die Heizung in der Möwenstraße ist warm',
    '明天的会议改到三点',
    'f(x) = 2*x costs 50%',
    'The boiler is warm again',
    'นัดประชุมพรุ่งนี้',
  ];
  // Said one after the other and not all at once, since the expected order rests on the order in
  // which they are stored.
  for (const text of said) await say(ann, id, text);
  const [heizung, meeting, formula, boiler, thai] = said;
  // An undefined result means that the answer has no list at all, as for a lone quotation mark,
  // while an empty list means that nothing fitted. "mowe" has to find "Möwenstraße", so accents
  // and case do not count. "* OR a" must be taken as plain words: were OR an operator, the "a"
  // would find everything that Ann wrote. "xx" finds nothing although the formula has two x,
  // because they do not stand together. "marlow boil" takes one word from the writer's name and
  // one from the text.
  for (const [q, found] of [
    ['mowe', [heizung]],
    ['HEIZ warm', [heizung]],
    ['warm', [boiler, heizung]],
    ['会议', [meeting]],
    ['ประชุม', [thai]],
    ['2*', [formula]],
    ['(x)', [formula]],
    ['"', undefined],
    ['* OR a', []],
    ['xx', []],
    ['ann', said.toReversed()],
    ['marlow boil', [boiler]],
  ] as const) {
    // The query is compared along with the result, so that a failure shows which case of the table
    // it was.
    const answer = await search(ann, id, q);
    expect([q, answer.messages?.map(({ text }) => text)]).toEqual([q, found]);
  }
});

test('finds what one may read, as it stands now, and no more than fifty', async () => {
  // Ben is left out of this one at first, and is let in further down.
  const id = makeConversation([ann], { name: 'private', private: true });
  const other = makeConversation([ann, ben], { name: 'other' });
  const { body: first } = await say(ann, id, 'A secret');
  // An answer in a thread, to show that threads are searched along with the conversation they
  // belong to.
  const { body: second } = await say(ann, id, 'The secret again', { parentId: first.id });
  // Has the same word in a conversation that Ann can read too, and still must not turn up in a
  // search of the first one.
  await say(ann, other, 'No secret');
  expect((await search(ann, id, 'secret')).messages).toMatchObject([
    { parentId: first.id },
    { id: first.id },
  ]);
  // For Ben the private conversation does not exist, so he gets the same 404 as for a wrong id,
  // not a hint that there is something to read.
  expect((await ben.ask('GET', `/search?q=secret&conversation=${id}`)).status).toBe(404);

  // An edit has to take the message out of the results for its old words and put it into those for
  // its new ones. The deleted answer must be gone as well, which is why "secret" ends up with
  // nothing.
  await ann.ask('PATCH', `/chat/messages/${first.id}`, { text: 'A riddle' });
  await ann.ask('DELETE', `/chat/messages/${second.id}`);
  expect([await textsFor(id, 'secret'), await textsFor(id, 'riddle')]).toEqual([[], ['A riddle']]);

  // Ben joins after "A riddle" was written. He finds only what was said since, though Ann's search
  // for the same word would give both.
  await ann.ask('POST', `/chat/conversations/${id}/members`, { membershipIds: [ben.membershipId] });
  await say(ann, id, 'Another riddle');
  expect(await textsFor(id, 'riddle', ben)).toEqual(['Another riddle']);

  // Ten more than a search gives back, so the fifty expected here are the limit and not the number
  // of hits.
  talk(other, ann.membershipId, 60);
  expect(await textsFor(other, 'message')).toHaveLength(50);
});

test('messages from before there was an index are found too', async () => {
  const id = makeConversation([ann], { name: 'old' });
  await say(ann, id, 'From long ago');
  // This search has to leave unreadMessages empty. Each new message is noted there by a trigger,
  // and the plain insert below has no conflict clause: it would fail on a message that still
  // waits.
  await textsFor(id, 'long');
  write(() => {
    // Puts all messages back to where they were when the index was introduced: no parts stored,
    // and each one noted as unread.
    run(sql`delete from messageParts where rowid in (select rowKey from messages)`);
    run(sql`insert into unreadMessages select rowKey from messages`);
  });
  // One search is enough to catch up, and afterwards no message is left waiting.
  expect(await textsFor(id, 'long')).toEqual(['From long ago']);
  expect(all(sql`select * from unreadMessages`)).toEqual([]);
});

test('lists what was shared, page by page', async () => {
  const id = makeConversation([ann, ben], { name: 'shared' });
  // The name serves as the content too, so that files with different names also differ in what
  // they hold.
  const file = async (name: string) =>
    (await addFile([Buffer.from(name)], { organizationId, name, uploadedById: ann.membershipId })).id;
  // Two files in one message, which the pages below must not tear apart.
  await say(ann, id, 'The plans', { fileIds: [await file('roof.pdf'), await file('cellar.pdf')] });
  // A message without a text can still be listed by its file.
  await say(ann, id, '', { fileIds: [await file('cat.png')] });
  await say(ann, id, 'See https://a.example/roof and www.b.example', { clientKey: randomUUID() });
  // The same address as in the message before counts once more, but the one between backticks is
  // code and not a link. That makes three links in all.
  await say(ben, id, 'Again: https://a.example/roof `https://code.example`');

  const files = async (query = '') =>
    (await ann.ask<SharedFiles>('GET', `/chat/conversations/${id}/files?${query}`)).body;
  const names = ({ files }: SharedFiles) => files.map(({ file }) => file.name);
  // The total counts files and not messages: three files came with two messages.
  const firstPage = await files('limit=1');
  expect([names(firstPage), firstPage.total]).toEqual([['cat.png'], 3]);
  // Although the limit is one, both files of the older message come, since a page ends only where
  // a message does. Nothing is left after them, so there is no next.
  const secondPage = await files(`limit=1&before=${firstPage.next}`);
  expect([names(secondPage), secondPage.next]).toEqual([['roof.pdf', 'cellar.pdf'], undefined]);
  // Both files belong to the same message, yet only the one whose own name fits is listed.
  expect(names(await files('q=roof'))).toEqual(['roof.pdf']);
  // The words may be spread out: "plans" stands in the text and "pdf" in the names, so both files
  // fit.
  expect(names(await files('q=plans%20pdf'))).toEqual(['roof.pdf', 'cellar.pdf']);
  // The index keeps words from file names apart from those of the text, so a search of what was
  // said does not find a message by its file.
  expect(await textsFor(id, 'cellar')).toEqual([]);

  const links = async (q: string) =>
    (await ben.ask<SharedLinks>('GET', `/chat/conversations/${id}/links?q=${q}`)).body;
  expect(await links('')).toMatchObject({
    total: 3,
    totalCapped: false,
    links: [
      { url: 'https://a.example/roof', domain: 'a.example', by: 'Ben Finch' },
      { url: 'https://a.example/roof' },
      { url: 'https://www.b.example', domain: 'b.example' },
    ],
  });
  // The message has two links, and its text contains both addresses. Only the fitting one may
  // come, which fails if the text is compared with the addresses still in it.
  expect((await links('b.ex')).links).toMatchObject([{ domain: 'b.example' }]);
  // "See" belongs to the words around the links, so it fits both links of that message.
  expect((await links('see')).total).toBe(2);
});

test('finds what a call can present, wherever the person reads, and that of the call’s conversation first', async () => {
  const place = makeConversation([ann, ben], { name: 'call' });
  const elsewhere = makeConversation([ann, ben], { name: 'elsewhere' });
  // Ann is not in this one. Its file fits the query and could be presented, so only the right to
  // read keeps it out of her list.
  const closed = makeConversation([ben], { name: 'closed', private: true });
  // The files are stored side by side, but Promise.all keeps their ids in the order of the names,
  // which is the order in which the message carries them.
  const post = async (conversation: string, ...names: string[]) => {
    const files = names.map((name) =>
      addFile([Buffer.from(name)], { organizationId, name, uploadedById: ben.membershipId }),
    );
    await say(ben, conversation, '', { fileIds: (await Promise.all(files)).map(({ id }) => id) });
  };
  // The sound file and the archive below fit the query by name. They are missing from the results
  // because a call cannot present them.
  await post(place, 'valve.pdf', 'valve.mp3');
  await post(place, 'valves.docx');
  await post(elsewhere, 'valve.zip');
  await post(elsewhere, 'valve of them.pptx');
  await post(closed, 'secret valve.pdf');

  const list = async (query: string) =>
    (await ann.ask<ChatFiles>('GET', `/chat/files?presentable=1&first=${place}&q=valve${query}`)).body;
  const names = ({ files }: ChatFiles) => files.map(({ file }) => file.name);
  const all = await list('');
  // The conversation of the call comes first even though the file from elsewhere is newer. Within
  // one conversation the newest is still ahead.
  expect(names(all)).toEqual(['valves.docx', 'valve.pdf', 'valve of them.pptx']);
  expect(all.files[0]).toMatchObject({ conversation: { id: place, title: '#call' }, by: 'Ben Finch' });
  // Goes through the pages one file at a time. The step from the call's conversation to the others
  // falls between two pages, and there no file may be lost or come twice.
  const pages = [await list('&limit=1')];
  while (pages.at(-1)?.next) pages.push(await list(`&limit=1&before=${pages.at(-1)?.next}`));
  expect(pages.map(names)).toEqual([['valves.docx'], ['valve.pdf'], ['valve of them.pptx']]);
});
