/** A ticket's customer: who they are in the CRM, and what it tells of them to whoever looks. */
import type { Member } from '#server/core/accounts.ts';
import { get, sql, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { isUnreachable } from '#server/domains/crm/public/ask.ts';
import {
  addClient,
  type Client,
  clientSummary,
  clientWithId,
  keepLookup,
  knownClients,
  lookUpAddress,
} from '#server/domains/crm/public/clients.ts';
import { takeBackInCrm } from '#server/domains/crm/public/for-person.ts';
import { crmStateOf, linkOf } from '#server/domains/crm/public/link.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import { customerHistory, setClient, ticketFor } from '#server/domains/tickets/public/clients.ts';
import type { CustomerSummary } from '#shared/records/crm.ts';
import { type TicketClientChange, ticketClientRule } from '#shared/rules/tickets.ts';
import { suggestClients } from './matching.ts';

/**
 * Both routes load the ticket through this, so the handlers get one that the member may see.
 */
const sees = { ticket: visibleTicket };

export const ticketRoutes = [
  route('GET', '/tickets/:ticket/customer', { can: 'ticket.view', sees }, async ({ member, ticket }) => {
    const history = customerHistory(member, ticket.id);
    return { history, ...(await factsFor(member, ticket.id)) } satisfies CustomerSummary;
  }),
  route(
    'PUT',
    '/tickets/:ticket/client',
    { can: 'ticket.work', sees, body: ticketClientRule },
    async ({ member, ticket: { id }, body }) => {
      const client = await chosenClient(member, id, body);
      // The client is settled before the write begins, because that can mean waiting for the CRM.
      // The second look at the ticket, the change and the reading of the result then happen
      // together.
      return write(() => {
        // The CRM may have taken its time.
        visibleTicket(id, member);
        const how = 'create' in body ? 'created' : undefined;
        setClient(id, client, { actorId: member.membershipId }, how);
        return ticketFor(member, id);
      });
    },
  ),
];

type Facts = Omit<CustomerSummary, 'history'>;

async function factsFor(member: Member, ticketId: string): Promise<Facts> {
  const { organizationId } = member;
  const none = { summary: null, moneyHidden: false };
  const ticket = get<{ clientId: string | null }>(sql`select clientId from tickets where id = ${ticketId}`);
  // Without a link or a client there is nothing to ask the CRM, so suggestions for this ticket are
  // looked for instead and the summary stays null.
  if (!linkOf(organizationId) || !ticket?.clientId) {
    suggestClients(ticketId);
    return { ...none, crm: crmStateOf(organizationId) };
  }
  try {
    return { ...(await clientSummary(member, ticket.clientId)), crm: 'connected' };
  } catch (error) {
    // Only a refusal is turned into a state to show beside the history. Any other error goes on
    // up, so a fault in the program is not mistaken for a CRM that is away.
    if (!(error instanceof Refusal)) throw error;
    // The client may be gone there.
    return { ...none, crm: isUnreachable(error) ? 'unreachable' : crmStateOf(organizationId) };
  }
}

async function chosenClient(
  member: Member,
  ticketId: string,
  change: TicketClientChange,
): Promise<Client | null> {
  const ticket = get<{ email: string | null }>(
    sql`select lower(customerEmail) as email from tickets where id = ${ticketId}`,
  );
  // A choice of null takes the client off the ticket. An id is compared in small letters with the
  // suggestions, and the CRM is asked only when none of them fits.
  if (!('create' in change)) {
    const { clientId } = change;
    if (clientId === null) return null;
    // Those whom the ticket suggests are known here, also while the CRM does not answer.
    const suggested = knownClients(member.organizationId, ticket?.email).clients;
    const client =
      suggested.find(({ id }) => id === clientId.toLowerCase()) ?? (await clientWithId(member, clientId));
    if (!client) throw notFound('This client is not in Halvo CRM any more.');
    return client;
  }
  if (!ticket?.email) throw new Refusal(422, 'invalid', 'This ticket has no customer with an email address.');
  const { email } = ticket;
  // A caller who sends a key of their own can name that attempt later in insteadOf, should its
  // answer get lost. The random key stays in here and only serves this one call.
  const { name, clientKey = crypto.randomUUID(), insteadOf = [] } = change.create;
  // Earlier attempts are taken back first. If the CRM cannot be reached, this throws before
  // another client is added.
  for (const earlier of insteadOf) await takeBackClient(member, earlier);
  const client = await addClient(member, { name, email }, clientKey);
  // After something was taken back, the kept list may still name a client who is gone, so the
  // address is looked up afresh. Otherwise what is known here will do.
  const known =
    insteadOf.length > 0
      ? await lookUpAddress(member.organizationId, email)
      : knownClients(member.organizationId, email).clients;
  // The new client may already be in the list. It is filtered out and put at the end, so A and B
  // with B chosen stays A and B, and B is not there twice.
  const others = known.filter(({ id }) => id !== client.id);
  write(() => keepLookup(member.organizationId, email, [...others, client]));
  return client;
}

/** The answer was lost, and then they chose another name. A client whom somebody has worked with since stays. */
async function takeBackClient(member: Member, clientKey: string): Promise<void> {
  try {
    await takeBackInCrm(member, clientKey);
  } catch (error) {
    // When the CRM answers but refuses, the earlier client stays and the new one is added all the
    // same. When it cannot be reached, nobody knows what became of the earlier one, so the error
    // goes up and the whole change stops.
    if (!(error instanceof Refusal) || isUnreachable(error)) throw error;
  }
}
