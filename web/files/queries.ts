import { queryOptions } from '@tanstack/react-query';
import type { Language } from '#shared/languages.ts';
import type {
  FileArrival,
  FileInfo,
  LinkArrival,
  NameSuggestions,
  PdfCopy,
  PlayInfo,
  TempLink,
} from '#shared/records/files.ts';
import type { NoteTranscript } from '#shared/records/voice.ts';
import { splitFileName } from '#shared/vocabulary/files.ts';
import { ApiError, apiRequest, LONG_PATIENCE_MS, sendBytes, uploadFile } from '#web/foundation/api.ts';
import type { StaleOn } from '#web/foundation/live/stale-on.ts';

export const uploadWholeFile = (file: File, signal: AbortSignal) =>
  uploadFile<FileInfo>('/files', file, { 'X-File-Name': encodedFileName(file.name) }, signal);

export const renameFile = (id: string, name: string) =>
  apiRequest<FileInfo>('PATCH', `/files/${id}`, { name });

export const deleteFile = (id: string) => apiRequest('DELETE', `/files/${id}`);

/** A file has arrived, or a copy of it is there. */
const onNewsOf = (id: string): StaleOn => ({ file: ({ fileId }) => fileId === id });

export const playInfoQuery = (fileId: string) =>
  queryOptions({
    queryKey: ['varno', 'files', fileId, 'play'],
    queryFn: () => apiRequest<PlayInfo>('GET', `/files/${fileId}/play`),
    meta: { staleOn: onNewsOf(fileId) },
  });

/** What a voice note says, in writing. */
export const askForTranscript = (fileId: string, translateTo: Language) =>
  apiRequest<NoteTranscript>(
    'POST',
    `/files/${fileId}/transcript`,
    { translateTo },
    { patience: LONG_PATIENCE_MS },
  );

/** Where files go, for whoever names them. */
export type NamingContext = { where: 'chat' | 'email'; subject?: string; place?: string; text?: string };
/** `data`: a JPEG in base64. */
export type NamingPicture = { fileId: string; data: string };

/** Names come from the first words as well as from all of them. */
const beginningOf = (words = '', most: number) => words.trim().slice(0, most).toWellFormed() || undefined;

/** Asks Halvo Qimo for names. Pictures make the request longer than others may be. */
export function suggestNames(
  fileIds: readonly string[],
  context: NamingContext,
  pictures: readonly NamingPicture[],
): Promise<NameSuggestions> {
  const path = '/files/name-suggestions';
  const { where, subject, place, text } = context;
  const asked = {
    fileIds,
    context: {
      where,
      subject: beginningOf(subject, 300),
      place: beginningOf(place, 120),
      text: beginningOf(text, 2000),
    },
  };
  if (pictures.length === 0) return apiRequest('POST', path, asked, { patience: LONG_PATIENCE_MS });
  const body = new Blob([JSON.stringify({ ...asked, pictures })]);
  return sendBytes('POST', path, body, { 'X-File-Name': 'names.json' }, LONG_PATIENCE_MS);
}

const ASK_AGAIN_MS = 2000;

/** Asks for the PDF of a document until it is there. */
export const pdfCopyQuery = (fileId: string) =>
  queryOptions({
    queryKey: ['varno', 'files', fileId, 'pdf'],
    queryFn: () => apiRequest<PdfCopy>('POST', '/presentations/prepare', { fileId }),
    staleTime: Number.POSITIVE_INFINITY,
    meta: { staleOn: onNewsOf(fileId) },
    refetchInterval: ({ state: { data, error } }) => {
      // After a lost answer it goes on asking.
      const isRefused = error instanceof ApiError && error.status >= 400;
      return data?.status === 'ready' || isRefused ? false : ASK_AGAIN_MS;
    },
  });

/** The PDF that the server made of a document. */
export const pdfCopyUrl = ({ id }: Pick<FileInfo, 'id'>): string => `/api/v1/presentations/file/${id}`;

/** What comes in pieces: a file of a message, or one behind a temporary link. */
export type ArrivalPath = 'file-arrivals' | 'temp-links';
export type Arrival = Partial<FileArrival & LinkArrival> & Pick<FileArrival, 'pieces' | 'received'>;
export type Piece = { bytes: Blob; sha256: string };

export const beginArrival = (path: ArrivalPath, { name, size }: File, { bytes, sha256 }: Piece) =>
  sendBytes<Arrival>('POST', `/${path}`, bytes, {
    'X-File-Name': encodedFileName(name),
    'X-File-Size': String(size),
    'X-Piece-Sha256': sha256,
  });

export const sendPiece = (path: ArrivalPath, id: string, number: number, { bytes, sha256 }: Piece) =>
  sendBytes('PUT', `/${path}/${id}/pieces/${number}`, bytes, { 'X-Piece-Sha256': sha256 });

export const readArrival = (path: ArrivalPath, id: string) => apiRequest<Arrival>('GET', `/${path}/${id}`);

export const finishFile = (id: string) => apiRequest<FileInfo>('POST', `/file-arrivals/${id}/finish`);

/** Also gives a link that no message carries yet another lifetime. */
export const finishLink = (id: string, minutes: number) =>
  apiRequest<TempLink>('POST', `/temp-links/${id}/finish`, { minutes });

export const cancelArrival = (path: ArrivalPath, id: string, options?: { keepalive: boolean }) =>
  apiRequest('DELETE', `/${path}/${id}`, undefined, options);

const MOST_CHARACTERS = 600;

/** Most scripts need several characters for a letter; a name that becomes too long loses the end of its stem. */
export function encodedFileName(name: string): string {
  const { stem, ext } = splitFileName(name);
  const letters = Array.from(stem, encodeURIComponent);
  const room = MOST_CHARACTERS - encodeURIComponent(ext).length;
  let length = letters.join('').length;
  while (length > room) length -= letters.pop()?.length ?? length;
  return letters.join('') + encodeURIComponent(ext);
}
