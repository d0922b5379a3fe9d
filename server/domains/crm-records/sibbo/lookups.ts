/** What Sibbo finds in the CRM: as much as its person may see there, and in as many words as an answer has room for. */
import type { Member } from '#server/core/accounts.ts';
import type { SibboLookups } from '#server/core/assistant.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { clientFacts, clientsNamed } from '#server/domains/crm/public/client-facts.ts';
import { owedMoney } from '#server/domains/crm/public/money.ts';
import { tasksOf } from '#server/domains/crm/public/tasks.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { LookupData, NamedRef } from '#shared/rules/sibbo-lookups.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';

/**
 * Each list is cut after it was fetched, while sums and counts pass through whole: 22 overdue
 * invoices give 20 rows beside a count of 22.
 */
const MOST = { matches: 5, notes: 3, invoices: 20, tasks: 30 };

export const crmLookups: SibboLookups = {
  'crm.client': async (member, { clientId, words }) => {
    // An id settles who is meant, so it wins over words, and there are no matches to choose from.
    if (clientId) return { matches: [], client: await clientFor(member, clientId) };
    if (!words) throw new Refusal(422, 'bad_args', 'A client, or words.');
    const found = await clientsNamed(member, words);
    const [only] = found;
    // Only a single exact hit opens the client. One 'close' hit, or two clients with the same
    // name, leave client null, and the matches are all that comes back.
    const isClear = found.length === 1 && only?.match === 'exact';
    return {
      matches: found.slice(0, MOST.matches).map(({ match, ...one }) => ({ ...named(one), match })),
      client: isClear ? await clientFor(member, only.id) : null,
    };
  },

  'crm.money': async (member, { clientId }) => {
    const { invoices, ...sums } = await owedMoney(member, clientId);
    return {
      ...sums,
      invoices: invoices.slice(0, MOST.invoices).map((invoice) => ({
        ...invoice,
        number: shorten(invoice.number, 40),
        client: named(invoice.client),
      })),
    };
  },

  'crm.tasks': async (member, { scope, clientId }) => {
    // For the scope 'client' an id is demanded before any task is read. With another scope, a
    // clientId that came along is ignored.
    const tasks = await tasksOf(
      member,
      scope === 'client' ? { scope, client: neededClient(clientId) } : { scope },
    );
    return {
      tasks: tasks.slice(0, MOST.tasks).map(({ id, title, dueOn, client, done }) => ({
        id,
        title: shorten(title, limits.title),
        dueOn,
        client: client && named(client),
        done,
      })),
    };
  },
};

function neededClient(clientId: string | null): string {
  if (!clientId) throw new Refusal(422, 'bad_args', 'Choose a client.');
  return clientId;
}

/**
 * Picks id and name alone, so whatever else a match or an invoice's client carries does not slip
 * into the answer.
 */
const named = ({ id, name }: NamedRef): NamedRef => ({ id, name: shorten(name, 160) });

/**
 * The fields are listed one by one instead of being spread, so a new field in the facts stays out
 * of the answers until it is added here. The number of open tickets is the one thing not taken
 * from those facts; it is counted in this database.
 */
async function clientFor(member: Member, clientId: string): Promise<LookupData<'crm.client'>['client']> {
  const facts = await clientFacts(member, clientId);
  const {
    kind,
    status,
    since,
    lastContactDays,
    openTasks,
    lookedAfterBy,
    nextAppointment: next,
    type,
  } = facts;
  return {
    ...named(facts),
    kind,
    status,
    since,
    lastContactDays,
    openTickets: openTicketsOf(member, facts.id),
    openTasks,
    lookedAfterBy: lookedAfterBy && shorten(lookedAfterBy, 80),
    nextAppointment: next && { title: shorten(next.title, limits.title), at: next.at },
    notes: facts.notes.slice(0, MOST.notes).map(({ on, text }) => ({ on, text: shorten(text, 500) })),
    type,
    memories: facts.memories.slice(0, limits.memories).map((memory) => ({
      id: memory.id,
      kind: memory.kind,
      text: shorten(memory.text, limits.memoryText),
      on: memory.on,
      open: memory.status === 'open',
      pinned: memory.pinned,
      noticed: memory.source === 'noticed',
    })),
  };
}

/** Here, where the person sees them. */
function openTicketsOf(member: Member, clientId: string): number {
  // The id is put in small letters first, because the comparison is exact. The count goes through
  // what this member may see, so two people can get different numbers for the same client.
  const row = get<{ count: number }>(
    sql`select count(*) as count from tickets
        where clientId = ${clientId.toLowerCase()} and inboxView in ('needs_reply', 'waiting') and ${visibleTickets(member)}`,
  );
  return row?.count ?? 0;
}
