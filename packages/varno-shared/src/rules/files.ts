import { z } from 'zod';
import { LANGUAGES } from '../languages.ts';
import {
  AI_PICTURE_BUDGET,
  DEFAULT_LINK_MINUTES,
  FILE_NAME_MAX,
  LINK_MINUTES_CHOICES,
  MAX_FILE_BYTES,
  MAX_LINK_BYTES,
} from '../vocabulary/files.ts';
import { countFromText, id, text, trimmedText } from './form.ts';

/** The name is URI-encoded, which makes it up to three times as long. */
const fileName = text(1, 600).transform((header) => {
  try {
    return decodeURIComponent(header);
  } catch {
    return header;
  }
});
const sha256 = z.string().regex(/^[0-9a-f]{64}$/);

/** The body is the whole file. */
export const uploadHeaders = z.looseObject({ 'x-file-name': fileName });

/** The body is one piece of a file. */
export const pieceHeaders = z.looseObject({ 'x-piece-sha256': sha256 });

const firstPieceHeaders = (maxBytes: number) =>
  z.looseObject({
    'x-file-name': fileName,
    'x-file-size': countFromText({ least: 1, most: maxBytes }),
    'x-piece-sha256': sha256,
  });

export const fileArrivalHeaders = firstPieceHeaders(MAX_FILE_BYTES);
export const tempLinkHeaders = firstPieceHeaders(MAX_LINK_BYTES);

export const finishTempLinkRule = z.object({
  minutes: z.literal(LINK_MINUTES_CHOICES).default(DEFAULT_LINK_MINUTES),
});

/**
 * `view`: to show in the page; `thumb`, `poster`: a small picture of it; `full`: the picture in all its detail; `c`: the
 * film as every browser plays it.
 */
const yes = z.literal('1').optional();
export const fileQuery = z.object({ view: yes, thumb: yes, full: yes, poster: yes, c: yes });
export type FileQuery = z.output<typeof fileQuery>;

export const pdfCopyRule = z.object({ fileId: id });

export const renameFileRule = z.object({ name: trimmedText(1, FILE_NAME_MAX) });

export const transcriptRule = z.object({ translateTo: z.enum(LANGUAGES).optional() });

export const nameSuggestionsRule = z.object({
  fileIds: z.array(id).min(1).max(25),
  context: z.object({
    where: z.enum(['email', 'chat']),
    subject: trimmedText(0, 300).optional(),
    place: trimmedText(0, 120).optional(),
    text: trimmedText(0, 2000).optional(),
  }),
  pictures: z
    .array(
      z.object({
        fileId: id,
        data: text(4, AI_PICTURE_BUDGET).regex(/^[A-Za-z0-9+/]+={0,2}$/),
      }),
    )
    .max(25)
    .optional(),
});
