/** What people know of a client, and note there. */

import { Hono } from 'hono';
import { now, nowInMs } from '#server/core/clock.ts';
import { write } from '#server/core/database.ts';
import { folded } from '#server/core/word-parts.ts';
import {
  type CrmClientFacts,
  type CrmNamedClient,
  crmClientTypeRule,
  crmContactRule,
  crmNamedQuery,
  crmNoteRule,
} from '#shared/rules/crm-work.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { seesMoney } from '../clients.ts';
import { type Kept, ofClient, pageOf, recordsOf } from '../records.ts';
import { type Caller, checked, needed, personOf } from '../requests.ts';
import { memoriesOf } from './memories.ts';
import { once, takeBack } from './once.ts';

/**
 * A client who has been quiet for longer than this counts as inactive.
 */
const A_YEAR = 365 * DAY_MS;
const MOST = { named: 20, notes: 3, memories: 20 };

export const clientWork = new Hono<Caller>();

clientWork.get('/rights', (c) => {
  const userId = c.req.query('byUserId') ?? '';
  // This route answers people without access instead of refusing them. Whatever `personOf` throws,
  // for a faulty query as for somebody without a role, becomes two times false.
  try {
    personOf(c);
  } catch {
    return c.json({ member: false, money: false });
  }
  return c.json({ member: true, money: seesMoney(c.get('company'), userId) });
});

clientWork.get('/clients/named', (c) => {
  const { company } = personOf(c);
  const { words } = checked(crmNamedQuery, c.req.query());
  // Cut only after matching, so the limit does not affect which kind of match is chosen.
  return c.json({ data: clientsNamed(company, words).slice(0, MOST.named) });
});

clientWork.get('/clients/:id/facts', (c) => {
  const { company, userId, isAdmin } = personOf(c);
  const client = needed('client', c.req.param('id'), company);
  const memories = memoriesOf(company, { userId, isAdmin }, client.id).slice(0, MOST.memories);
  return c.json({ ...factsOf(client), memories } satisfies CrmClientFacts);
});

clientWork.post('/clients/:id/notes', async (c) => {
  const { company } = personOf(c);
  const client = needed('client', c.req.param('id'), company);
  const { body } = checked(crmNoteRule, await c.req.json());
  return once(c, ({ make }) => {
    const id = make('note', { body, at: now() }, client.id);
    return { id, url: pageOf('note', { id, clientId: client.id }) };
  });
});

clientWork.put('/clients/:id/type', async (c) => {
  const { company } = personOf(c);
  const client = needed('client', c.req.param('id'), company);
  // Passed on just as the rule lets it through, so that rule decides which fields of the client
  // can change here.
  const change = checked(crmClientTypeRule, await c.req.json());
  return once(c, (doing) => {
    doing.change('client', client.id, change);
    return { id: client.id, url: pageOf('client', client) };
  });
});

clientWork.put('/clients/:id/contact', async (c) => {
  const { company } = personOf(c);
  const client = needed('client', c.req.param('id'), company);
  const { phone, email } = checked(crmContactRule, await c.req.json());
  return once(c, (doing) => {
    // The new address goes to the front, because quotes and prepared e-mails go to the first one.
    // If it was there already it moves up instead of appearing twice: b given for [a, b] makes [b,
    // a].
    const emails = email ? [email, ...client.emails.filter((one) => one !== email)] : client.emails;
    // A phone that was not given is left out of the change altogether, instead of being set to
    // undefined.
    doing.change('client', client.id, { ...(phone !== undefined && { phone }), emails });
    return { id: client.id, url: pageOf('client', client) };
  });
});

clientWork.delete('/done/:key', (c) => {
  const { company } = personOf(c);
  write(() => takeBack(company, c.req.param('key')));
  return c.json({});
});

function factsOf(client: Kept<'client'>): Omit<CrmClientFacts, 'memories'> {
  const { id, name, kind, emails, since, lastActivityAt, lookedAfterBy, phone = null, type = null } = client;
  const quietMs = nowInMs() - Date.parse(lastActivityAt);
  // The earliest one still to come. Times are compared as text, which works for ISO strings in
  // UTC.
  const next = ofClient('appointment', id)
    .filter(({ at, status }) => at > now() && status !== 'cancelled')
    .toSorted((one, other) => one.at.localeCompare(other.at))[0];
  const notes = ofClient('note', id).toSorted((one, other) => other.at.localeCompare(one.at));
  // Long silence outweighs invoices: a client with invoices who has been quiet for 400 days is
  // inactive. Under a year, having any invoice makes the client active, and having none a
  // prospect. Contact 36 hours ago counts as 1 day, and a time in the future as 0.
  return {
    id,
    name,
    url: pageOf('client', client),
    emails,
    phone,
    kind,
    status: quietMs > A_YEAR ? 'inactive' : ofClient('invoice', id).length > 0 ? 'active' : 'prospect',
    since,
    lastContactDays: Math.max(0, Math.floor(quietMs / DAY_MS)),
    openTasks: ofClient('task', id).filter(({ done }) => !done).length,
    lookedAfterBy,
    nextAppointment: next ? { title: next.title, at: next.at } : null,
    notes: notes.slice(0, MOST.notes).map(({ at, body }) => ({ on: at.slice(0, 10), text: body })),
    type,
  };
}

/**
 * Splits at everything that is not a letter, a digit or a combining mark, so "O'Brien-Smith" has
 * three parts. The filter drops the empty pieces that a sign at the start or end leaves.
 */
const partsOf = (text: string): string[] =>
  folded(text)
    .split(/[^\p{L}\p{N}\p{M}]+/u)
    .filter(Boolean);

/** Whoever has all the words in their name; where nobody does, those whose names are nearly like that. */
function clientsNamed(company: string, words: string): CrmNamedClient[] {
  const wanted = partsOf(words);
  const clients = recordsOf('client', company).map(({ id, name, emails }) => ({
    id,
    name,
    emails,
    parts: partsOf(name),
  }));
  // Each wanted word has to fit some part of the name, in any order. The check for no words is
  // needed because `every` is true for an empty list, and would return all clients.
  const found = (match: CrmNamedClient['match'], fits: (word: string, part: string) => boolean) =>
    clients
      .filter(
        ({ parts }) => wanted.length > 0 && wanted.every((word) => parts.some((part) => fits(word, part))),
      )
      .map(({ id, name, emails }) => ({ id, name, emails, match }));
  // The start of a part is enough, so "ann" also finds Annabel.
  const exact = found('exact', (word, part) => part.startsWith(word));
  // Somebody whose full name is just these words wins over longer names: "Ann Lee" does not bring
  // up Ann Leeson as well.
  const whole = exact.filter(({ name }) => partsOf(name).join(' ') === wanted.join(' '));
  if (whole.length > 0) return whole;
  // Near matches are looked for only when nothing else was found.
  return exact.length > 0 ? exact : found('close', isNearly);
}

/** One letter in four may be wrong, missing or too many. */
const isNearly = (word: string, part: string): boolean =>
  lettersApart(word, part) <= Math.max(1, Math.floor(word.length / 4));

/**
 * Counts the fewest letters to replace, add or drop to turn one word into the other, with a table
 * of which only the last row is kept. "smth" and "smith" are 1 apart, which `isNearly` allows for
 * a word of four letters.
 */
function lettersApart(one: string, other: string): number {
  // The row for no letters of `one`: reaching the first n letters of `other` takes n additions.
  let row = Array.from({ length: other.length + 1 }, (_, place) => place);
  for (let line = 0; line < one.length; line += 1) {
    // Likewise, turning the first letters of `one` into nothing means dropping each of them.
    const next = [line + 1];
    for (let place = 0; place < other.length; place += 1) {
      const replaced = (row[place] ?? 0) + (one[line] === other[place] ? 0 : 1);
      // The cheapest of three ways: replace or keep the letter, drop one from `one`, or add one
      // from `other`.
      next.push(Math.min(replaced, (row[place + 1] ?? 0) + 1, (next[place] ?? 0) + 1));
    }
    row = next;
  }
  // The last place stands for both whole words. If `one` is empty, it is the length of `other`.
  return row.at(-1) ?? 0;
}
