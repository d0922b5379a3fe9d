/** One-time codes that came by e-mail. Whoever sees the mailbox can take them without opening the e-mail. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, type Sql, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import type { OneTimeCode, OneTimeCodes } from '#shared/records/codes.ts';
import { clearCodeRule, codePrefsRule } from '#shared/rules/small-requests.ts';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import { findCode } from '../codes/find-code.ts';
import { chosenPeople, hiddenMailboxes } from './access.ts';
import type { IncomingMail } from './incoming-mail.ts';

/** Part of the write that puts the e-mail on its ticket. */
export function keepCode(mail: IncomingMail, ticketMessageId: string): void {
  const { mailbox, from, replyTo, subject, text, at, isAutomatic, references } = mail;
  // Only an e-mail that names a sender and refers to no earlier one can bring a code; answers
  // within a conversation stop here.
  if (!from.email || references.length > 0) return;
  // Forms on websites send what a customer typed.
  const isForm = replyTo?.email && replyTo.email !== from.email && !isNoReplyAddress(replyTo.email);
  const byMachine = !isForm && (isAutomatic || isNoReplyAddress(from.email));
  const found = findCode(subject ?? '', text, byMachine);
  if (!found) return;
  // The time runs from the e-mail's own date, not from when it is taken in. With validMs 600000,
  // one of 10:00 ends at 10:10, and if it is read at 10:15 the next check drops it.
  const expiresAt = new Date(Date.parse(at) + found.validMs).toISOString();
  if (expiresAt <= now()) return;
  const { id: mailboxId, organizationId } = mailbox;
  // Expired rows go only when the organization gets another code, so codesFor has to filter by
  // expiresAt itself.
  run(sql`delete from oneTimeCodes where organizationId = ${organizationId} and expiresAt <= ${now()}`);
  insert('oneTimeCodes', {
    id: randomUUID(),
    organizationId,
    mailboxId,
    ticketMessageId,
    company: companyOf(from.name, from.email),
    code: found.code,
    sender: from.email,
    at,
    expiresAt,
  });
  tellOfCodes(organizationId, mailboxId);
}

/** As it calls itself, or else as its domain does. */
function companyOf(name: string | null, email: string): string {
  // Blanks are taken out for the test, so "No Reply" is checked as "NoReply@" and the domain is
  // used instead.
  if (name && !name.includes('@') && !isNoReplyAddress(`${name.replaceAll(' ', '')}@`)) return name;
  // The last label before the ending with more than three letters wins: mail.example.co.uk skips
  // "co" and gives "Example". Where none is that long, as in abc.com, the first label serves:
  // "Abc".
  const labels = email.split('@').at(-1)?.split('.') ?? [];
  // example.com, example.co.uk
  const label =
    labels.findLast((one, place) => place < labels.length - 1 && one.length > 3) ?? labels[0] ?? email;
  return label.charAt(0).toUpperCase() + label.slice(1);
}

/**
 * Without a chosen group of people the event goes to the whole organization. It carries only its
 * type, never the code.
 */
function tellOfCodes(organizationId: string, mailboxId: string): void {
  const people = chosenPeople(mailboxId);
  emit(people ? { membershipIds: people } : { organizationId }, { type: 'codes' });
}

/** A condition on the table `oneTimeCodes`. */
const visibleCodes = (member: Member): Sql =>
  member.permissions.includes('ticket.view')
    ? sql`organizationId = ${member.organizationId} and mailboxId not in ${anyOf(hiddenMailboxes(member))}`
    : sql`false`;

const code = recordOf<{ organizationId: string; mailboxId: string; ticketMessageId: string }>(
  sql`oneTimeCodes`,
  visibleCodes,
  'This code is not here any more.',
);

/**
 * Each route answers with the member's list from codesFor. The two that change something read it
 * inside the same write, so it already shows the change.
 */
export const codeRoutes = [
  route('GET', '/codes', { can: 'ticket.view' }, ({ member }) => codesFor(member)),
  route(
    'POST',
    '/codes/:code/clear',
    { can: 'everyone', sees: { code }, body: clearCodeRule },
    ({ member, code, body }) =>
      write(() => {
        // Clearing hides the code for this member alone, and doing it twice changes nothing.
        run(sql`insert into clearedCodes values (${code.id}, ${member.membershipId}) on conflict do nothing`);
        // It is gone for the whole team then, so it takes somebody who works with tickets.
        if (member.permissions.includes('ticket.work') && (body.erase ?? erasesOnClear(member))) {
          // An explicit body.erase decides, so false keeps the e-mail even if the member's
          // preference is to erase; the preference counts only when the request leaves it out.
          tellOfEnd('email', { ticketMessageId: code.ticketMessageId });
          tellOfCodes(code.organizationId, code.mailboxId);
        }
        return codesFor(member);
      }),
  ),
  route('PUT', '/codes/prefs', { can: 'ticket.work', body: codePrefsRule }, ({ member, body }) =>
    write(() => {
      run(
        sql`insert into codePreferences values (${member.membershipId}, ${body.eraseOnClear})
            on conflict do update set eraseOnClear = excluded.eraseOnClear`,
      );
      return codesFor(member);
    }),
  ),
];

/** The newest first. */
function codesFor(member: Member): OneTimeCodes {
  // A code counts as replaced once the same sender has a later row in the same mailbox: of rows 5
  // and 8, 5 is replaced. The newer row counts even if this member has cleared it.
  const rows = all<Omit<OneTimeCode, 'replaced'> & { replaced: number }>(
    sql`select id, company, code, sender, expiresAt,
          exists (select 1 from oneTimeCodes as newer
            where newer.mailboxId = codes.mailboxId and newer.sender = codes.sender and newer.rowid > codes.rowid) as replaced
        from oneTimeCodes as codes
        where ${visibleCodes(member)} and expiresAt > ${now()} and not exists
          (select 1 from clearedCodes where codeId = codes.id and membershipId = ${member.membershipId})
        order by codes.rowid desc`,
  );
  return {
    codes: rows.map((row) => ({ ...row, replaced: row.replaced === 1 })),
    eraseOnClear: erasesOnClear(member),
  };
}

/**
 * A member who has never chosen has no row, which means false.
 */
const erasesOnClear = ({ membershipId }: Member): boolean =>
  get(sql`select 1 from codePreferences where membershipId = ${membershipId} and eraseOnClear`) !== undefined;
