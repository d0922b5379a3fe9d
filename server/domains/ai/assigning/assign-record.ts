/**
 * A new ticket, and the people who can have it, as the engine reads them. Each new ticket makes such a record, so of what people
 * had lately only the tickets that are like it go along.
 */
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { isSharedDomain } from '#server/domains/mail/public/shared-domains.ts';
import { shownText } from '#server/domains/mail/public/shown-text.ts';
import { wordSearch } from '#server/domains/qimo/public/word-search.ts';
import { possibleTakers } from '#server/domains/tickets/public/giving-out.ts';
import type { AssignEngineInput } from '#shared/rules/qimo-offers.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';

type AssignRecord = {
  record: AssignEngineInput;
  /** Who is meant by each `ref`. */
  meant: ReadonlyMap<string, string>;
};

const MOST = { people: 60, messages: 3, recent: 8, text: 2000 };
/** How far back to look for tickets like it. */
const LATELY = 500;
const LEAST_LIKE = 0.3;

type Ticket = {
  organizationId: string;
  mailboxId: string | null;
  subject: string;
  category: string | null;
  mailbox: string | null;
  fromName: string | null;
  fromEmail: string | null;
};

type Earlier = { assigneeId: string; subject: string; category: string | null; fromEmail: string | null };

/** What people had lately, as a ticket's mailbox lets it be known, and a way to find tickets with such a subject. */
type Lately = { latest: readonly Earlier[]; alike: (subject: string) => ReadonlySet<Earlier> };
type Place = Pick<Ticket, 'organizationId' | 'mailboxId'>;
export type ReadLately = (place: Place) => Lately;

/** Nothing where nobody can have the ticket, or nobody wrote anything. */
export function assignRecord(ticketId: string, lately: ReadLately = readLately): AssignRecord | undefined {
  const ticket = get<Ticket>(
    sql`select tickets.organizationId, mailboxId, subject, categories.name as category, mailboxes.name as mailbox,
          customerName as fromName, lower(customerEmail) as fromEmail
        from tickets left join categories on categories.id = categoryId left join mailboxes on mailboxes.id = mailboxId
        where tickets.id = ${ticketId}`,
  );
  if (!ticket) return undefined;
  const { mailbox, fromName, fromEmail } = ticket;
  const texts = textsOf(ticketId);
  // Some write all that they want into the subject.
  const messages = texts.length > 0 ? texts : [cut(ticket.subject, 300)].filter(Boolean);
  const like = ticketsLike(ticket, lately(ticket), possibleTakers(ticket));
  const people = chosenPeople([...like.keys()], like, messages);
  const [first, ...others] = people;
  if (!first || messages.length === 0) return undefined;
  return {
    record: {
      version: 1,
      ticket: {
        subject: cut(ticket.subject, 300),
        category: ticket.category && cut(ticket.category, 40),
        mailbox: mailbox && cut(mailbox, 80),
        fromName: fromName && cut(fromName, 200),
        fromDomain: fromEmail && cut(domainOf(fromEmail), 200),
      },
      messages,
      people: [first, ...others].map(({ id, name, role, handles }, place) => ({
        ref: `p${place + 1}`,
        name: cut(name, 60) || '?',
        role,
        handles,
        recent: (like.get(id) ?? []).slice(0, MOST.recent).map(({ subject, category }) => ({
          subject: cut(subject, 200),
          category: category && cut(category, 40),
        })),
      })),
    },
    meant: new Map(people.map(({ id }, place) => [`p${place + 1}`, id])),
  };
}

const cut = (text: string, most: number) => text.trim().slice(0, most).toWellFormed().trim();
const domainOf = (email: string) => email.slice(email.lastIndexOf('@') + 1);

function textsOf(ticketId: string): string[] {
  const rows = all<{ text: string; html: string | null }>(
    sql`select text, html from ticketMessages where ticketId = ${ticketId} and kind = 'in'
        order by rowKey limit ${MOST.messages}`,
  );
  return rows.flatMap(
    (message) => cut(splitQuoted(shownText(message, 2 * MOST.text)).fresh, MOST.text) || [],
  );
}

type Candidate = {
  id: string;
  name: string;
  role: 'owner' | 'admin' | 'manager' | 'staff';
  handles: string | null;
};

/** Of more people than the engine reads, those for whom something speaks. */
function chosenPeople(
  ids: readonly string[],
  like: ReadonlyMap<string, readonly Earlier[]>,
  messages: readonly string[],
): Candidate[] {
  const people = all<Candidate>(
    sql`select members.id, displayName as name, role, handles
        from members join users on users.id = userId left join personHandles on membershipId = members.id
        where members.id in ${anyOf(ids)} order by displayName, members.id`,
  );
  if (people.length <= MOST.people) return people;
  const text = messages.join('\n').toLowerCase();
  const speaksFor = ({ id, name, handles }: Candidate) =>
    (text.includes(name.split(/\s+/)[0]?.toLowerCase() ?? name) ? 100 : 0) +
    (handles ? 50 : 0) +
    (like.get(id)?.length ?? 0);
  return people.toSorted((one, other) => speaksFor(other) - speaksFor(one)).slice(0, MOST.people);
}

/** What lies in mailboxes that not everybody sees tells nothing about other mailboxes. */
function readLately({ organizationId, mailboxId }: Place): Lately {
  const latest = all<Earlier>(
    sql`select assigneeId, subject, categories.name as category, lower(customerEmail) as fromEmail
        from (select * from tickets where organizationId = ${organizationId} order by number desc limit ${LATELY}) as latest
          left join categories on categories.id = categoryId
        where assigneeId is not null and deletedAt is null and status <> 'spam' and not internal
          and (mailboxId is null or mailboxId is ${mailboxId}
            or mailboxId in (select id from mailboxes where access = 'team'))
        order by number desc`,
  );
  const search = wordSearch(latest, (earlier) => [[earlier.subject, 1]]);
  const alike = (subject: string) =>
    new Set(search(subject).flatMap(({ entry, fit }) => (fit >= LEAST_LIKE ? entry : [])));
  return { latest, alike };
}

/** For tickets of one organization that are given out together: most of the work is the same for all of a mailbox. */
export function latelyReadOnce(): ReadLately {
  const known = new Map<string | null, Lately>();
  return (place) => {
    const lately = known.get(place.mailboxId) ?? readLately(place);
    known.set(place.mailboxId, lately);
    return lately;
  };
}

/** By person, the newest first. */
function ticketsLike(
  { subject, category, fromEmail }: Ticket,
  { latest, alike }: Lately,
  people: readonly string[],
): Map<string, Earlier[]> {
  const sameSubject = alike(subject);
  const domain = fromEmail && !isSharedDomain(domainOf(fromEmail)) ? domainOf(fromEmail) : null;
  const like = new Map<string, Earlier[]>(people.map((id) => [id, []]));
  for (const earlier of latest) {
    const isLike =
      sameSubject.has(earlier) ||
      (category !== null && earlier.category === category) ||
      (fromEmail !== null && earlier.fromEmail === fromEmail) ||
      (domain !== null && earlier.fromEmail?.endsWith(`@${domain}`));
    if (isLike) like.get(earlier.assigneeId)?.push(earlier);
  }
  return like;
}
