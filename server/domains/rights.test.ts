/**
 * Every route of every area, asked by those who must not reach what it names. A new route is among them by itself; a
 * new kind of record needs an example in its area's `examples.ts`.
 */
import { globSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { accountOfToken, memberOf, startSession } from '#server/core/accounts.ts';
import { type Examples, makeUser, openTestServer } from '#server/core/testing.ts';
import { apiPath } from '#shared/api-path.ts';
import { domains } from './index.ts';
import { makeMailbox, rawMail, receive } from './mail/public/testing.ts';
import { makeTicket } from './tickets/public/testing.ts';

/**
 * One server and its database serve the whole file. Records are made while the file loads, before
 * the tests run, and stay for all of them.
 */
const server = openTestServer();
const organizationId = server.organization();
/**
 * Ann is an Owner, so where she is refused further down, it is not for want of a role.
 */
const ann = server.join(organizationId, 'Ann', 'owner');
/**
 * Each of these lacks something else: a session, the organization, or a share in what is Ann's
 * alone. Olga owns another organization, so a refusal of hers comes from where the record is, not
 * from her role.
 */
const others = {
  nobody: 'no-such-session',
  stranger: server.join(server.organization(), 'Olga', 'owner').token,
  colleague: server.join(organizationId, 'Ada', 'admin').token,
  reader: server.join(organizationId, 'Ben', 'read_only').token,
  guest: server.join(organizationId, 'Gus', 'guest').token,
};

/**
 * The examples are loaded before any test is declared, because `test.each` needs its finished list
 * at once. The path becomes a file URL, the form in which `import` takes an absolute path on every
 * platform.
 */
const areas = await Promise.all(
  globSync('*/examples.ts', { cwd: import.meta.dirname }).map(
    async (file) =>
      (await import(pathToFileURL(join(import.meta.dirname, file)).href)) as { examples: Examples },
  ),
);
/**
 * Joins the makers of all areas into one map, by the path up to the id. Of two areas with the same
 * path, the later would win.
 */
const makers = (kind: keyof Examples) =>
  new Map(areas.flatMap(({ examples }) => Object.entries(examples[kind] ?? {})));
/**
 * `own` makes what one person alone may reach, `team` what colleagues share. The expected answers
 * differ accordingly.
 */
const [own, team] = [makers('own'), makers('team')];
/**
 * Keyed by what a route gives in `sees`. A name that is only read as text or number stands for no
 * record, so any value will do and no example is asked for.
 */
const noIds = new Map<unknown, string>([
  [String, 'x'],
  [Number, '1'],
]);

const routes = domains.flatMap((area) =>
  (area.routes ?? []).flatMap(({ method, path, access }) => {
    // A route that declares no access is in neither of the two route tests.
    if (!access) return [];
    const { can = 'everyone', guests = false, sees = {} } = access;
    const names = [...path.matchAll(/:(\w+)/g)].map(([, name = '']) => name);
    // Without the prefix a path reads like the keys in the examples, such as `/rules/:rule`.
    return [{ method, path: path.replace('/api/v1', ''), names, can, guests, sees, area: area.name }];
  }),
);
type Asked = (typeof routes)[number];

/** The ids of what is Ann's alone. */
const hidden = new Set<string>();

/** What stands in the path for Ann: for each id a new record of hers. */
function madeFor({ path, names, sees, area }: Asked): Record<string, string> {
  // Filled from left to right and handed to each maker, so an inner record can be made inside the
  // outer one that was made just before.
  const values: Record<string, string> = {};
  for (const name of names) {
    // The path up to and including this name. In `/my-replies/:reply/used` the name begins at 12,
    // and 12 + 5 + 1 cuts after 18 characters: `/my-replies/:reply`. So all routes below a record
    // share one example.
    const address = path.slice(0, path.indexOf(`:${name}`) + name.length + 1);
    const make = own.get(address) ?? team.get(address);
    const value = noIds.get(sees[name]) ?? make?.(ann, values);
    // Thrown while the file loads, so a route without an example stops every test here instead of
    // going unasked.
    if (!value) throw new Error(`The area ${area} has no example of ${address}: add one to its examples.ts.`);
    values[name] = value;
    // The test of the lists looks for these ids. They are all gathered before it runs, since
    // `withIds` is built at load.
    if (own.has(address) && make) hidden.add(value);
  }
  return values;
}

/**
 * Each route gets records of its own, so a change made through one does not disturb the next.
 */
const withIds = routes
  .filter(({ names }) => names.length > 0)
  .map((route) => ({ ...route, values: madeFor(route) }));

/** People who only read may still talk, and change what is theirs alone. */
const needsMore = ({ method, can }: Asked) => method !== 'GET' && can !== 'everyone' && can !== 'chat.use';

test.each(withIds)('$method $path: only for those who reach what it names', async (route) => {
  const { method, path, names, sees, values } = route;
  // Everything but a GET sends an empty body. The refusals below must therefore come before any
  // complaint about what the body lacks.
  const ask = async (token: string, given = values) => {
    const address = path.replaceAll(/:(\w+)/g, (_, name: string) => given[name] ?? '');
    return (await server.asking(token)(method, address, method === 'GET' ? undefined : {})).status;
  };
  expect(await ask(others.nobody)).toBe(401);
  // Not found rather than forbidden: the answer does not tell that the id exists elsewhere.
  expect(await ask(others.stranger)).toBe(404);
  // A guest may fail on the role or on the record, whichever is looked at first.
  expect(await ask(others.guest)).toBeOneOf([403, 404]);
  // Compares patterns, not filled-in addresses, so `/rules/:rule` also covers whatever lies below
  // it.
  const isTheTeams = [...team.keys()].some((address) => path.startsWith(address));
  // An Admin is kept out of a person's own records like anyone else.
  if (!isTheTeams) expect(await ask(others.colleague)).toBe(404);
  // Where the role is too small, that is said first, whoever the record belongs to. A reader who
  // asks for a team record with a GET is left out here, as that may well succeed.
  if (needsMore(route)) expect(await ask(others.reader)).toBe(403);
  else if (!isTheTeams) expect(await ask(others.reader)).toBe(404);

  // It is there all the same, for Ann.
  const account = accountOfToken(ann.token);
  const member = account && memberOf(account);
  // Calls the lookups themselves and not the route, which might delete the record before the next
  // step needs it.
  for (const name of names) {
    expect(() => sees[name]?.(values[name] ?? '', member as never, values)).not.toThrow();
  }
  // What belongs to one record is not found with another.
  const [outer = '', ...inner] = names.filter((name) => !noIds.has(sees[name]));
  // With a single record there is nothing to mix up.
  if (inner.length === 0) return;
  // A second set is made and only its outer id is used, above the inner ids of the first. Both
  // sets are Ann's, so what is refused is the combination.
  const mixed = { ...values, [outer]: madeFor(route)[outer] ?? '' };
  expect(await ask(ann.token, mixed)).toBeOneOf([404, 409]);
});

test.each(routes.filter(({ names }) => names.length === 0))(
  '$method $path: only for those who may, and of what they reach',
  async (route) => {
    const { method, path, guests } = route;
    // Fetches directly, because the content type has to be seen before the body is read.
    const send = (token: string) =>
      server.fetch(apiPath(path), {
        method,
        headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
        body: method === 'GET' ? null : '{}',
      });
    expect((await send(others.nobody)).status).toBe(401);
    if (needsMore(route)) expect((await send(others.reader)).status).toBe(403);
    // What changes something is only tested for who may do it. The answers to a GET are read as
    // well.
    if (method !== 'GET') {
      if (!guests) expect((await send(others.guest)).status).toBe(403);
      return;
    }
    // The status does not matter here: a refusal and a shorter list are both fine, as long as no
    // hidden id is in the text.
    const told = [others.stranger, others.reader, others.guest].map(async (token) => {
      const answer = await send(token);
      if (answer.headers.get('content-type')?.includes('json')) return answer.text();
      // A stream of events does not end by itself, so waiting for its text would hang the test.
      await answer.body?.cancel();
      return '';
    });
    const texts = (await Promise.all(told)).join();
    // Compares the ids that were found with none, so a failure shows which ones got out.
    expect([...hidden].filter((id) => texts.includes(id))).toEqual([]);
  },
);

test('what is in a colleague’s own mailbox is in nobody else’s answers and events, an Owner’s included', async () => {
  const ben = server.join(organizationId, 'Ben');
  const owner = server.join(organizationId, 'Olivia', 'owner');
  // Opened before the mail arrives, so that anything told about it would be in this stream.
  const listening = await server.fetch('/api/v1/events', {
    headers: { authorization: `Bearer ${owner.token}` },
  });
  const address = 'ben@office.example';
  const id = makeMailbox(organizationId, [ben], { address });
  const mailbox = { id, organizationId, address };
  // One rare word goes into senders, subjects, a file name, drafts and a task, so a single pattern
  // finds any trace of them.
  const code = { From: 'Zanzibar <no-reply@zanzibar.example>', Subject: 'Your code from Zanzibar' };
  await receive(mailbox, rawMail(code, 'Your verification code: 104422'));
  const file = { 'Content-Type': 'text/csv; name=zanzibar.csv', 'Content-Disposition': 'attachment' };
  await receive(mailbox, rawMail({ From: 'zanzibar@mail.example', Subject: 'Off to Zanzibar', ...file }));
  const { data } = (await ben.ask<{ data: { id: string }[] }>('GET', '/tickets?q=off%20zanzibar')).body;
  const ticket = data[0]?.id ?? '';
  const words = { to: ['zanzibar@mail.example'], cc: [], bcc: [], subject: 'Zanzibar', text: 'Zanzibar' };
  const email = { mailboxId: id, ...words, fileIds: [], client: null, then: 'waiting', urgency: 'normal' };
  const written = await Promise.all([
    ben.ask('PUT', `/tickets/${ticket}/draft`, { text: 'Zanzibar it is', seen: null, newestMessageId: null }),
    ben.ask('PUT', `/emails/drafts/${crypto.randomUUID()}`, { ...email, locked: null }),
    ben.ask('POST', '/tasks', { title: 'Pack for Zanzibar', clientKey: crypto.randomUUID() }),
  ]);
  // Had one of these failed, its absence from the Owner's answers would prove nothing.
  expect(written.filter(({ status }) => status >= 300)).toEqual([]);

  // Gives the paths of the lists in which this person comes across the word, the code or the
  // ticket's id.
  const found = async (person: typeof ben) => {
    const lists = routes.filter(
      ({ method, names, path }) => method === 'GET' && names.length === 0 && path !== '/events',
    );
    // Each list is asked in four ways, since a search, a view or a filter may show what the plain
    // list leaves out.
    const asked = lists.flatMap(({ path }) =>
      ['', '?q=zanzibar', '?view=all', `?mailbox=${id}`].map(async (query) => {
        const answer = await server.fetch(`${apiPath(path)}${query}`, {
          headers: { authorization: `Bearer ${person.token}` },
        });
        const text = await answer.text();
        return /zanzibar|104422/i.test(text) || text.includes(ticket) ? [path] : [];
      }),
    );
    // A path can turn up once for each query, but counts once.
    return [...new Set((await Promise.all(asked)).flat())].toSorted();
  };
  // Ben comes first: that he finds these things shows that the search works, which gives the
  // Owner's empty list its meaning.
  expect(await found(ben)).toEqual(
    expect.arrayContaining(['/codes', '/customers/suggest', '/emails/drafts', '/search', '/tickets']),
  );
  expect(await found(owner)).toEqual([]);

  // A ticket for everyone, made last. The stream stays open, so the news of this one marks where
  // to stop reading.
  const everybodys = makeTicket(organizationId);
  let told = '';
  for await (const text of listening.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    // Joined before searching, as an id may be split between two chunks.
    told += text;
    if (told.includes(everybodys)) break;
  }
  expect(told).not.toContain(ticket);
});

/**
 * The newcomer has a session but no organization, the stranger not even a session.
 */
const who = {
  member: server.join(organizationId, 'Ann', 'read_only').ask,
  guest: server.join(organizationId, 'Gus', 'guest').ask,
  newcomer: server.asking(startSession(makeUser('Sam'), null)),
  stranger: server.asking('no-such-session'),
};

/** Who may read what: members everything, guests little, people without an organization only their own. */
test.each<[path: string, guest: number, newcomer: number]>([
  ['/me', 200, 200],
  ['/me/language', 200, 200],
  ['/me/unread', 200, 200],
  ['/chat/sidebar', 200, 403],
  ['/people', 200, 403],
  ['/me/nickname', 403, 403],
  ['/team/nicknames', 403, 403],
  ['/pictures', 200, 403],
  ['/varno-settings', 403, 403],
  ['/tickets', 403, 403],
  ['/tickets/counts', 403, 403],
  ['/inbox-whose', 403, 403],
  ['/categories', 403, 403],
  ['/rules', 403, 403],
  ['/saved-replies', 403, 403],
  ['/mailboxes', 403, 403],
  ['/crm-link', 403, 403],
])('%s', async (path, guest, newcomer) => {
  // Members get 200 and strangers 401 on each path, so the table only holds the two answers that
  // vary.
  const asked = Object.entries(who).map(async ([name, ask]) => [name, (await ask('GET', path)).status]);
  const statuses = Object.fromEntries(await Promise.all(asked)) as Record<string, number>;
  expect(statuses).toEqual({ member: 200, guest, newcomer, stranger: 401 });
});

test('another site cannot act for a person who is signed in here', async () => {
  const { token } = server.join(organizationId, 'Ben');
  // A browser sends the cookie along by itself, and a plain form on any page can post this content
  // type. The `x-ketto-request` header that the requests above carry is missing.
  const headers = { cookie: `varno_session=${token}`, 'content-type': 'text/plain' };
  const answer = await server.fetch('/api/v1/session/logout', { method: 'POST', headers });
  expect(answer.status).toBe(403);
  // The session still works, so the refusal came before anything was done.
  expect((await server.asking(token)('GET', '/me')).status).toBe(200);
});
