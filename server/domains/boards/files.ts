/**
 * Pictures that lie on boards, and the files from which cards with numbers were made. A picture is carried by its item;
 * such a file by itself, since it comes before its card, and stays for those who take back a change of it.
 */
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql, write } from '#server/core/database.ts';
import { fileAnswer, type StoredFile } from '#server/core/files.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { addFile, pictureOf } from '#server/domains/files/public/records.ts';
import { needStorage } from '#server/domains/files/public/storage.ts';
import { boardRights } from '#shared/boards/rights.ts';
import type { BoardUpload } from '#shared/records/boards.ts';
import { kindFromName, MAX_FILE_BYTES } from '#shared/vocabulary/files.ts';
import { boardRecord, boardRow, isOfTeam, itemsWhere, seesNumbers, visibleBoards } from './boards.ts';
import type { OnBoard } from './people.ts';

const isReport = sql`fileCarriers.carrierId = fileCarriers.fileId`;

/** Who sees which numbers is decided on the board, so reports are read there alone. */
export const readableBoardFiles = (member: Member): Sql =>
  sql`not ${isReport} and exists (select 1 from boards where boards.id = placeId and ${visibleBoards(member)})`;

/** A report that another program has exported, for a card with its numbers. */
export async function addReport(person: OnBoard, request: Request, name: string): Promise<BoardUpload> {
  const { boardId, organizationId, membershipId: uploadedById } = person;
  const { canEdit } = boardRights({ board: boardRecord(boardRow(boardId), null), me: person });
  if (!canEdit || !uploadedById) throw forbidden('You cannot do that on this board.');
  needStorage(person);
  const file = await addFile(uploadOf(request, MAX_FILE_BYTES), { organizationId, name, uploadedById });
  write(() => {
    // The board may have gone while the file came.
    boardRow(boardId);
    carryFiles([file.id], { area: 'boards', placeId: boardId, id: file.id });
  });
  return { fileId: file.id, name: file.name };
}

/** Only what was put on this board, whatever an item on it says. */
export async function boardFile(request: Request, reader: OnBoard, fileId: string): Promise<Response> {
  const { boardId } = reader;
  const file = get<StoredFile & { isReport: number }>(
    sql`select files.*, ${isReport} as isReport from files join fileCarriers on fileId = files.id
        where files.id = ${fileId} and area = 'boards' and placeId = ${boardId}`,
  );
  if (file?.isReport) {
    const cards = itemsWhere(
      boardId,
      sql`kind = 'report' and not deleted and item ->> '$.data.fileId' = ${fileId}`,
    );
    const { reportsVisibility } = boardRow(boardId);
    const isPdf = kindFromName(file.name) === 'pdf';
    // A PDF is the card. A workbook holds more than its card shows, and that is not for visitors.
    const isShown = isPdf || isOfTeam(reader);
    if (!isShown || !cards.some((card) => seesNumbers(reader, card, reportsVisibility))) throw notFound();
    return fileAnswer(request, file, isPdf ? 'application/pdf' : undefined);
  }
  const picture = file && (await pictureOf(file, 'view'));
  if (!picture) throw notFound('There is no picture of this file.');
  return fileAnswer(request, picture, picture.name.endsWith('.jpeg') ? 'image/jpeg' : 'image/webp');
}
