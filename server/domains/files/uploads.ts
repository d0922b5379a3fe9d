/** The requests of uploads in pieces. Files and temporary links come the same way and end differently. */
import type { Member } from '#server/core/accounts.ts';
import { sql, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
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
import { addRecord, fileInfo, prepareToShow } from './public/records.ts';
import { addLink, changeLifetime, expireLink, linkInfo, openLink } from './public/temp-links.ts';

/** Uploads belong to whoever began them. */
const ownUpload = recordOf(
  sql`(select id, uploadedById as ownerId from fileRecords union all select id, createdById from tempLinks)`,
  ({ membershipId }) => sql`ownerId = ${membershipId}`,
  'This upload was stopped.',
);

/**
 * Guests may use these routes too. What parts one member's uploads from another's is ownUpload,
 * whose condition compares ownerId with the membership that asks, so every route with an :upload
 * in its path has to take it along.
 */
const onUpload = { can: 'everyone', guests: true, sees: { upload: ownUpload } } as const;

/**
 * Both kinds take pieces in the same way, because ownUpload finds an id in either table and
 * continueArrival needs nothing but the id. The kind only changes the path.
 */
const pieceRoute = (kind: 'file-arrivals' | 'temp-links') =>
  route(
    'PUT',
    `/${kind}/:upload/pieces/:number` as const,
    { ...onUpload, sees: { upload: ownUpload, number: Number }, headers: pieceHeaders },
    ({ member, upload, number, headers, request }) => {
      // The hash comes in a header of its own, since the request itself is handed on to
      // continueArrival to be read there.
      const piece = { number, sha256: headers['x-piece-sha256'] };
      return continueArrival(member, upload.id, piece, request);
    },
  );

/**
 * Both families follow the same course: a POST begins the arrival and answers with its id and
 * pieces, PUTs bring the pieces, and a last POST finishes it. GET answers in the same shape as the
 * beginning, so a sender that was interrupted can learn what was received and go on.
 */
export const uploadRoutes = [
  route(
    'POST',
    '/file-arrivals',
    { can: 'everyone', guests: true, headers: fileArrivalHeaders },
    async ({ member, headers, request }) => {
      const { membershipId: uploadedById } = member;
      // What beginArrival makes of the file is left to this callback: a file record here, a link
      // in the route for temporary links.
      const id = await beginArrival(member, request, headers, (file) => addRecord(file, uploadedById));
      return fileArrival(id);
    },
  ),
  pieceRoute('file-arrivals'),
  route('GET', '/file-arrivals/:upload', onUpload, ({ upload }) => fileArrival(upload.id)),
  route('POST', '/file-arrivals/:upload/finish', onUpload, async ({ upload }) => {
    // Stays false unless finishArrival runs the callback, so a finish without it neither prepares
    // nor tells again, but still answers with the file. The flag is read right after the call, so
    // the callback must have run by then.
    let isNew = false;
    finishArrival(upload.id, () => {
      isNew = true;
    });
    // Pages read the message again when they hear that the file is there, so what it is shown with comes first.
    if (isNew) await prepareToShow(upload.id).finally(() => tellOfArrival(upload.id, 'ready'));
    // Reached only when preparing went well. The pages are told in either case, but an error still
    // goes on to whoever asked.
    return fileInfo(upload.id);
  }),
  route('DELETE', '/file-arrivals/:upload', onUpload, ({ upload }) => {
    // A whole upload and an unfinished one end by different functions. Asking which it is and
    // acting on it belong in the same write.
    write(() => (arrivalOf(upload.id).isWhole ? removeFreeFiles([upload.id]) : giveUpArrival(upload.id)));
  }),

  route(
    'POST',
    '/temp-links',
    { can: 'everyone', guests: true, headers: tempLinkHeaders },
    async ({ member, headers, request }) => {
      const id = await beginArrival(member, request, headers, (file) => addLink(member, file));
      return linkArrival(member, id);
    },
  ),
  pieceRoute('temp-links'),
  route('GET', '/temp-links/:upload', onUpload, ({ member, upload }) => linkArrival(member, upload.id)),
  route(
    'POST',
    '/temp-links/:upload/finish',
    { ...onUpload, body: finishTempLinkRule },
    ({ member, upload, body }) => {
      let isNew = false;
      finishArrival(upload.id, () => {
        isNew = true;
        openLink(upload.id, body.minutes);
        tellOfArrival(upload.id, 'ready');
      });
      // Finishing again sets a new lifetime instead of opening the link twice: with 60 minutes
      // first and 120 later, openLink gets the 60 and changeLifetime the 120.
      if (!isNew) write(() => changeLifetime(upload.id, body.minutes));
      return linkInfo(member, upload.id);
    },
  ),
  route('DELETE', '/temp-links/:upload', onUpload, ({ upload }) => {
    // Unlike a whole file, which is handed to removeFreeFiles, a whole link is expired.
    write(() => (arrivalOf(upload.id).isWhole ? expireLink(upload.id) : giveUpArrival(upload.id)));
  }),
];

/**
 * The routes above use this const only when a request comes, long after it was set. Calling it
 * while the module loads would throw.
 */
const fileArrival = (id: string): FileArrival => {
  const { pieces, received } = arrivalOf(id);
  return { file: fileInfo(id), pieces, received };
};

/**
 * Takes the member as well, because linkInfo describes a link for the one who asks.
 */
const linkArrival = (member: Member, id: string): LinkArrival => {
  const { pieces, received } = arrivalOf(id);
  return { link: linkInfo(member, id), pieces, received };
};
