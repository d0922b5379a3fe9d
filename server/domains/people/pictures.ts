/** The pictures that people chose for themselves, small and written anew. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, run, type Sql, sql, write } from '#server/core/database.ts';
import { squarePicture } from '#server/core/files/pictures.ts';
import { withTemporaryFile } from '#server/core/files.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { route } from '#server/core/routes.ts';
import type { PictureVersion } from '#shared/records/people.ts';
import { PROFILE_PICTURE } from '#shared/vocabulary/nicknames.ts';

/**
 * The membership is the primary key, so each has one picture at most and a new upload replaces it.
 * The index holds all that the list of versions asks for, which spares reading the blobs. The
 * cascade acts when the membership row is deleted; leaving only sets `leftAt` and keeps the
 * picture.
 */
export const pictureTables = {
  'profile pictures': `
  create table profilePictures (
    id text primary key references memberships on delete cascade,     -- whose it is
    organizationId text not null references organizations on delete cascade,
    v text not null,
    content blob not null,                    -- a JPEG
    at text not null
  ) strict;
  create index picturesOfOrganization on profilePictures (organizationId, id, v);`,
};

/** A condition: the membership is that of somebody whom the person knows. Guests know those they share a conversation with. */
export const isKnownTo = ({ membershipId, guest }: Member, id: Sql): Sql =>
  guest
    ? sql`(${id} = ${membershipId} or ${id} in (select theirs.membershipId
        from conversationMembers as mine join conversationMembers as theirs using (conversationId)
        where mine.membershipId = ${membershipId}))`
    : sql`true`;

/**
 * The list and the single picture share this condition, so neither shows what the other hides. The
 * organization has to be checked here, because `isKnownTo` is plainly true for whoever is not a
 * guest.
 */
const knownPictures = (member: Member): Sql =>
  sql`organizationId = ${member.organizationId} and ${isKnownTo(member, sql`profilePictures.id`)}`;

const knownPicture = recordOf<{ content: Uint8Array }>(
  sql`profilePictures`,
  knownPictures,
  'There is no such picture any more.',
);

export const pictureRoutes = [
  route('GET', '/pictures', { guests: true }, ({ member }) => ({
    data: all<PictureVersion>(
      sql`select id as membershipId, v from profilePictures where ${knownPictures(member)}`,
    ),
  })),
  route(
    'GET',
    '/pictures/:picture',
    { guests: true, sees: { picture: knownPicture } },
    ({ picture }) =>
      new Response(Buffer.from(picture.content), {
        headers: {
          'content-type': 'image/jpeg',
          // Its address changes with it.
          'cache-control': 'private, max-age=31536000, immutable',
          'x-content-type-options': 'nosniff',
        },
      }),
  ),
  route('PUT', '/me/picture', { can: 'everyone', guests: true }, async ({ member, request }) => {
    const upload = uploadOf(request, PROFILE_PICTURE.maxBytes);
    // Made before the write begins, since the callback of `write` runs without awaiting. A file
    // that cannot be turned into a picture throws here, and the former row stays as it was.
    const content = await withTemporaryFile(upload, (path) => squarePicture(path, PROFILE_PICTURE.side));
    const { membershipId, organizationId } = member;
    // New for each upload, even of the same image. Browsers may keep a picture for a year, so only
    // a different `v` in its address makes them fetch the new one; the route itself does not read
    // `v`.
    const v = randomUUID();
    write(() => {
      run(
        sql`insert into profilePictures values (${membershipId}, ${organizationId}, ${v}, ${content}, ${now()})
            on conflict do update set v = excluded.v, content = excluded.content, at = excluded.at`,
      );
      tellEveryone(organizationId);
    });
    return { membershipId, v } satisfies PictureVersion;
  }),
  route('DELETE', '/me/picture', { can: 'everyone', guests: true }, ({ member }) => {
    write(() => {
      // Without a picture this deletes nothing, and the event goes out all the same.
      run(sql`delete from profilePictures where id = ${member.membershipId}`);
      tellEveryone(member.organizationId);
    });
  }),
];

/** Guests too, who hear nothing of what the organization is told as a whole. */
function tellEveryone(organizationId: string): void {
  const people = all<{ id: string }>(sql`select id from members where organizationId = ${organizationId}`);
  // The event says neither whose picture changed nor its version. Pages have to ask for the list
  // again, and that answers each person with only those they know.
  emit({ membershipIds: people.map(({ id }) => id) }, { type: 'pictures' });
}
