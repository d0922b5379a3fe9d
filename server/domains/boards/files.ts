/** Pictures and files that lie on boards. */
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import { fileAnswer, type StoredFile } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { pictureOf } from '#server/domains/files/public/records.ts';

/** Every member may open every board of the organization. */
export const readableBoardFiles = ({ organizationId }: Member): Sql =>
  sql`exists (select 1 from boards where boards.id = placeId and boards.organizationId = ${organizationId})`;

/** Only what was put on this board, whatever an item on it says. */
export async function boardPicture(request: Request, boardId: string, fileId: string): Promise<Response> {
  const file = get<StoredFile>(
    sql`select files.* from files where id = ${fileId} and exists
          (select 1 from fileCarriers where fileId = files.id and area = 'boards' and placeId = ${boardId})`,
  );
  const picture = file && (await pictureOf(file, 'view'));
  if (!picture) throw notFound('There is no picture of this file.');
  return fileAnswer(request, picture, picture.name.endsWith('.jpeg') ? 'image/jpeg' : 'image/webp');
}
