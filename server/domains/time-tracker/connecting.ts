/**
 * The link that tells who is on the clock. An Owner or Administrator allows it on a page of Halvo Time, which sends them back
 * with a code; for that code Halvo Time gives the key of the link.
 */
import { createHash, randomBytes } from 'node:crypto';
import { accountOfToken, type Member, memberOf } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { Refusal } from '#server/core/refusal.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { openRoute, route, sessionToken } from '#server/core/routes.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import type { TimeSuiteLink } from '#shared/records/time-tracker.ts';
import { timeConnectResultRule, timeLinkInfoRule } from '#shared/rules/time-tracker.ts';
import type { TimeConnectError } from '#shared/vocabulary/time-tracker.ts';
import { askHalvoTime, consentPage, isOffered, TimeError } from './halvo-time.ts';

/**
 * Serves both as the route and as the end of the redirect address, so the two cannot drift apart.
 */
const RETURN_PATH = '/app/halvo-time-connect';

/**
 * Kept here while the person is away at the consent page. `redirectUri` is stored because the
 * exchange must repeat the very address that the consent was asked with.
 */
type Visit = { membershipId: string; verifier: string; redirectUri: string };

const visits = oneTimeValues<Visit>(10 * 60_000);

/**
 * Either a key and no end, or an end and no key. `noteEnd` sets both columns in one update to keep
 * it so.
 */
type Link = {
  organizationId: string;
  vavadoName: string;
  clockUrl: string;
  connectedAt: string;
} & ({ sealedKey: string; endedAt: null } | { sealedKey: null; endedAt: string });

/**
 * Also gives a link that has ended; whoever needs a working one looks at `endedAt` or goes through
 * `keyOf`.
 */
export const linkOf = (organizationId: string): Link | undefined =>
  get(sql`select * from timeLinks where organizationId = ${organizationId}`);

/** Part of a write. */
const tellOf = (organizationId: string) => emit({ organizationId }, { type: 'settings' });

const managed = { can: 'varno.manage' } as const;

/** `readAnew`: takes in what a new link tells. */
export const connectingRoutes = (readAnew: (organizationId: string) => Promise<void>) => [
  route('GET', '/time-suite', managed, ({ member }): TimeSuiteLink => {
    const link = linkOf(member.organizationId);
    // Without a row, `endedAt` is undefined and not null, so `connected` is false. An ended link
    // is not connected either, but still tells its name and when it ended.
    return {
      connected: link?.endedAt === null,
      vavadoName: link?.vavadoName || null,
      connectedAt: link?.connectedAt ?? null,
      endedAt: link?.endedAt ?? null,
    };
  }),
  route('POST', '/time-suite/start', managed, ({ member, request }) => {
    if (!isOffered()) {
      throw new Refusal(409, 'not_set_up', 'Halvo Time is not set up on Halvo Varno yet.');
    }
    return { url: askForConsent(member, request) };
  }),
  route('DELETE', '/time-suite', managed, ({ member: { organizationId } }) =>
    write(() => {
      // A reading of presence that is under way compares the key again afterwards, finds none and
      // drops its answer.
      run(sql`delete from timeLinks where organizationId = ${organizationId}`);
      tellOf(organizationId);
    }),
  ),
  openRoute('GET', RETURN_PATH, async (request) => {
    // An open route brings no member along, so the person is worked out from the session here, and
    // somebody signed out is sent on with a reason.
    const account = accountOfToken(sessionToken(request) ?? '');
    const member = account && memberOf(account);
    const problem = await finish(member, new URL(request.url).searchParams);
    // Waits for the first reading, so that the page can show who is on the clock at once.
    // `readPresence` catches a failed request itself, and the person is still sent back.
    if (!problem && member) await readAnew(member.organizationId);
    const told = problem ? `halvo_time_error=${problem}` : 'halvo_time=connected';
    return new Response(null, {
      status: 303,
      headers: { location: `/app/integrations?${told}`, 'cache-control': 'no-store' },
    });
  }),
];

function askForConsent({ membershipId, organizationId }: Member, request: Request): string {
  // At this computer, people know the server by several names, and only one of them has their session.
  const home = isFromHere(request) ? new URL(request.url).origin : settings.url;
  // 32 bytes become 43 characters, the shortest length that PKCE allows. The browser carries just
  // the hash; the verifier itself goes from server to server in `connect`.
  const verifier = randomBytes(32).toString('base64url');
  const redirectUri = home + RETURN_PATH;
  const organization = get<{ name: string }>(
    sql`select name from organizations where id = ${organizationId}`,
  );
  const query = new URLSearchParams({
    client_id: settings.halvoTime.id,
    redirect_uri: redirectUri,
    response_type: 'code',
    state: visits.keep({ membershipId, verifier, redirectUri }),
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    organization: organization?.name ?? '',
  });
  return `${consentPage(home)}?${query}`;
}

/** Answers why it came to nothing. */
async function finish(
  member: Member | undefined,
  answer: URLSearchParams,
): Promise<TimeConnectError | undefined> {
  // Comes before the visit is taken, so that being signed out does not use it up.
  if (!member || member.authenticatorMissing) return 'signed_out';
  const visit = visits.take(answer.get('state') ?? '');
  // Covers an unknown or outdated `state` and also one that another member started: without a
  // visit the left side is undefined and never matches.
  if (visit?.membershipId !== member.membershipId) return 'expired';
  // Asked again, because the permission may have been withdrawn since the start and the open route
  // does not check it.
  if (!member.permissions.includes('varno.manage')) return 'not_allowed';
  const code = answer.get('code');
  if (!code) return answer.get('error') === 'access_denied' ? 'denied' : 'invalid_code';
  try {
    await connect(member.organizationId, visit, code);
    return undefined;
  } catch (error) {
    console.error(error);
    // A refusal such as 400 carries its status and blames the code. For 429, 503 or no answer,
    // `askHalvoTime` leaves the status out, which gives `unreachable`.
    return error instanceof TimeError && error.status ? 'invalid_code' : 'unreachable';
  }
}

async function connect(organizationId: string, { verifier, redirectUri }: Visit, code: string) {
  const { id, secret } = settings.halvoTime;
  const { key } = await askHalvoTime('/connections', timeConnectResultRule, {
    method: 'POST',
    body: { client_id: id, client_secret: secret, code, code_verifier: verifier, redirect_uri: redirectUri },
  });
  // Asked with the new key before anything is stored: if this fails, an earlier link stays as it
  // was.
  const { vavado, clockUrl } = await askHalvoTime('/connections/own', timeLinkInfoRule, { key });
  write(() => {
    // Replacing the whole row also clears the `endedAt` of an earlier link, since the column is
    // not named here.
    run(
      sql`insert or replace into timeLinks (organizationId, sealedKey, vavadoName, clockUrl, connectedAt)
          values (${organizationId}, ${seal(key)}, ${vavado.name}, ${clockUrl}, ${now()})`,
    );
    tellOf(organizationId);
  });
}

/** The key of a link that lasts, with what stands for it in the database. */
export function keyOf(organizationId: string): { key: string; sealedKey: string } | undefined {
  // Nothing comes back for a missing link, an ended one, or a key that cannot be unsealed. Callers
  // keep `sealedKey` to tell later whether the link is still the same.
  const sealedKey = linkOf(organizationId)?.sealedKey;
  const key = sealedKey ? unseal(sealedKey) : undefined;
  return sealedKey && key ? { key, sealedKey } : undefined;
}

/** Halvo Time does not take this key any more. Connected again meanwhile, there is another one. */
export const noteEnd = (organizationId: string, sealedKey: string): void =>
  write(() => {
    // Matching the key as well keeps a late refusal of the old key from ending a newer link.
    const isThis = sql`organizationId = ${organizationId} and sealedKey = ${sealedKey}`;
    // A second call finds the key already null, changes no row, and so neither moves `endedAt` nor
    // tells the pages again.
    if (update('timeLinks', { sealedKey: null, endedAt: now() }, isThis) > 0) tellOf(organizationId);
  });
