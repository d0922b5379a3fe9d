/** Links under which anybody can download one large file, until their time is over. */
import { randomBytes } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, type Sql, sql, update, write } from '#server/core/database.ts';
import { fileAnswer, removeFile, type StoredFile } from '#server/core/files.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { openRoute } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import type { PublicLink, TempLink } from '#shared/records/files.ts';

const MOST_DOWNLOADS = 100;

export const tempLinkRoutes = [
  openRoute('GET', '/api/link/:key', (_, { key }): PublicLink => {
    const [row] = rowsWhere(sql`key = ${key}`);
    if (!row) throw notFound('This link does not lead anywhere.');
    return asPublic(row);
  }),
  openRoute('GET', '/link/:key/download', async (request, { key }) => {
    const file = get<StoredFile>(
      sql`select files.* from tempLinks join files using (id) where key = ${key} and expiresAt > ${now()}`,
    );
    const answer = file && (await fileAnswer(request, file));
    // The page tells what became of it.
    return answer && mayDownload(request, key, file.size, answer)
      ? answer
      : Response.redirect(new URL(`/link/${encodeURIComponent(key)}`, request.url), 303);
  }),
];

/**
 * Players and download programs fetch a file in parts. Its beginning counts as a download; the other parts belong to that one, until
 * they are more than the downloads so far could need.
 */
function mayDownload({ method }: Request, key: string, size: number, { status, headers }: Response): boolean {
  const isPart = status === 206 && !headers.get('content-range')?.startsWith('bytes 0-');
  if (method !== 'GET' || (status !== 200 && status !== 206)) return true;
  return write(() => {
    const before = get<{ downloads: number; partBytes: number }>(
      sql`select downloads, partBytes from tempLinks where key = ${key}`,
    );
    if (!before) return false;
    const partBytes = before.partBytes + (isPart ? Number(headers.get('content-length')) : 0);
    const downloads = isPart ? Math.max(before.downloads, Math.ceil(partBytes / size)) : before.downloads + 1;
    if (downloads > MOST_DOWNLOADS) return false;
    update('tempLinks', { downloads, partBytes }, sql`key = ${key}`);
    return true;
  });
}

type Row = {
  id: string;
  key: string;
  name: string;
  size: number;
  createdById: string | null;
  expiresAt: string | null;
  downloads: number;
  /** Null once all of it is here. */
  received: number | null;
  failed: number | null;
};

const rowsWhere = (condition: Sql) =>
  all<Row>(
    sql`select tempLinks.*, received, failed or quiet as failed from tempLinks left join fileArrivals on fileId = id where ${condition}`,
  );

function asPublic(row: Row): PublicLink {
  const { key, name, size, expiresAt, downloads } = row;
  return {
    name,
    size,
    state: stateOf(row),
    received: row.received ?? size,
    url: `${settings.url}/link/${key}`,
    expiresAt,
    downloads,
    maxDownloads: MOST_DOWNLOADS,
  };
}

function stateOf({ received, failed, expiresAt, downloads }: Row): TempLink['state'] {
  if (received !== null) return failed ? 'failed' : 'arriving';
  return expiresAt !== null && expiresAt > now() && downloads < MOST_DOWNLOADS ? 'ready' : 'expired';
}

/** The links as one person sees them, by their ids. */
export function linkInfos(reader: Member, linkIds: readonly string[]): Map<string, TempLink> {
  if (linkIds.length === 0) return new Map();
  return new Map(
    rowsWhere(sql`id in ${anyOf(linkIds)}`).map((row) => [
      row.id,
      { id: row.id, ...asPublic(row), canDelete: row.createdById === reader.membershipId },
    ]),
  );
}

export function linkInfo(reader: Member, id: string): TempLink {
  const link = linkInfos(reader, [id]).get(id);
  if (!link) throw notFound('This link is not here any more.');
  return link;
}

/** Part of every request that names links: people send their own. */
export function needLinks({ membershipId }: Member, linkIds: readonly string[]): void {
  const own = rowsWhere(sql`id in ${anyOf(linkIds)} and createdById = ${membershipId}`);
  if (own.length === new Set(linkIds).size && own.every((row) => stateOf(row) !== 'expired')) return;
  throw new Refusal(422, 'no_link', 'A link is not here any more. Attach the file again.', ['linkIds']);
}

/** Part of a write: a link whose file is on its way. */
export function addLink({ membershipId }: Member, { id, organizationId, name, size }: StoredFile): void {
  const key = randomBytes(24).toString('base64url');
  insert('tempLinks', { id, organizationId, createdById: membershipId, key, name, size });
}

/** Part of a write: the file is here, so the link's time begins. */
export function openLink(id: string, minutes: number): void {
  update('tempLinks', { minutes, expiresAt: now() }, sql`id = ${id}`);
  renewLinks([id], now());
}

/** Part of a write: until a message goes with the link, its sender may think again. */
export function changeLifetime(id: string, minutes: number): void {
  if (get(sql`select 1 from tempLinks where id = ${id} and messageId is null`)) openLink(id, minutes);
}

/** Part of a write: the links go with a message. Their time begins when it does. */
export function carryLinks(linkIds: readonly string[], messageId: string): void {
  run(sql`update tempLinks set messageId = ${messageId} where id in ${anyOf(linkIds)}`);
  renewLinks(linkIds, now());
}

/** Part of a write: gives links that are open their whole time again, from `from` on. */
export function renewLinks(linkIds: readonly string[], from: string): void {
  const open = all<{ id: string; minutes: number }>(
    sql`select id, minutes from tempLinks where id in ${anyOf(linkIds)} and expiresAt is not null`,
  );
  for (const { id, minutes } of open) {
    const expiresAt = new Date(Date.parse(from) + minutes * 60_000).toISOString();
    update('tempLinks', { expiresAt }, sql`id = ${id}`);
    schedule(removeExpired, expiresAt, { id });
  }
}

/** Part of the write in which somebody deletes the organization: nobody gets the files any more. */
export function closeLinksOf(organizationId: string): void {
  update('tempLinks', { expiresAt: now() }, sql`organizationId = ${organizationId}`);
}

const removeExpired = dueJob('remove-expired-link', ({ id }: { id: string }) => {
  const link = get<{ expiresAt: string }>(sql`select expiresAt from tempLinks where id = ${id}`);
  // It may have been renewed.
  if (link && link.expiresAt <= now()) expireLink(id);
});

/** Part of a write: the message that brought them is gone. A forward only shows them, and takes none along. */
export function expireLinksOf(messageId: string): void {
  const links = all<{ id: string }>(sql`select id from tempLinks where messageId = ${messageId}`);
  for (const { id } of links) expireLink(id);
}

/** Part of a write: deletes the file. A message that came with the link goes on saying that there was one. */
export function expireLink(id: string): void {
  removeFile(id);
  update('tempLinks', { expiresAt: now() }, sql`id = ${id}`);
  // Nobody ever saw one that went with nothing.
  if (run(sql`delete from tempLinks where id = ${id} and messageId is null`)) return;
  for (const [, tell] of fromAreas('tellOfFile')) tell(id, 'over');
}
