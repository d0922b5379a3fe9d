/** The requests of uploads in pieces. Files and temporary links come the same way and end differently. */
import type { Member } from '#server/core/accounts.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { FileArrival, LinkArrival } from '#shared/records/files.ts';
import {
  fileArrivalHeaders,
  finishTempLinkRule,
  pieceHeaders,
  tempLinkHeaders,
} from '#shared/rules/files.ts';
import {
  arrivalOf,
  beginArrival,
  continueArrival,
  finishArrival,
  giveUpArrival,
  tellOfArrival,
} from './arrivals.ts';
import { removeFreeFiles } from './public/carriers.ts';
import { fileInfo, prepareToShow } from './public/records.ts';
import { addLink, changeLifetime, expireLink, linkInfo, openLink } from './public/temp-links.ts';

const guests = true;

const pieceRoute = (kind: 'file-arrivals' | 'temp-links') =>
  route(
    'PUT',
    `/${kind}/:id/pieces/:number` as const,
    { guests, headers: pieceHeaders },
    ({ member, path, headers, request }) => {
      needOwn(member, path.id);
      const piece = { number: Number(path.number), sha256: headers['x-piece-sha256'] };
      return continueArrival(path.id, piece, request);
    },
  );

export const uploadRoutes = [
  route(
    'POST',
    '/file-arrivals',
    { guests, headers: fileArrivalHeaders },
    async ({ member, headers, request }) => {
      const { organizationId, membershipId: uploadedById } = member;
      const id = await beginArrival(member, request, headers, (file) =>
        insert('fileRecords', { id: file.id, organizationId, uploadedById }),
      );
      return fileArrival(id);
    },
  ),
  pieceRoute('file-arrivals'),
  route('GET', '/file-arrivals/:id', { guests }, ({ member, path }) => {
    needOwn(member, path.id);
    return fileArrival(path.id);
  }),
  route('POST', '/file-arrivals/:id/finish', { guests }, async ({ member, path }) => {
    needOwn(member, path.id);
    let isNew = false;
    await finishArrival(path.id, () => {
      isNew = true;
    });
    // Pages read the message again when they hear that the file is there, so what it is shown with comes first.
    if (isNew) await prepareToShow(path.id).finally(() => tellOfArrival(path.id, 'ready'));
    return fileInfo(path.id);
  }),
  route('DELETE', '/file-arrivals/:id', { guests }, ({ member, path }) => {
    needOwn(member, path.id);
    write(() => (arrivalOf(path.id).isWhole ? removeFreeFiles([path.id]) : giveUpArrival(path.id)));
  }),

  route('POST', '/temp-links', { guests, headers: tempLinkHeaders }, async ({ member, headers, request }) => {
    const id = await beginArrival(member, request, headers, (file) => addLink(member, file));
    return linkArrival(member, id);
  }),
  pieceRoute('temp-links'),
  route('GET', '/temp-links/:id', { guests }, ({ member, path }) => {
    needOwn(member, path.id);
    return linkArrival(member, path.id);
  }),
  route(
    'POST',
    '/temp-links/:id/finish',
    { guests, body: finishTempLinkRule },
    async ({ member, path, body }) => {
      needOwn(member, path.id);
      let isNew = false;
      await finishArrival(path.id, () => {
        isNew = true;
        openLink(path.id, body.minutes);
        tellOfArrival(path.id, 'ready');
      });
      if (!isNew) write(() => changeLifetime(path.id, body.minutes));
      return linkInfo(member, path.id);
    },
  ),
  route('DELETE', '/temp-links/:id', { guests }, ({ member, path }) => {
    needOwn(member, path.id);
    write(() => (arrivalOf(path.id).isWhole ? expireLink(path.id) : giveUpArrival(path.id)));
  }),
];

const fileArrival = (id: string): FileArrival => {
  const { pieces, received } = arrivalOf(id);
  return { file: fileInfo(id), pieces, received };
};

const linkArrival = (member: Member, id: string): LinkArrival => {
  const { pieces, received } = arrivalOf(id);
  return { link: linkInfo(member, id), pieces, received };
};

/** Uploads belong to whoever began them. */
function needOwn({ membershipId }: Member, id: string): void {
  const own = get(
    sql`select 1 from fileRecords where id = ${id} and uploadedById = ${membershipId}
        union all select 1 from tempLinks where id = ${id} and createdById = ${membershipId}`,
  );
  if (!own) throw notFound('This upload was stopped.');
}
