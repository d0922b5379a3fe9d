/*
 * Creates, for parameters in the team pages' paths, a matching row in the given organization and
 * returns its id.
 */
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { type Examples, makePerson } from '#server/core/testing.ts';

export const examples: Examples = {
  team: {
    '/team/:colleague': ({ organizationId }) => makePerson(organizationId, 'Cleo').membershipId,
    '/pictures/:picture': ({ organizationId }) => {
      // The picture is stored under the membership's id, so one id stands for both.
      const { membershipId: id } = makePerson(organizationId, 'Cleo');
      write(() =>
        insert('profilePictures', { id, organizationId, v: '1', content: new Uint8Array([1]), at: now() }),
      );
      return id;
    },
  },
};
