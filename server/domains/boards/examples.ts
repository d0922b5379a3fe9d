/*
 * Makes what the example addresses of this domain lead to: each function returns the id that fills
 * the last parameter of its path, and gets the ones before it as its second argument.
 */
import { randomUUID } from 'node:crypto';
import { write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { linkNote } from './links.ts';
import { makeBoard } from './public/make-board.ts';

export const examples: Examples = {
  team: {
    '/boards/:board': ({ organizationId, membershipId: hostId }) =>
      makeBoard({
        organizationId,
        title: 'Plans',
        format: 'blank',
        hostId,
        pages: [{ title: '', items: () => [] }],
      }),
    '/boards/:board/links/:note': ({ organizationId }, { board = '' }) => {
      // No note is put on the board for this id.
      const id = randomUUID();
      const ticketId = makeTicket(organizationId);
      write(() => linkNote(board, id, { ticketId }));
      return id;
    },
  },
};
