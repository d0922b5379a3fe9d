/*
 * Tests reactions through the server's routes: how spellings of an emoji fall together, where
 * reacting is refused, and what counts as usual. The server is shared, but `team` gives each test
 * an organization of its own, because usual reactions are counted per organization and would
 * otherwise mix.
 */
import { expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { ChatMessage, UsualReactions } from '#shared/records/chat.ts';
import { type Asking, makeConversation, say } from '../public/testing.ts';

const server = openTestServer();

function team() {
  const organizationId = server.organization();
  return { organizationId, ann: server.join(organizationId, 'Ann'), ben: server.join(organizationId, 'Ben') };
}

const react = ({ ask }: Asking, id: string, reaction: object) =>
  ask<ChatMessage>('POST', `/chat/messages/${id}/reactions`, reaction);
/**
 * The key may be an emoji, which has to be encoded to stand in a path.
 */
const takeBack = ({ ask }: Asking, id: string, key: string) =>
  ask<ChatMessage>('DELETE', `/chat/messages/${id}/reactions/${encodeURIComponent(key)}`);
/**
 * Flattens each reaction to emoji, name, whether it is the reader's own, and the people, so order
 * and content can be compared at once.
 */
const shown = ({ allReactions = [] }: ChatMessage) =>
  allReactions.map(({ emoji, reaction, mine, people }) => [
    emoji,
    reaction,
    mine,
    people.map(({ name }) => name).join(),
  ]);

test('one emoji is one reaction however it is written, and each person counts once', async () => {
  const { ann, ben } = team();
  const { id } = (await say(ann, makeConversation([ann, ben]), 'Cake?')).body;
  await react(ann, id, { reaction: 'heart' });
  // The heart without its variation selector, and two lines below with it. Ben has then sent two
  // spellings, on top of Ann's named one, and must appear once in a single reaction.
  await react(ben, id, { emoji: '\u2764' });
  await react(ben, id, { emoji: '🍕' });
  const { body } = await react(ben, id, { emoji: '\u2764\uFE0F' });
  expect(shown(body)).toEqual([
    ['\u2764\uFE0F', 'heart', true, 'Ann,Ben'],
    ['🍕', null, true, 'Ben'],
  ]);
  // Taken back in the bare spelling, though Ben's last one had the selector. Ann's heart stays,
  // now with `mine` false for Ben.
  expect(shown((await takeBack(ben, id, '\u2764')).body)).toEqual([
    ['\u2764\uFE0F', 'heart', false, 'Ann'],
    ['🍕', null, true, 'Ben'],
  ]);
  // With its last person gone the heart leaves the list, instead of staying with a count of 0.
  expect(shown((await takeBack(ann, id, 'heart')).body)).toEqual([['🍕', null, false, 'Ben']]);
  expect((await react(ann, id, { emoji: 'yes' })).status).toBe(422);
});

test('nobody reacts where a channel is archived, nor to what was deleted', async () => {
  const { ann, ben } = team();
  const tea = makeConversation([ann, ben]);
  const [kept, deleted] = [(await say(ann, tea, 'Tea')).body.id, (await say(ann, tea, 'No tea')).body.id];
  await ann.ask('DELETE', `/chat/messages/${deleted}`);
  expect((await react(ben, deleted, { reaction: 'eyes' })).status).toBe(404);
  // Archived directly in the database, as only the effect on reactions matters here.
  write(() => update('conversations', { archived: true }, sql`id = ${tea}`));
  expect((await react(ben, kept, { reaction: 'eyes' })).status).toBe(403);
});

test('the team’s usual reactions are what it took several times lately', async () => {
  const { ann, ben } = team();
  const tea = makeConversation([ann, ben]);
  const ids = await Promise.all(['One', 'Two'].map(async (text) => (await say(ann, tea, text)).body.id));
  // Two people on two messages make four pizzas, which is enough; the single fire below is not.
  for (const id of ids) {
    for (const who of [ann, ben]) await react(who, id, { emoji: '🍕' });
  }
  await react(ann, ids[0] ?? '', { reaction: 'fire' });
  const usual = async () => (await ann.ask<UsualReactions>('GET', '/chat/reactions/usual')).body.reactions;
  expect(await usual()).toEqual(['🍕']);
  // The first of January last year is at least 365 days back, whatever the day of the test, and so
  // well outside the period that counts.
  const longAgo = `${Number(now().slice(0, 4)) - 1}-01-01T00:00:00.000Z`;
  write(() => update('chatReactions', { at: longAgo }, sql`organizationId = ${ann.organizationId}`));
  expect(await usual()).toEqual([]);
});
