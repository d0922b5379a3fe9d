/**
 * What Sibbo proposes to do in the CRM. Each happens there under the id of its card, so that it happens once, and Undo takes it back by
 * that id.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Member } from '#server/core/accounts.ts';
import { type CarriedOut, type SibboActions, sibboAction, undoForADay } from '#server/core/assistant.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import {
  addNote,
  clientForCard,
  setClientType,
  setContact,
} from '#server/domains/crm/public/client-facts.ts';
import { addClient } from '#server/domains/crm/public/clients.ts';
import { takeBackInCrm } from '#server/domains/crm/public/for-person.ts';
import { makeInvoice, makeQuote, totalsFor } from '#server/domains/crm/public/money.ts';
import { needPlaceInCrm } from '#server/domains/crm/public/rights.ts';
import { addCrmTask } from '#server/domains/crm/public/tasks.ts';
import { visibleTicket, visibleTickets } from '#server/domains/tickets/public/access.ts';
import { setClient } from '#server/domains/tickets/public/clients.ts';
import type { ActionCards } from '#shared/records/sibbo.ts';
import { type CrmDone, type CrmTotals, crmContactRule } from '#shared/rules/crm-work.ts';
import { applyRule } from '#shared/rules/form.ts';
import type { NamedRef } from '#shared/rules/sibbo-lookups.ts';

/** `earlier`: what was known for the card before somebody changed its words. */
async function findClient(
  member: Member,
  { clientId }: { clientId: string },
  earlier?: ForClient,
): Promise<ForClient> {
  if (earlier) return earlier;
  const { client, emails } = await clientForCard(member, clientId);
  // Only whether there is an address is kept; invoices need that to decide if they can be sent.
  return { client, hasEmail: emails.length > 0 };
}
type ForClient = { client: NamedRef; hasEmail: boolean };

/**
 * Turns the CRM's answer into a result without its empty parts. With `emailed: true` there is no
 * undo. With `emailed: false` the result says so and undo is offered; when it is undefined, undo
 * is offered and the result leaves it out.
 */
const done = ({ url, number, emailed }: CrmDone): CarriedOut<null> => ({
  result: {
    ...(url && { crmUrl: url }),
    ...(number && { number }),
    ...(emailed !== undefined && { emailed }),
  },
  // What has gone to a client is theirs.
  ...(!emailed && { undo: undoForADay(null) }),
});

/**
 * Shared by the actions that change nothing here: `reach` does the work in the CRM under the
 * card's id, `carryOut` only shapes the answer, and `reachBack` takes it back by the same id. That
 * leaves nothing for `undo` to do.
 */
const inCrm = {
  carryOut: (_member: Member, _action: object, made: CrmDone) => done(made),
  reachBack: (member: Member, { id }: { id: string }) => takeBackInCrm(member, id),
  undo: () => ({}),
};

export const crmActions: SibboActions = {
  'crm.task': sibboAction('crm.task', {
    ...inCrm,
    // A task may have no client. The answer is wrapped in an object so that an earlier "no client"
    // still counts as known, where a bare null would make `??` look again.
    find: async (member, { clientId }, earlier: { client: NamedRef | null } | undefined) =>
      earlier ?? { client: clientId === null ? null : (await findClient(member, { clientId })).client },
    propose: (_, { title, dueOn, notes }, { found }) => ({
      card: { title, dueOn, notes: notes || null, client: found.client },
      seen: found,
    }),
    reach: (member, { id, payload }) => addCrmTask(member, payload, id),
  }),

  'crm.note': sibboAction('crm.note', {
    ...inCrm,
    find: findClient,
    propose: (_, { body }, { found }) => ({ card: { client: found.client, body }, seen: found }),
    reach: (member, { id, payload: { clientId, body } }) => addNote(member, clientId, body, id),
  }),

  'crm.client_type': sibboAction('crm.client_type', {
    ...inCrm,
    find: findClient,
    propose: (_, { type }, { found }) => ({ card: { client: found.client, type }, seen: found }),
    reach: (member, { id, payload: { clientId, type } }) => setClientType(member, clientId, type, id),
  }),

  'crm.contact': sibboAction('crm.contact', {
    ...inCrm,
    find: findClient,
    propose: (_, payload, { found }) => {
      // `contactOf` leaves out what was not given, and the card shows those parts as null. A bad
      // phone number or address is refused here, before there is a card.
      const { phone = null, email = null } = contactOf(payload);
      return { card: { client: found.client, phone, email }, seen: found };
    },
    reach: (member, { id, payload }) => setContact(member, payload.clientId, contactOf(payload), id),
  }),

  'crm.client': sibboAction('crm.client', {
    // Asked once for the card and again in `reach`, since the person's place in the CRM may have
    // changed in between.
    find: (member) => needPlaceInCrm(member, { insists: false }),
    propose: (member, { name, kind, fromTicketId }) => {
      const from = fromTicketId === null ? null : customerOf(member, fromTicketId);
      return { card: { name, clientKind: kind, from }, seen: null };
    },
    // The address comes from the card, not from the ticket as it is now, so the client is made
    // with what the person saw.
    reach: async (member, { id, payload: { name, kind }, card: { from } }) => {
      await needPlaceInCrm(member, { insists: true });
      return addClient(member, { name, kind, email: from?.email ?? null }, id);
    },
    carryOut: (member, { payload: { fromTicketId } }, client) => {
      // Checked only now, after the CRM has answered. If the ticket has got another client
      // meanwhile, the new client still exists in the CRM but the ticket is left alone.
      const isFree = fromTicketId !== null && isWithoutClient(member, fromTicketId);
      // The undo data records whether this action linked the ticket: the client's id if it did,
      // null if not.
      if (isFree) setClient(fromTicketId, client, { actorId: member.membershipId }, 'created');
      return {
        result: { crmUrl: client.url },
        undo: undoForADay(isFree ? client.id : null),
      };
    },
    reachBack: (member, { id }) => takeBackInCrm(member, id),
    undo: (member, { payload: { fromTicketId } }, clientId: string | null) => {
      // Only a ticket that still has this very client loses it. When `clientId` is null the
      // comparison matches no row, so a ticket that this action never linked stays as it is.
      const ticket = get(
        sql`select 1 from tickets where id = ${fromTicketId} and clientId = ${clientId}
              and organizationId = ${member.organizationId}`,
      );
      if (ticket && fromTicketId) setClient(fromTicketId, null, { actorId: member.membershipId });
      return {};
    },
  }),

  'crm.invoice': sibboAction('crm.invoice', {
    ...inCrm,
    find: findSale,
    // If a client has no address, `send: true` with a message becomes `send: false` and `message:
    // null` on the card, so the person sees that nothing will be sent.
    propose: (_, { lines, dueDays, notes, send, message }, { found }) => ({
      card: {
        ...saleOf(lines, found),
        dueDays,
        notes: notes || null,
        // Without an address there it stays a draft.
        send: send && found.hasEmail,
        message: send && found.hasEmail ? message || null : null,
      },
      seen: found,
    }),
    stillSo: hasSameTotals,
    // The card's `send` and `message` replace those of the payload, which may still ask for
    // sending where the card had to say no.
    reach: (member, { id, payload, card: { send, message } }) =>
      makeInvoice(member, { ...payload, send, message }, id),
  }),

  'crm.quote': sibboAction('crm.quote', {
    ...inCrm,
    find: findSale,
    propose: (_, { lines, validDays, notes }, { found }) => ({
      card: { ...saleOf(lines, found), validDays, notes: notes || null },
      seen: found,
    }),
    stillSo: hasSameTotals,
    reach: (member, { id, payload }) => makeQuote(member, payload, id),
  }),
};

/**
 * Null means not given and is left out, so `phone: null` with an address gives an object with only
 * `email`. Both `propose` and `reach` call this, so the card and the CRM get the same parts.
 */
function contactOf({ phone, email }: { phone: string | null; email: string | null }) {
  const given = { ...(phone !== null && { phone }), ...(email !== null && { email }) };
  const checked = applyRule(crmContactRule, given);
  if (!checked.ok) throw new Refusal(422, 'crm_refused', 'That is no phone number or email address.');
  return given;
}

type Sale = ForClient & { totals: CrmTotals };
type Lines = Parameters<typeof totalsFor>[1]['lines'];

async function findSale(
  member: Member,
  { clientId, lines }: { clientId: string; lines: Lines },
  earlier?: Sale,
): Promise<Sale> {
  if (earlier) return earlier;
  // Neither needs the other's answer, so both are asked at once. If one fails, there is no card.
  const [client, totals] = await Promise.all([
    findClient(member, { clientId }),
    totalsFor(member, { clientId, lines }),
  ]);
  return { ...client, totals };
}

/** Taxes may have changed there since the card was drawn. */
async function hasSameTotals(
  member: Member,
  { payload, seen }: { payload: { clientId: string; lines: Lines }; seen: Sale },
): Promise<boolean> {
  // Worked out anew from the payload and compared in full with the totals behind the card. One
  // differing amount is enough for false.
  const totals = await totalsFor(member, payload, { insists: true });
  return isDeepStrictEqual(totals, seen.totals);
}

/**
 * Copies just these three fields of each line, so anything else in the payload's lines stays off
 * the card.
 */
const saleOf = (
  lines: Lines,
  { client, totals }: Sale,
): Pick<ActionCards['crm.invoice'], 'client' | 'lines' | 'totals'> => ({
  client,
  lines: lines.map(({ description, quantity, unitPriceMinor }) => ({
    description,
    quantity,
    unitPriceMinor,
  })),
  totals,
});

/** The new client gets the address of whoever wrote the ticket. */
function customerOf(member: Member, ticketId: string): { number: number; email: string | null } {
  // Comes before the query because that one looks only at the id and checks nothing about the
  // member.
  const { number } = visibleTicket(ticketId, member);
  const row = get<{ email: string | null }>(
    sql`select lower(customerEmail) as email from tickets where id = ${ticketId}`,
  );
  return { number, email: row?.email ?? null };
}

/** Somebody may have chosen another one since, and the card says nothing of that. */
const isWithoutClient = (member: Member, ticketId: string): boolean =>
  member.permissions.includes('ticket.work') &&
  get(
    sql`select 1 from tickets where id = ${ticketId} and clientId is null and ${visibleTickets(member)}`,
  ) !== undefined;
