/*
 * Makes a presentation of the person's own for the route parameter: one write announces a small
 * file, inserts its record with them as uploader, starts the presentation with it and answers its
 * id.
 */
import { insert, write } from '#server/core/database.ts';
import { announceFile } from '#server/core/files.ts';
import type { Examples } from '#server/core/testing.ts';
import { startPresentation } from './presentations.ts';

export const examples: Examples = {
  own: {
    '/presentations/:presentation': (person) =>
      write(() => {
        const { organizationId, membershipId: uploadedById } = person;
        const file = { id: crypto.randomUUID(), name: 'plan.pdf' };
        announceFile(file.id, { organizationId, name: file.name, size: 5 });
        insert('fileRecords', { id: file.id, organizationId, uploadedById });
        return startPresentation(person, file).id;
      }),
  },
};
