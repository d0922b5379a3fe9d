/*
 * Replaces the file names in the demo messages with the ids of real files, which it makes and
 * stores first. It has to run after the messages are written, and once: on a second run the ids
 * would be taken for names.
 */
import { all, sql, update, write } from '#server/core/database.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeDemoFile } from '#server/domains/tickets/public/demo-files.ts';

/** Makes the files that the demo messages only name so far. */
export async function addChatFiles(): Promise<void> {
  const messages = all<{
    id: string;
    conversationId: string;
    organizationId: string;
    authorId: string;
    fileIds: string;
  }>(sql`select id, conversationId, organizationId, authorId, fileIds from messages where fileIds <> '[]'`);
  await Promise.all(
    messages.map(async ({ id, conversationId, organizationId, authorId: uploadedById, fileIds }) => {
      const names = JSON.parse(fileIds) as string[];
      // The results keep the order of the names, whichever file is finished first.
      const files = await Promise.all(
        names.map(async (name) =>
          addFile([await makeDemoFile(name)], { organizationId, name, uploadedById }),
        ),
      );
      const ids = files.map((file) => file.id);
      // The slow making of files is over by now, so the write covers just the new ids and the link
      // between files and message.
      write(() => {
        update('messages', { fileIds: JSON.stringify(ids) }, sql`id = ${id}`);
        carryFiles(ids, { area: 'chat', placeId: conversationId, id });
      });
    }),
  );
}
