/** What Halvo Varno asks Halvo Time for. */
import { createHash, randomBytes } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { TIME_KEY_PREFIX } from '#shared/vocabulary/time-tracker.ts';
import { needOrganization, peopleOf } from './organizations.ts';

/**
 * What has to be remembered between the consent page and the exchange of the code, so that connect
 * can compare both values with what the caller sends.
 */
type Visit = { organizationId: string; challenge: string; redirectUri: string };

const codes = oneTimeValues<Visit>(60_000);

/**
 * A missing parameter is kept as an empty string. Such a challenge can never be met, since the
 * digest that connect computes is always 43 characters long.
 */
export const codeFor = (organizationId: string, visit: URLSearchParams): string =>
  codes.keep({
    organizationId,
    challenge: visit.get('code_challenge') ?? '',
    redirectUri: visit.get('redirect_uri') ?? '',
  });

export async function answerInPlace(request: Request): Promise<Response> {
  const { origin, pathname } = new URL(request.url);
  // This comes before the key is read, because a caller that is still connecting has no key yet.
  if (pathname.endsWith('/api/connections')) return connect((await request.json()) as Redeemed);
  const key = request.headers.get('authorization')?.replace('Bearer ', '') ?? '';
  const link = get<{ organizationId: string }>(
    sql`select organizationId from standInTimeLinks where keyHash = ${hashOf(key)}`,
  );
  if (!link) return Response.json({ error: 'not_connected' }, { status: 401 });
  const organization = needOrganization(link.organizationId);
  // Any other path with a known key falls through to the description of the connection below.
  if (pathname.endsWith('/presence')) {
    return Response.json({ version: 1, at: now(), people: peopleOf(organization.id) });
  }
  const clockUrl = new URL(`/halvo-time/${organization.id}/clock`, origin).href;
  return Response.json({
    version: 1,
    product: 'halvo-time',
    vavado: organization,
    features: ['presence'],
    clockUrl,
  });
}

type Redeemed = { code: string; code_verifier: string; redirect_uri: string };

/**
 * The verifier is hashed with SHA-256 and must give the challenge that came with the visit, and
 * the redirect address must be the same text as then. An unknown code leaves visit undefined,
 * which fails the first comparison and gets the same 400 as a wrong verifier.
 */
function connect({ code, code_verifier: verifier, redirect_uri }: Redeemed): Response {
  const visit = codes.take(code);
  const challenge = createHash('sha256').update(verifier).digest('base64url');
  if (visit?.challenge !== challenge || visit.redirectUri !== redirect_uri) {
    return Response.json({ error: 'invalid_grant' }, { status: 400 });
  }
  // The key itself leaves in this answer alone, while the table keeps its hash. Connecting again
  // adds a link and does not end the earlier ones.
  const key = `${TIME_KEY_PREFIX}${randomBytes(16).toString('hex')}_${newKey()}`;
  const { id, name } = needOrganization(visit.organizationId);
  write(() => insert('standInTimeLinks', { keyHash: hashOf(key), organizationId: id, at: now() }));
  return Response.json({ version: 1, key, vavado: { id, name } });
}
