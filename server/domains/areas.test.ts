/** What holds for all areas of the server, also for those that come next. */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { fromAreas } from '#server/core/areas.ts';
import { all } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeBoard } from './boards/public/make-board.ts';
import { makeConversation, say } from './chat/public/testing.ts';
import { makeMailbox } from './mail/public/testing.ts';
import { makeTicket } from './tickets/public/testing.ts';

test('areas stand on each other in one direction', () => {
  const uses = new Map<string, Set<string>>();
  for (const file of globSync('*/**/*.ts', { cwd: import.meta.dirname })) {
    if (/\btest(ing)?\.ts$/.test(file)) continue;
    const [area = ''] = file.split('/');
    const text = readFileSync(join(import.meta.dirname, file), 'utf8');
    const used = uses.get(area) ?? new Set();
    for (const [, other = ''] of text.matchAll(/from '#server\/domains\/([^/']+)\//g)) used.add(other);
    uses.set(area, used);
  }
  const restsOnOthers = ([area, used]: [string, Set<string>]) =>
    [...used].some((other) => other !== area && uses.has(other));
  for (let before = 0; before !== uses.size; ) {
    before = uses.size;
    for (const entry of uses) if (!restsOnOthers(entry)) uses.delete(entry[0]);
  }
  // Those that are left stand in a circle, or on one.
  expect(uses).toEqual(new Map());
});

test('an export holds the organization’s own words, nobody else’s, and no secrets', async () => {
  const server = openTestServer();
  const write = async (words: string) => {
    const ann = server.join(server.organization(), `${words} on the team`, 'owner');
    const { organizationId, membershipId: hostId } = ann;
    await say(ann, makeConversation([ann]), `${words} in chat`);
    makeTicket(organizationId, {}, { text: `${words} by e-mail` });
    makeMailbox(organizationId, [ann], { name: `${words} for a mailbox` });
    const pages = [{ title: '', items: () => [] }];
    makeBoard({ organizationId, hostId, title: `${words} on a board`, format: 'blank', pages });
    expect((await ann.ask('POST', '/categories', { name: `${words} for a category` })).status).toBe(200);
    return organizationId;
  };
  const organizationId = await write('Ours');
  await write('Theirs');
  const rows = fromAreas('exports').flatMap(([, sheets]) =>
    Object.values(sheets).flatMap((rowsOf) => all<object>(rowsOf(organizationId))),
  );
  const text = JSON.stringify(rows);
  const places = ['in chat', 'by e-mail', 'for a mailbox', 'for a category', 'on the team', 'on a board'];
  expect(places.filter((place) => !text.includes(`Ours ${place}`))).toEqual([]);
  expect(text).not.toContain('Theirs');
  expect(rows.flatMap(Object.keys).filter((column) => /password|token|sealed|secret/i.test(column))).toEqual(
    [],
  );
});
