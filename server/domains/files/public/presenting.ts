/** A file in front of everybody: documents as the PDF that this server made of them, pictures as it wrote them anew. */
import { get, sql } from '#server/core/database.ts';
import { fileAnswer, type StoredFile } from '#server/core/files.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { PRESENTABLE_PICTURE_KINDS } from '#shared/vocabulary/calls.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { needWhole } from '../arrivals.ts';
import { preparePdf } from '../copies/documents.ts';
import { copyOf } from '../copies/kept-copies.ts';
import { pictureOf } from '../copies/pictures.ts';

export { speakerNotesOf } from '../copies/speaker-notes.ts';

/** Refuses what cannot be presented, and says why. The first call for a document has its PDF made. */
export async function prepareToPresent(file: StoredFile): Promise<'ready' | 'preparing'> {
  needWhole(file);
  const kind = kindFromName(file.name);
  if (kind === 'pdf') return 'ready';
  if (!PRESENTABLE_PICTURE_KINDS.includes(kind)) {
    const { status } = await preparePdf(file);
    return status === 'ready' ? 'ready' : 'preparing';
  }
  if (await pictureOf(file, 'slide').catch(() => undefined)) return 'ready';
  throw new Refusal(422, 'not_shown', 'This picture could not be opened.');
}

/** For whoever follows. Who that is, and which file they may see, the caller has to know. */
export async function answerPresented(request: Request, fileId: string): Promise<Response> {
  const file = get<StoredFile>(sql`select * from files where id = ${fileId}`);
  if (!file) throw notFound('That file is not here any more.');
  if ((await prepareToPresent(file)) === 'preparing') {
    throw new Refusal(409, 'preparing', 'This file is being made ready.');
  }
  const picture = copyOf(fileId, 'slide');
  if (picture) {
    return fileAnswer(request, picture, kindFromName(picture.name) === 'jpeg' ? 'image/jpeg' : 'image/webp');
  }
  return fileAnswer(request, copyOf(fileId, 'pdf') ?? file, 'application/pdf');
}
