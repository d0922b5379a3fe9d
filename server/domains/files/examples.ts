/*
 * Makes a file that the given test person uploaded and hands out its id for the routes that have a
 * file or an upload in their path.
 */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import { announceFile } from '#server/core/files.ts';
import type { Examples, TestPerson } from '#server/core/testing.ts';

function makeFile({ organizationId, membershipId: uploadedById }: TestPerson): string {
  const id = randomUUID();
  // Both rows share id and organization, because reading joins them on these two.
  write(() => {
    announceFile(id, { organizationId, name: 'plan.pdf', size: 5 });
    insert('fileRecords', { id, organizationId, uploadedById });
  });
  return id;
}

export const examples: Examples = {
  own: {
    '/files/:file': makeFile,
    '/presentations/file/:file': makeFile,
    '/file-arrivals/:upload': makeFile,
    '/temp-links/:upload': makeFile,
  },
};
