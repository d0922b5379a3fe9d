/** Finds a ticket's client by the customer's address. Nobody waits for it: the ticket is there, and the client comes a moment later. */
import { all, get, sql, write } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { unlessRefused } from '#server/domains/crm/public/ask.ts';
import { clientWithId, keepLookup, knownClients, lookUpAddress } from '#server/domains/crm/public/clients.ts';
import { isSilent, type LinkRow, linkOf } from '#server/domains/crm/public/link.ts';
import { setClient, tellOfTicket, wasClientChosen } from '#server/domains/tickets/public/clients.ts';

type Row = { organizationId: string; email: string | null; clientId: string | null; status: string };

const ticketRow = (ticketId: string): Row | undefined =>
  get(
    sql`select organizationId, lower(customerEmail) as email, clientId, status from tickets
        where id = ${ticketId} and deletedAt is null`,
  );

const matching = outgoingKind<{ ticketId: string; links: boolean }>('crm-client-of-ticket', {
  retryAfter: untilItArrives,
  send: ({ organizationId, data: { ticketId, links } }) =>
    unlessRefused(async () => {
      const email = needsClient(ticketRow(ticketId));
      if (!email) return;
      const clients = await lookUpAddress(organizationId, email);
      write(() => {
        keepLookup(organizationId, email, clients);
        // Somebody may have been quicker.
        if (needsClient(ticketRow(ticketId)) !== email) return;
        const [client, ...others] = clients;
        if (links && client && others.length === 0 && !wasClientChosen(ticketId)) {
          setClient(ticketId, client, {}, 'matched');
        } else if (client) tellOfTicket(ticketId);
      });
    }),
});

const needsClient = (ticket: Row | undefined): string | null =>
  ticket && ticket.clientId === null && ticket.status !== 'spam' ? ticket.email : null;

function lookFor(ticketId: string, links: boolean): void {
  const ticket = ticketRow(ticketId);
  const link = needsClient(ticket) && linkOf(ticket?.organizationId ?? '');
  if (!link) return;
  const { id: receiverId, organizationId } = link;
  // A look at the ticket does not take the place of the e-mail that waits for its client.
  const about = links ? ticketId : `seen ${ticketId}`;
  sendOut(matching, { organizationId, receiverId, data: { ticketId, links }, about });
}

/** Part of the write in which the customer's e-mail came: if only one client has that address, it is theirs. */
export const matchClient = (ticketId: string): void => lookFor(ticketId, true);

/** They came before the demo company had a CRM. */
export const openDemoTickets = (): string[] =>
  all<{ id: string }>(
    sql`select id from tickets
        where organizationId = ${demoTeam(MARLOW_FINCH).organizationId} and status in ('needs_reply', 'waiting')`,
  ).map(({ id }) => id);

/** Whose the address may be, for people who look at the ticket. */
export function suggestClients(ticketId: string): void {
  const ticket = ticketRow(ticketId);
  const email = needsClient(ticket);
  const link = ticket && linkOf(ticket.organizationId);
  if (!link || !email || isSilent(link)) return;
  if (knownClients(link.organizationId, email).isOld) write(() => lookFor(ticketId, false));
}

const naming = outgoingKind<{ ticketId: string }>('crm-client-name', {
  retryAfter: untilItArrives,
  send: ({ organizationId, data: { ticketId } }) =>
    unlessRefused(async () => {
      const ticket = get<{ clientId: string; actorId: string; userId: string }>(
        sql`select clientId, actorId, userId from tickets join ticketEvents on ticketId = tickets.id and kind = 'created'
              join memberships on memberships.id = actorId
            where tickets.id = ${ticketId} and clientId is not null and clientName is null`,
      );
      if (!ticket) return;
      const { clientId, actorId, userId } = ticket;
      const client = await clientWithId({ organizationId, userId }, clientId);
      write(() => {
        if (ticketRow(ticketId)?.clientId === clientId) setClient(ticketId, client ?? null, { actorId });
      });
    }),
});

/** Part of a write: of the ticket's client, only the id is known. */
export function nameClient({ id: receiverId, organizationId }: LinkRow, ticketId: string): void {
  sendOut(naming, { organizationId, receiverId, data: { ticketId }, about: `name ${ticketId}` });
}
