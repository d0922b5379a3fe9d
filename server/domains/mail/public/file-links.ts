/**
 * Files that are too large for their e-mail go as a link. Whoever has it can download them for a week, until the
 * last day is over everywhere; on their ticket they stay.
 */

import { randomBytes } from 'node:crypto';
import { all, get, run, type Sql, sql, update } from '#server/core/database.ts';
import { dayOverEverywhere, onDayAfter } from '#server/core/days.ts';
import { fileAnswer, type StoredFile } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { openRoute } from '#server/core/routes.ts';
import { isThisComputer, settings } from '#server/core/settings.ts';
import type { EmailFiles } from '#shared/records/mailboxes.ts';
import type { TicketMessage } from '#shared/records/messages.ts';
import { mailServer } from '../connecting/mail-servers.ts';

const LINK_DAYS = 7;

type Link = { ticketMessageId: string; key: string; expiresAt: string; withdrawn: number };
type FileLink = NonNullable<TicketMessage['fileLink']>;

export const fileLinkRoutes = [
  openRoute('GET', '/api/v1/email-files/:key', (_, { key }): EmailFiles => {
    const link = linkWith(key);
    const files = stateOf(link) === 'working' ? filesOf(link) : [];
    return {
      from: link.organization,
      expiresAt: link.expiresAt,
      files: files.map(({ id, name, size }) => ({ id, name, size })),
    };
  }),
  openRoute('GET', '/api/v1/email-files/:key/:file', (request, { key, file }) => {
    const link = linkWith(key);
    const found = stateOf(link) === 'working' && filesOf(link).find(({ id }) => id === file);
    if (!found) throw notFound('That file is not here any more.');
    return fileAnswer(request, found);
  }),
];

function linkWith(key: string): Link & { organization: string } {
  const link = get<Link & { organization: string }>(
    sql`select emailFileLinks.*, organizations.name as organization
        from emailFileLinks join ticketMessages on ticketMessages.id = ticketMessageId
          join organizations on organizations.id = organizationId
        where key = ${key}`,
  );
  if (!link) throw notFound('This link does not lead anywhere.');
  return link;
}

const filesOf = ({ ticketMessageId }: Link) =>
  all<StoredFile>(
    sql`select files.* from attachments join files on files.id = fileId
        where messageId = ${ticketMessageId} order by position`,
  );

const stateOf = ({ withdrawn, expiresAt }: Link) => {
  if (withdrawn) return 'withdrawn';
  return expiresAt.slice(0, 10) > dayOverEverywhere() ? 'working' : 'expired';
};

/** Part of a write: an e-mail that is sent again has the same link, and its time begins anew. */
export function linkToFiles(ticketMessageId: string): FileLink {
  run(
    sql`insert into emailFileLinks (ticketMessageId, key, expiresAt)
        values (${ticketMessageId}, ${randomBytes(24).toString('base64url')}, ${onDayAfter(LINK_DAYS)})
        on conflict do update set expiresAt = excluded.expiresAt`,
  );
  const link = fileLinksOf(sql`(${ticketMessageId})`).get(ticketMessageId);
  if (!link) throw new Error('The link has just been written.');
  return link;
}

/** Part of a write. Answers whether there was one. */
export function withdrawFileLink(ticketMessageId: string): boolean {
  return update('emailFileLinks', { withdrawn: true }, sql`ticketMessageId = ${ticketMessageId}`) > 0;
}

/** Part of the write in which somebody deletes the organization. */
export function withdrawFileLinksOf(organizationId: string): void {
  const isTheirs = sql`exists (select 1 from ticketMessages where id = ticketMessageId and organizationId = ${organizationId})`;
  update('emailFileLinks', { withdrawn: true }, isTheirs);
}

/** By the ids of their messages. */
export function fileLinksOf(messageIds: Sql): Map<string, FileLink> {
  const links = all<Link>(sql`select * from emailFileLinks where ticketMessageId in ${messageIds}`);
  return new Map(
    links.map((link) => {
      const state = stateOf(link);
      const url = state === 'working' ? `${settings.url}/email-files/${link.key}` : null;
      return [link.ticketMessageId, { state, url, expiresAt: link.expiresAt }];
    }),
  );
}

/** Not while only this computer reaches the server, unless the e-mail does not leave this computer either. */
export function canLinkToFiles(mailboxId: string): boolean {
  const server = mailServer(mailboxId, 'smtp');
  const isPublic = !isThisComputer(URL.parse(settings.url)?.hostname ?? 'localhost');
  return isPublic || !server || isThisComputer(server.host);
}
