/** Writes the demo company's tickets as if they had come in and been answered one after the other. */
import { randomUUID } from 'node:crypto';
import { all, insert, sql } from '#server/core/database.ts';
import { type DemoTeam, demoTeam, MARLOW_FINCH, minutesAgo } from '#server/core/demo.ts';
import { rememberEmail } from '#server/domains/mail/public/emails.ts';
import { signatureFor } from '#server/domains/mail/public/signatures.ts';
import { addCategory } from '#server/domains/settings/public/categories.ts';
import { addMessage } from '../messages/messages.ts';
import { holdReply } from '../replies/holds.ts';
import { planErasure } from '../ticket/deleted.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { openTicket } from '../ticket/open-ticket.ts';
import { snoozeTicket } from '../ticket/snooze.ts';
import { openDemoTickets } from './open.ts';
import { quietDemoTickets } from './quiet.ts';
import type { DemoTicket, Letter } from './ticket.ts';

/**
 * The name is also the key by which a ticket finds its category id, so a ticket's category has to
 * be spelled exactly as here; any other spelling opens the ticket with an undefined categoryId.
 */
const CATEGORIES = [
  ['Boilers', 'red'],
  ['Heating', 'amber'],
  ['Leaks', 'blue'],
  ['Quotes', 'plum'],
  ['Invoices', 'green'],
] as const;

type Mailbox = { id: string; name: string; address: string };
/**
 * Shared by all tickets of one run. The client map starts empty and fills as tickets are written,
 * so it is the one part that changes.
 */
type Places = {
  team: DemoTeam;
  mailboxes: readonly Mailbox[];
  categories: ReadonlyMap<string, string>;
  /** Of the CRM, by their names. */
  clients: Map<string, string>;
};

/**
 * The team and its mailboxes must be in the database before this runs, as both are only read here.
 * Categories are added before the first ticket because openTicket takes their ids.
 */
export function writeDemoTickets(): void {
  const team = demoTeam(MARLOW_FINCH);
  const { organizationId } = team;
  const mailboxes = all<Mailbox>(
    sql`select id, name, address from mailboxes where organizationId = ${organizationId}`,
  );
  const categories = new Map(
    CATEGORIES.map(([name, color]) => [name, addCategory(organizationId, { name, color })]),
  );
  const places = { team, mailboxes, categories, clients: new Map<string, string>() };
  const tickets = Object.entries({ ...openDemoTickets(), ...quietDemoTickets() });
  // JavaScript lists integer-like keys in ascending order whatever order they were written in, so
  // the first entry has the lowest number. If that is 1040, the counter starts at 1039. There must
  // be at least one ticket, or the number would be NaN.
  insert('ticketNumbers', { organizationId, last: Number(tickets[0]?.[0]) - 1 });
  // The keys are dropped here: beyond the first, they decide only the order of writing. Where both
  // sets have the same key, the quiet ticket replaces the open one.
  for (const [, ticket] of tickets) writeTicket(ticket, places);
}

/**
 * Opens the ticket first, since letters, history and unsent replies all need its id.
 */
function writeTicket(ticket: DemoTicket, places: Places): void {
  const { subject, status, client, letters, chat, waitingOn = 'customer', deleted } = ticket;
  const { organizationId, idOf } = places.team;
  // The first letter's time wins; the ticket's own time counts only when it has no letters.
  const at = letters[0]?.[1] ?? ticket.at;
  const customer = ticket.customer === undefined ? null : personOf(ticket.customer);
  // Without a customer there is no mailbox either, so a mailbox further down implies a customer
  // with an address.
  const mailbox = customer && places.mailboxes.find(({ name }) => name === (ticket.mailbox ?? 'Service'));
  const isInternal = !customer && !chat;
  const assigneeId = ticket.with && idOf(ticket.with);
  // The chat's fields are spread last and so replace those above. The status counts as chosen at
  // the time of the letter before the last: with letters at 9:00, 9:20 and 9:45 that is 9:20, and
  // with a single letter it is undefined.
  const id = openTicket(
    {
      organizationId,
      subject,
      status,
      internal: isInternal,
      automatic: ticket.automatic,
      priority: ticket.priority,
      categoryId: places.categories.get(ticket.category ?? ''),
      mailboxId: mailbox?.id,
      customerName: customer?.name,
      customerEmail: customer?.email,
      ...(client && clientOf(client, places)),
      assigneeId,
      statusChosenAt: letters.at(-2)?.[1],
      ...(status === 'waiting' && waitsOn(waitingOn, places.team)),
      deletedAt: deleted?.at,
      deletedById: deleted && idOf(deleted.by),
      ...chat,
    },
    { from: chat ? 'live_chat' : isInternal ? 'inbox' : 'email' },
    isInternal ? { actorId: idOf('Tomas') } : {},
    at,
  );
  for (const letter of letters) writeLetter(id, subject, letter, customer, mailbox ?? null, places.team);
  writeHistory(id, ticket, at, places.team);
  writeUnsent(id, ticket, mailbox ?? null, places.team);
}

/**
 * The writer decides the direction: `customer` or anything with a `<` comes in, while a first name
 * or Halvo Qimo goes out. Only a team member becomes the author, and not when the letter was sent
 * outside.
 */
function writeLetter(
  ticketId: string,
  subject: string,
  [who, at, text, more = {}]: Letter,
  customer: Person | null,
  mailbox: Mailbox | null,
  { organizationId, idOf }: DemoTeam,
): void {
  const { files = [], reactions = {}, ...message } = more;
  // This is null for a chat whose customer is not given, which is why the next line tests for
  // `customer` by itself; such a letter comes in with a null name and address.
  const sender = who === 'customer' ? customer : who.includes('<') && personOf(who);
  const isTheirs = who === 'customer' || Boolean(sender);
  const isQimo = who === 'Halvo Qimo';
  // The letter's own fields follow the defaults, so a delivery of `failed` replaces `sent`. An
  // unknown address is filtered out, which leaves `to` empty instead of holding undefined.
  const id = addMessage(ticketId, {
    kind: isTheirs ? 'in' : 'out',
    via: mailbox ? 'email' : 'chat',
    at,
    subject: mailbox && subject,
    text,
    to: [isTheirs ? mailbox?.address : customer?.email].filter((address) => address !== undefined),
    ...(isTheirs ? { from: sender || { name: null, email: null } } : { delivery: 'sent', byQimo: isQimo }),
    authorId: isTheirs || isQimo || message.sentOutside ? null : idOf(who),
    ...(message.sentOutside && { from: { name: mailbox?.name ?? null, email: mailbox?.address ?? null } }),
    ...message,
    // The pictures and documents themselves are made later, see `demo-files.ts`.
    attachments: files.map((name) => ({
      fileId: null,
      name,
      size: 0,
      note: name.endsWith('.exe') ? 'Not kept: programs can do harm.' : null,
    })),
  });
  if (mailbox) {
    const messageId = `${id}@demo.example`;
    rememberEmail({ organizationId, mailboxId: mailbox.id, messageId, ticketMessageId: id });
  }
  // The hold points at the failed message through messageId and is not scheduled. Its writer must
  // be a team member, because idOf looks up the first name for both signature and author.
  if (mailbox && customer && message.delivery === 'failed') {
    // It can be tried again.
    insert('ticketHolds', {
      id: randomUUID(),
      organizationId,
      ticketId,
      scheduled: false,
      sendAt: at,
      to: customer.email,
      text,
      signature: signatureFor(mailbox.id, idOf(who)).text,
      then: 'waiting',
      authorId: idOf(who),
      at,
      messageId: id,
    });
  }
  // Reactions are keyed by person, so each person has at most one per letter, and it gets the
  // letter's own time.
  for (const [person, emoji] of Object.entries(reactions)) {
    insert('messageReactions', { messageId: id, emoji, membershipId: idOf(person), at });
  }
}

function writeHistory(ticketId: string, ticket: DemoTicket, at: string | undefined, team: DemoTeam): void {
  const { category, status, deleted, snoozedUntil, letters } = ticket;
  const by = (firstName: string) => ({ actorId: team.idOf(firstName) });
  if (category) {
    recordTicketEvent(ticketId, { kind: 'category', detail: { to: category } }, { rule: category }, at);
  }
  if (ticket.with) {
    const givenToId = team.idOf(ticket.with);
    const to = team.members.find(({ id }) => id === givenToId)?.name ?? '';
    // Nobody is shown assigning a ticket to themselves: Tomas gives them out, and Nora gives Tomas
    // his.
    const giver = by(ticket.with === 'Tomas' ? 'Nora' : 'Tomas');
    recordTicketEvent(ticketId, { kind: 'assigned', detail: { to }, givenToId }, giver, at);
  }
  if (snoozedUntil) snoozeTicket(ticketId, snoozedUntil, by(ticket.with ?? 'Nora'));
  // The closing takes the time of the last letter, so it does not come before the conversation
  // ends.
  if (status === 'done' || status === 'spam') {
    const doer = by(ticket.with ?? 'Priya');
    recordTicketEvent(ticketId, { kind: 'status', detail: { to: status } }, doer, letters.at(-1)?.[1]);
  }
  if (deleted) {
    recordTicketEvent(ticketId, { kind: 'deleted', detail: {} }, by(deleted.by), deleted.at);
    planErasure(ticketId, deleted.at);
  }
}

function writeUnsent(
  ticketId: string,
  { draft, hold, customer }: DemoTicket,
  mailbox: Mailbox | null,
  team: DemoTeam,
): void {
  const { organizationId, idOf } = team;
  // Checks are stored as JSON because draftOf parses them. It also calls a draft outdated when a
  // letter came in after updatedAt, so only one from the last five minutes would do that here.
  if (draft) {
    const isQimo = draft.by === 'Halvo Qimo';
    insert('ticketDrafts', {
      ticketId,
      id: randomUUID(),
      organizationId,
      text: draft.text,
      madeBy: isQimo ? 'ketto_ai' : 'person',
      updatedById: isQimo ? null : idOf(draft.by),
      updatedAt: minutesAgo(5),
      checks: JSON.stringify(draft.checks ?? []),
      noReply: draft.noReply ?? false,
    });
  }
  if (hold && mailbox) {
    holdReply({
      organizationId,
      ticketId,
      scheduled: true,
      sendAt: hold.sendAt,
      to: personOf(customer ?? '').email,
      cc: [],
      text: hold.text,
      signature: signatureFor(mailbox.id, idOf(hold.by)).text,
      fileIds: [],
      then: hold.then,
      authorId: idOf(hold.by),
    });
  }
}

type Person = { name: string; email: string };

/** Reads `Name <address>`. */
function personOf(text: string): Person {
  const [, name = '', email = ''] = /^(.+) <(.+)>$/.exec(text) ?? [];
  return { name, email };
}

function clientOf(clientName: string, { clients }: Places): { clientId: string; clientName: string } {
  // The first ticket that names a client makes its id and later ones reuse it, so they all belong
  // to the same client.
  const clientId = clients.get(clientName) ?? randomUUID();
  clients.set(clientName, clientId);
  return { clientId, clientName };
}

function waitsOn(waitingOn: NonNullable<DemoTicket['waitingOn']>, { idOf }: DemoTeam) {
  if (typeof waitingOn === 'string') return { waitingOn };
  return { waitingOn: 'member' as const, waitingOnId: idOf(waitingOn.member) };
}
