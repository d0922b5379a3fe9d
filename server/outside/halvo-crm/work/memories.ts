/** What Sibbo remembers about clients. The whole company shares it. */
import { Hono } from 'hono';
import { now } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { type CrmMemory, newClientMemoryRule } from '#shared/rules/crm-work.ts';
import { clientMemoriesQuery, clientMemoryChangeRule } from '#shared/rules/sibbo-memories.ts';
import { nameOfClient } from '../clients.ts';
import { type Kept, ofClient, pageOf, recordsOf } from '../records.ts';
import { type Caller, checked, needed, personOf, refuse } from '../requests.ts';
import { once } from './once.ts';

type Reader = { userId: string; isAdmin: boolean };
const PAGE = 20;

export const memoryWork = new Hono<Caller>();

memoryWork.get('/memories', (c) => {
  const person = personOf(c);
  const { client, q = '', cursor = '0' } = checked(clientMemoriesQuery, c.req.query());
  const words = q.toLowerCase().split(/\s+/).filter(Boolean);
  // The words are matched against the client's name and the text together, so one word may stand
  // in the name and another in the text. An empty q leaves no words, and every memory passes.
  const found = memoriesOf(person.company, person, client).filter((memory) => {
    const text = `${memory.client.name} ${memory.text}`.toLowerCase();
    return words.every((word) => text.includes(word));
  });
  // The cursor is a plain offset, and one that is not a number starts at 0. With 45 memories,
  // cursor 20 gives the 21st to the 40th and the next cursor "40"; from there the last five come
  // with null, because 45 is not above 60.
  const start = Number(cursor) || 0;
  const isMore = found.length > start + PAGE;
  return c.json({ data: found.slice(start, start + PAGE), nextCursor: isMore ? `${start + PAGE}` : null });
});

memoryWork.post('/clients/:id/memories', async (c) => {
  const { company, userId: byUserId } = personOf(c);
  const client = needed('client', c.req.param('id'), company);
  const { replaces, kind, ...told } = checked(newClientMemoryRule, await c.req.json());
  return once(c, ({ make, change }) => {
    // Telling an issue anew opens it again, even if it had been sorted, because this status also
    // goes into the change of an existing record.
    const status = kind === 'issue' ? ('open' as const) : null;
    // What it says anew stands in the place of the old one.
    const old = replaces && ofClient('memory', client.id).find(({ id }) => id === replaces);
    // Without a record to replace, the same text told again for this client, whatever its case,
    // refreshes that memory instead of adding a second one.
    const known = ofClient('memory', client.id).find(
      ({ text }) => text.toLowerCase() === told.text.toLowerCase(),
    );
    const same = old || known;
    if (same) change('memory', same.id, { ...told, kind, status, at: now() });
    // The pin and byUserId are set here for a new record. The change above names neither, so
    // retelling a memory is not meant to hand it to another teller.
    const id =
      same?.id ?? make('memory', { ...told, kind, status, pinned: false, at: now(), byUserId }, client.id);
    return { id, url: pageOf('client', client) };
  });
});

memoryWork.put('/memories/:id', async (c) => {
  const { company } = personOf(c);
  const { id, clientId, kind } = needed('memory', c.req.param('id'), company);
  const change = checked(clientMemoryChangeRule, await c.req.json());
  if (change.status && kind === 'fact') throw refuse(422, 'Only an issue can be sorted.');
  return once(c, (doing) => {
    doing.change('memory', id, change);
    return { id, url: pageOf('client', { id: clientId ?? id }) };
  });
});

memoryWork.delete('/memories/:id', (c) => {
  const person = personOf(c);
  const memory = needed('memory', c.req.param('id'), person.company);
  if (!mayDelete(memory, person)) throw refuse(403, 'Somebody else told Sibbo that.', 'not_allowed');
  // This goes round once, so no deed is kept and no key can bring the memory back. Taking back an
  // earlier deed that touched this memory is refused afterwards, since its content is gone.
  write(() => run(sql`delete from standInCrm where id = ${memory.id}`));
  return c.json({});
});

/**
 * Both the delete route and the can.delete flag in the list ask this, so what a reader is offered
 * agrees with what the route allows.
 */
const mayDelete = ({ byUserId }: Kept<'memory'>, { userId, isAdmin }: Reader): boolean =>
  isAdmin || byUserId === userId;

/** Pinned ones first, then what is open, then the newest. */
export function memoriesOf(company: string, reader: Reader, clientId?: string): CrmMemory[] {
  const all = clientId === undefined ? recordsOf('memory', company) : ofClient('memory', clientId);
  // A pinned memory ranks 0 whatever its status, an open issue 1, and the rest 2. Equal ranks fall
  // back to at, compared as text with the later one first.
  const rank = ({ pinned, status }: Kept<'memory'>) => (pinned ? 0 : status === 'open' ? 1 : 2);
  return all
    .toSorted((one, other) => rank(one) - rank(other) || other.at.localeCompare(one.at))
    .flatMap((memory) => {
      const client = nameOfClient(memory.clientId);
      // A memory whose client has no name to show is dropped here, before the route counts and
      // cuts its pages, so pages do not come out short.
      if (!client) return [];
      const { id, kind, text, source, status, pinned, at } = memory;
      const can = { edit: true, delete: mayDelete(memory, reader) };
      return [{ id, client, kind, text, on: at.slice(0, 10), source, status, pinned, can }];
    });
}
