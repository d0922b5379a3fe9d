/** What holds for all areas of the server, also for those that come next. */
import { globSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { expect, test } from 'vitest';
import { memberOf } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, sql } from '#server/core/database.ts';
import { openTestServer, type TestPerson } from '#server/core/testing.ts';
import { makeItem } from '#shared/boards/testing.ts';
import { makeBoard } from './boards/public/make-board.ts';
import { makeConversation, say } from './chat/public/testing.ts';
import { domains } from './index.ts';
import { makeMailbox } from './mail/public/testing.ts';
import { ownedTables } from './organizations/erasing/owned-tables.ts';
import { makeTicket } from './tickets/public/testing.ts';

test('areas stand on each other in one direction', () => {
  const uses = new Map<string, Set<string>>();
  // The pattern asks for at least one folder, so files directly beside this test, such as the
  // index that gathers all areas, don't count as an area.
  for (const file of globSync('*/**/*.ts', { cwd: import.meta.dirname })) {
    // Test helpers may reach into any area. The word boundary keeps a name like latest.ts in the
    // check.
    if (/\btest(ing)?\.ts$/.test(file)) continue;
    const [area = ''] = file.split('/');
    const text = readFileSync(join(import.meta.dirname, file), 'utf8');
    const used = uses.get(area) ?? new Set();
    // Finds imports by their full path. An area that names itself this way is added too, and is
    // passed over below.
    for (const [, other = ''] of text.matchAll(/from '#server\/domains\/([^/']+)\//g)) used.add(other);
    uses.set(area, used);
  }
  const restsOnOthers = ([area, used]: [string, Set<string>]) =>
    [...used].some((other) => other !== area && uses.has(other));
  // Takes away areas that rest on nothing left, until a round removes none. Say apps uses chat,
  // and chat uses nobody: if apps comes first, round one removes chat, round two removes apps, and
  // the map is empty. Two areas that use each other are never removed.
  for (let before = 0; before !== uses.size; ) {
    before = uses.size;
    // A Map allows an entry to be deleted while it is being walked. Areas later in the same round
    // already see it gone.
    for (const entry of uses) if (!restsOnOthers(entry)) uses.delete(entry[0]);
  }
  // Those that are left stand in a circle, or on one.
  expect(uses).toEqual(new Map());
});

test('every area may read a table, and only its own changes it', () => {
  const server = join(import.meta.dirname, '..');
  // What a change to the tables does once is no habit.
  const changes = domains.flatMap(({ tables = {} }) => Object.values(tables));
  const areas = new Map<string, { makes: Set<string>; changes: Set<string> }>();
  for (const file of globSync('{core,{domains,outside}/*}/**/*.ts', { cwd: server })) {
    // Tests and demo data make what they need.
    if (/\b(test|testing|examples|demo)\b/.test(file)) continue;
    // The path domains/apps/tables.ts counts for apps, and anything below core counts for core as
    // a whole.
    const [room = '', folder = ''] = file.split(sep);
    const area = room === 'core' ? room : folder;
    const found = areas.get(area) ?? { makes: new Set(), changes: new Set() };
    areas.set(area, found);
    const text = readFileSync(join(server, file), 'utf8');
    // Searches the full text, since the create statements stand in the very changes that are cut
    // out below. A table that is rebuilt under a passing name is found by its rename.
    for (const [, made = ''] of text.matchAll(/(?:create (?:virtual )?table|rename to) (\w+)/g)) {
      found.makes.add(made);
    }
    const code = changes.reduce((rest, change) => rest.replace(change, ''), text);
    // Two ways to change a table: a helper with the quoted name, as in put('appWebhooks', …),
    // fills the first group, and plain SQL, as in delete from appWebhooks, fills the second.
    const changed =
      /\b(?:insert|update|put)\(\s*'(\w+)'|\b(?:(?:insert|replace)(?: or \w+)? into|delete from|update) (\w+)/g;
    for (const [, byHelper, bySql = ''] of code.matchAll(changed)) found.changes.add(byHelper ?? bySql);
  }
  // The pattern above also catches words that are no tables, such as the set in "do update set".
  // Intersecting with the tables that some area makes drops them.
  const tables = new Set([...areas.values()].flatMap(({ makes }) => [...makes]));
  const strays = [...areas].flatMap(([area, found]) =>
    [...found.changes.intersection(tables).difference(found.makes)].map((table) => `${area}: ${table}`),
  );
  // An area that needs a change elsewhere asks for it through a file of the other one's \`public/\` folder. These keep a table
  // together with who made it: every request asks who it comes from, so core has the tables of that.
  expect(strays.toSorted()).toEqual([
    'api-keys: apiKeys',
    // The account's service knows people's names and addresses.
    'halvo-account: users',
    // Its own column tells who has seen the tour.
    'help: users',
    // People found organizations, and later describe and end them.
    'organizations: organizationDetails',
    'organizations: organizations',
    'people: memberships',
    'people: organizations',
    'people: sessions',
    'people: users',
    'sign-in: sessions',
  ]);
});

/**
 * Gives the queries of all sheets without running them, so that one test can read their rows and
 * another can have them explained.
 */
const sheetsFor = (person: TestPerson) => {
  const reader = memberOf({ ...person, sessionId: '', authenticator: false });
  if (!reader) throw new Error('They are not on the team.');
  return fromAreas('exports').flatMap(([, sheets]) => Object.values(sheets).map((rowsOf) => rowsOf(reader)));
};

/**
 * The type leaves out views, virtual tables and the shadow tables behind those; the name leaves
 * out what SQLite keeps for itself.
 */
const allTables = () =>
  all<{ name: string }>(
    sql`select name from pragma_table_list where schema = 'main' and type = 'table' and name not like 'sqlite_%'`,
  ).map(({ name }) => name);

// Each text starts with what should become of it: "open:" must appear in the owner's export,
// "closed:" must not. Being the owner opens no conversation, mailbox or numbers that others keep
// to themselves.
test('an export holds what its reader can read, and not what colleagues keep to themselves', async () => {
  const server = openTestServer();
  const organizationId = server.organization();
  const owner = server.join(organizationId, 'Ann', 'owner');
  const [ben, cleo] = [server.join(organizationId, 'Ben'), server.join(organizationId, 'Cleo')];
  await say(owner, makeConversation([owner, ben], { kind: 'direct' }), 'open: between the two of us');
  await say(ben, makeConversation([ben, cleo], { kind: 'direct' }), 'closed: between others');
  await say(ben, makeConversation([ben], { kind: 'direct' }), 'closed: a note to self');
  await say(ben, makeConversation([ben], { name: 'secret', private: true }), 'closed: a private channel');
  await say(ben, makeConversation([ben], { name: 'all' }), 'open: a channel');
  const mailboxId = makeMailbox(organizationId, [ben], { access: 'chosen' });
  makeTicket(
    organizationId,
    { mailboxId, subject: 'closed: a private mailbox' },
    { text: 'closed: its e-mail' },
  );
  makeTicket(organizationId, {}, { text: 'open: an e-mail' });
  // The report's visibility decides who sees its rows. Ben hosts both boards, so Ann reads them as
  // a member and not as a host.
  const numbers = (visibility: 'hosts' | 'members', line: string) => (place: { pageId: string }) => [
    makeItem('report', 1, { ...place, data: { visibility, rows: [{ key: 'a', cells: [line, 1] }] } }),
  ];
  makeBoard({
    organizationId,
    title: 'Budget',
    format: 'blank',
    hostId: ben.membershipId,
    pages: [{ title: '', items: numbers('members', 'open: numbers') }],
  });
  makeBoard({
    organizationId,
    title: 'Wages',
    format: 'blank',
    hostId: ben.membershipId,
    pages: [{ title: '', items: numbers('hosts', 'closed: numbers for hosts') }],
  });
  const text = JSON.stringify(sheetsFor(owner).flatMap((rowsOf) => all<object>(rowsOf)));
  // Collects the marked texts wherever they stand, up to the closing quote. One that is exported
  // twice would be listed twice and fail as well.
  expect(text.match(/(?:open|closed): [^"]+/g)?.toSorted()).toEqual([
    'open: a channel',
    'open: an e-mail',
    'open: between the two of us',
    'open: numbers',
  ]);
});

test('each table is taken along in an export, or named as one that is not', () => {
  const server = openTestServer();
  // Maps the page where a table or index begins to the table it belongs to. A query answered from
  // an index alone, say appsOfOrganization, still counts as reading apps.
  const tableAt = new Map(
    all<{ rootpage: number; tbl_name: string }>(sql`select rootpage, tbl_name from sqlite_schema`).map(
      ({ rootpage, tbl_name: table }) => [rootpage, table],
    ),
  );
  // Explaining compiles a query without running it, so no records are needed. Each OpenRead step
  // names in p2 the root page it opens, which tells the tables that are really read, also those
  // behind joins and subqueries.
  const taken = sheetsFor(server.join(server.organization(), 'Ann', 'owner')).flatMap((rowsOf) =>
    all<{ opcode: string; p2: number }>(sql`explain ${rowsOf}`).flatMap(({ opcode, p2 }) =>
      opcode === 'OpenRead' ? (tableAt.get(p2) ?? []) : [],
    ),
  );
  const named = new Set([
    ...taken,
    ...fromAreas('notExported').flatMap(([, tables]) => tables),
    'tableChanges',
  ]);
  const tables = allTables();
  // Those that are missing belong into a sheet of `exports`, or into `notExported`, of their area's domain.
  expect(tables.filter((table) => !named.has(table))).toEqual([]);
  // The other direction: a name in notExported whose table has been dropped or renamed fails here.
  expect([...named].filter((table) => !tables.includes(table))).toEqual([]);
});

test('erasing an organization finds its records in each table that has any', () => {
  openTestServer();
  const found = ownedTables('').map(({ table }) => table.text);
  // The owned tables come as quoted SQL names, hence the quotes in the comparison.
  const others = allTables().filter((table) => !found.includes(`"${table}"`));
  // People's own, and the server's. A table of an organization needs the column `organizationId`, or a reference that lasts
  // (`not null … on delete cascade`) to a table that has it.
  expect(others.toSorted()).toEqual([
    'accountPasswords',
    'changedFiles',
    'jobs',
    'notificationSettings',
    'passwordLinks',
    'pushDevices',
    'seatsElsewhere',
    'standInCrm',
    'standInEvents',
    'standInGrants',
    'standInReportMessages',
    'standInReports',
    'tableChanges',
    'unreadMessages',
    'unspacedMessages',
    'users',
    'voiceUses',
    'webPushKey',
  ]);
});

test('an export holds the organization’s own words, nobody else’s, and no secrets', async () => {
  const server = openTestServer();
  // Each call founds an organization of its own and leaves the same six kinds of words in it, told
  // apart by how they begin.
  const write = async (words: string) => {
    const ann = server.join(server.organization(), `${words} on the team`, 'owner');
    const { organizationId, membershipId: hostId } = ann;
    await say(ann, makeConversation([ann]), `${words} in chat`);
    makeTicket(organizationId, {}, { text: `${words} by e-mail` });
    makeMailbox(organizationId, [ann], { name: `${words} for a mailbox` });
    const pages = [{ title: '', items: () => [] }];
    makeBoard({ organizationId, hostId, title: `${words} on a board`, format: 'blank', pages });
    expect((await ann.ask('POST', '/categories', { name: `${words} for a category` })).status).toBe(200);
    return ann;
  };
  const ann = await write('Ours');
  // Stands in the same database, so a sheet that forgets to ask for the organization would bring
  // these words into Ann's export.
  await write('Theirs');
  const rows = sheetsFor(ann).flatMap((rowsOf) => all<object>(rowsOf));
  const text = JSON.stringify(rows);
  const places = ['in chat', 'by e-mail', 'for a mailbox', 'for a category', 'on the team', 'on a board'];
  // Lists the places that are missing, so a failure names them. The endings must match those that
  // the function above writes.
  expect(places.filter((place) => !text.includes(`Ours ${place}`))).toEqual([]);
  expect(text).not.toContain('Theirs');
  // Looks at column names, not values: a sheet that selected sealedSecret or secretHash would be
  // caught. Names come from the rows, so a sheet that is empty here shows none.
  expect(rows.flatMap(Object.keys).filter((column) => /password|token|sealed|secret/i.test(column))).toEqual(
    [],
  );
});
