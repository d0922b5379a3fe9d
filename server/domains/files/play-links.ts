/** Links for players on phones, which bring no token along and ask for a file part by part. */

import { nowInMs } from '#server/core/clock.ts';
import { type Route, route, sessionToken } from '#server/core/routes.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import type { PlayLink } from '#shared/records/files.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { readableFile } from './public/access.ts';

const LIFE_MS = 6 * HOUR_MS;

/** It lets in as whoever asked for it, as long as they are signed in there, and to the one file. */
type Link = { token: string; fileId: string; until: number };

export const playLinkRoute = route(
  'POST',
  '/files/:file/link',
  { can: 'everyone', guests: true, sees: { file: readableFile } },
  ({ file, request }): PlayLink => {
    const until = nowInMs() + LIFE_MS;
    const link: Link = { token: sessionToken(request) ?? '', fileId: file.id, until };
    const sealed = Buffer.from(seal(JSON.stringify(link)), 'base64').toString('base64url');
    return {
      url: `/api/v1/files/${file.id}?view=1&link=${sealed}`,
      expiresAt: new Date(until).toISOString(),
    };
  },
);

/** Also answers whoever brings such a link. */
export const alsoByLink = ({ answer, ...route }: Route): Route => ({
  ...route,
  answer: (request, path) => answer(letIn(request, path.file ?? ''), path),
});

function letIn(request: Request, fileId: string): Request {
  const sealed = new URL(request.url).searchParams.get('link');
  const text = sealed && unseal(Buffer.from(sealed, 'base64url').toString('base64'));
  const link = text ? (JSON.parse(text) as Link) : undefined;
  if (link?.fileId !== fileId || link.until < nowInMs()) return request;
  const headers = new Headers(request.headers);
  headers.set('authorization', `Bearer ${link.token}`);
  return new Request(request.url, { method: request.method, headers });
}
