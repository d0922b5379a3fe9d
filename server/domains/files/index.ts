/**
 * The files that people and e-mails bring.
 *
 * public/access.ts      who may read a file, and `needFiles` for requests that name some
 * public/records.ts     `addFile` keeps one, `fileInfos` tells of them
 * public/storage.ts     how much an organization's take, and may take
 * public/carriers.ts    what they go with: `carryFiles`, `releaseFiles`, `dropCarriers`
 * public/presenting.ts  what everybody sees while somebody presents a file
 * public/temp-links.ts  links under which anybody can download a large file for a while
 * copies/               how they are shown: pictures, films that every browser plays, PDFs of documents, tables and scans
 * public/copies.ts      the queue in which those are made, for what other areas make of files
 * arrivals.ts           large ones come in pieces; uploads.ts has the requests
 * unsent-files.ts       removes what nobody sent
 */

import { write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { fileAnswer, type InlineType, renameFile } from '#server/core/files.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { route } from '#server/core/routes.ts';
import type { PlayInfo } from '#shared/records/files.ts';
import {
  type FileQuery,
  fileQuery,
  pdfCopyRule,
  renameFileRule,
  uploadHeaders,
} from '#shared/rules/files.ts';
import { type FileKind, kindFromName, MAX_FILE_BYTES, splitFileName } from '#shared/vocabulary/files.ts';
import { listenedTo, needWhole, removeLostArrivals, tellOfArrival } from './arrivals.ts';
import { preparePdf } from './copies/documents.ts';
import { lookIntoFilm } from './copies/films.ts';
import { type CopyName, copyOf } from './copies/kept-copies.ts';
import { makingSettled, startMaking } from './copies/making.ts';
import { alsoByLink, playLinkRoute } from './play-links.ts';
import { allReadableFiles, readableFile } from './public/access.ts';
import { isCarried, removeFreeFiles } from './public/carriers.ts';
import { addFile, fileInfo, fileInfos, pictureOf, prepareDueFiles } from './public/records.ts';
import { needStorage, storageOf } from './public/storage.ts';
import { closeLinksOf, tempLinkRoutes } from './public/temp-links.ts';
import { fileTables } from './tables.ts';
import { beginRemovingUnsentFiles } from './unsent-files.ts';
import { uploadRoutes } from './uploads.ts';

/** What opens in the page as it was sent. Pictures are missing: they are shown as this server wrote them anew. */
const OPENS_AS: Partial<Record<FileKind, InlineType>> = {
  pdf: 'application/pdf',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  ogg: 'audio/ogg',
  mp4: 'video/mp4',
  mov: 'video/mp4',
};

/** What this server made itself. */
const COPY_OPENS_AS: Partial<Record<FileKind, InlineType>> = {
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  mp4: 'video/mp4',
};

export const domain: Domain = {
  name: 'file-records',
  tables: fileTables,
  start: () => {
    void Promise.all([
      removeLostArrivals(),
      prepareDueFiles((fileId) => write(() => tellOfArrival(fileId, 'ready'))),
    ]).catch(console.error);
    beginRemovingUnsentFiles();
    return startMaking();
  },
  settled: makingSettled,
  atEnd: { organization: ({ organizationId }) => closeLinksOf(organizationId) },
  exports: { Files: allReadableFiles },
  notExported: ['fileArrivals', 'filePictures', 'fileCopies', 'films', 'speakerNotes', 'tempLinks'],
  routes: [
    route(
      'POST',
      '/files',
      { can: 'everyone', guests: true, key: 'write', side: 'share', headers: uploadHeaders },
      ({ member, headers, request }) => {
        needStorage(member);
        const { organizationId, membershipId: uploadedById } = member;
        const content = listenedTo(uploadedById, uploadOf(request, MAX_FILE_BYTES));
        return addFile(content, { organizationId, name: headers['x-file-name'], uploadedById });
      },
    ),
    alsoByLink(
      route(
        'GET',
        '/files/:file',
        { guests: true, key: 'read', sees: { file: readableFile }, query: fileQuery },
        async ({ file, query, request }) => {
          needWhole(file);
          const name = copyName(query);
          const copy = name === 'full' ? await pictureOf(file, name) : name && copyOf(file.id, name);
          if (copy) return fileAnswer(request, copy, COPY_OPENS_AS[kindFromName(copy.name)]);
          if (name && name !== 'view') throw notFound('There is no such copy of this file.');
          return fileAnswer(request, file, query.view && OPENS_AS[kindFromName(file.name)]);
        },
      ),
    ),
    playLinkRoute,
    route(
      'GET',
      '/files/:file/play',
      { guests: true, sees: { file: readableFile } },
      async ({ file }): Promise<PlayInfo> => {
        needWhole(file);
        // It may be older than what makes films play, or than the program that does.
        await lookIntoFilm(file);
        const { play } = fileInfo(file.id);
        return { available: play !== undefined, play };
      },
    ),
    route('POST', '/presentations/prepare', { can: 'everyone', body: pdfCopyRule }, ({ member, body }) => {
      const file = readableFile(body.fileId, member);
      needWhole(file);
      return preparePdf(file);
    }),
    route('GET', '/presentations/file/:file', { sees: { file: readableFile } }, ({ file, request }) => {
      needWhole(file);
      const pdf = kindFromName(file.name) === 'pdf' ? file : copyOf(file.id, 'pdf');
      if (!pdf) throw notFound('This file has no pages to show yet.');
      return fileAnswer(request, pdf, 'application/pdf');
    }),
    route(
      'PATCH',
      '/files/:file',
      { can: 'everyone', guests: true, sees: { file: readableFile }, body: renameFileRule },
      ({ file, body }) =>
        write(() => {
          if (isCarried(file.id)) throw forbidden('This file was sent, so it keeps its name.');
          // People change the name, never the ending that tells programs what it is.
          const { ext } = splitFileName(file.name);
          renameFile(file.id, body.name.endsWith(ext) ? body.name : body.name + ext);
          return fileInfos([file.id]).get(file.id);
        }),
    ),
    route(
      'DELETE',
      '/files/:file',
      { can: 'everyone', guests: true, sees: { file: readableFile } },
      ({ file }) => write(() => removeFreeFiles([file.id])),
    ),
    route('GET', '/storage', { can: 'ticket.work' }, ({ member }) => storageOf(member)),
    ...uploadRoutes,
    ...tempLinkRoutes,
  ],
};

function copyName({ view, thumb, full, poster, c }: FileQuery): CopyName | undefined {
  if (thumb) return 'thumbnail';
  if (poster) return 'poster';
  if (c) return 'film';
  return view && (full ? 'full' : 'view');
}
