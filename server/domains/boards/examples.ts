import type { Examples } from '#server/core/testing.ts';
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
  },
};
