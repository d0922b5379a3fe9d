/** The organization's logo, as signatures show it. It travels inside the e-mails: customers cannot fetch it from here. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { smallPicture } from '#server/core/files/pictures.ts';
import { withTemporaryFile } from '#server/core/files.ts';
import { emit } from '#server/core/live-events.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { route } from '#server/core/routes.ts';
import type { BusinessLogo } from '#shared/records/signatures.ts';
import { SIGNATURE_LOGO_BOX, SIGNATURE_LOGO_MAX_BYTES } from '#shared/vocabulary/signatures.ts';

type Logo = { id: string; type: 'png' | 'jpeg'; width: number; height: number; content: Uint8Array };

export const logoRoutes = [
  route('GET', '/organization/logo', {}, ({ member }) => {
    const logo = logoOf(member.organizationId);
    if (!logo) throw notFound('There is no logo.');
    return new Response(Buffer.from(logo.content), {
      headers: {
        'content-type': `image/${logo.type}`,
        // Its address changes with it.
        'cache-control': 'private, max-age=86400',
        'x-content-type-options': 'nosniff',
      },
    });
  }),
  route('PUT', '/organization/logo', { can: 'varno.manage' }, async ({ member, request }) => {
    const { organizationId } = member;
    const upload = uploadOf(request, SIGNATURE_LOGO_MAX_BYTES);
    const picture = await withTemporaryFile(upload, (path) => smallPicture(path, SIGNATURE_LOGO_BOX));
    if (!picture) {
      throw new Refusal(422, 'not_a_logo', 'This picture cannot be a logo. Try a smaller PNG or JPEG.');
    }
    const id = randomUUID();
    write(() => {
      endLogo(organizationId);
      insert('logos', { id, organizationId, ...picture, at: now() });
    });
    return { v: id, width: picture.width, height: picture.height } satisfies BusinessLogo;
  }),
  route('DELETE', '/organization/logo', { can: 'varno.manage' }, ({ member }) => {
    write(() => endLogo(member.organizationId));
  }),
];

/** Part of a write. The picture itself stays: an e-mail that waits may still carry it. */
function endLogo(organizationId: string): void {
  update('logos', { endedAt: now() }, sql`organizationId = ${organizationId} and endedAt is null`);
  emit({ organizationId }, { type: 'settings' });
}

export const logoOf = (organizationId: string): Logo | null =>
  get<Logo>(sql`select * from logos where organizationId = ${organizationId} and endedAt is null`) ?? null;

/** By which an e-mail's HTML names the logo that it brings. */
export const logoName = ({ id }: Pick<Logo, 'id'>): string => `logo-${id}`;

/** The logo that this HTML shows, for the e-mail to bring along. */
export function logoIn(html: string): { cid: string; type: string; content: Buffer } | undefined {
  const id = /<img src="cid:logo-([\da-f-]{36})"/.exec(html)?.[1];
  const logo = id && get<Logo>(sql`select * from logos where id = ${id}`);
  return logo
    ? { cid: logoName(logo), type: `image/${logo.type}`, content: Buffer.from(logo.content) }
    : undefined;
}
