/** Takes pushes to Android phones, through Google. They are data: the app itself shows them, in the person's words. */
import { readFileSync } from 'node:fs';
import { nowInMs } from '#server/core/clock.ts';
import { askOutside } from '#server/core/outside.ts';
import { settings } from '#server/core/settings.ts';
import { standsInForGoogle, takeGooglePush } from '#server/outside/phone-push/index.ts';
import { type Push, secondsToLive } from '../push.ts';
import { signedClaims } from './signed-claims.ts';

/** The file that Google gives for a service account. */
type Account = { project_id: string; client_email: string; private_key: string; token_uri: string };

const SCOPE = 'https://www.googleapis.com/auth/firebase.messaging';
const HOUR_SECONDS = 60 * 60;

/**
 * It answers with an HTTP status, and with 200 without sending anything where there is no key and
 * standsInForGoogle is false. The key file is read anew for each push that goes out to Google.
 */
export async function pushByGoogle({ device, push }: Push): Promise<number> {
  const { key, push: address } = settings.phones.android;
  if (!key && !standsInForGoogle()) return 200;
  const { title, body, tag, preview, sound, data } = push;
  // These are spread after the push's own data, so they win where names are equal. A silent push
  // gets undefined for sound, and the filter below then leaves the field out.
  const shown = { title, body, tag, preview, sound: sound ? 'on' : undefined };
  const message = {
    token: device.token,
    // Each value has to be a text.
    data: Object.fromEntries(
      Object.entries({ ...data, ...shown }).filter(([, value]) => value !== undefined),
    ),
    android: { priority: 'HIGH', ttl: `${secondsToLive(push)}s` },
  };
  const text = JSON.stringify({ message });
  if (standsInForGoogle()) return takeGooglePush(text);
  const account = JSON.parse(readFileSync(key, 'utf8')) as Account;
  const { status } = await askOutside(`${address}/v1/projects/${account.project_id}/messages:send`, {
    method: 'POST',
    headers: { authorization: `Bearer ${await accessToken(account)}`, 'content-type': 'application/json' },
    body: text,
  });
  // A refused token is dropped, so the next push fetches another. The caller hears 503 instead of
  // 401, since the fault lies with the token and not with the phone.
  if (status === 401) access = undefined;
  return status === 401 ? 503 : status;
}

let access: { token: Promise<string>; until: number } | undefined;

/** One for all who ask while it is fetched. */
function accessToken(account: Account): Promise<string> {
  if (access && access.until > nowInMs()) return access.token;
  // It counts as good for 3600 - 300 = 3300 seconds, 55 minutes from the asking, so none is used
  // in the last minutes of its hour.
  const asked = { token: askForToken(account), until: nowInMs() + (HOUR_SECONDS - 300) * 1000 };
  // The promise is kept before it settles, so pushes that start meanwhile await the same request.
  access = asked;
  asked.token.catch(() => {
    // A failed request is not kept for the next push. The comparison spares a newer one that has
    // taken its place, and those who await the token still get the error.
    if (access === asked) access = undefined;
  });
  return asked.token;
}

/**
 * The token address serves twice: as the audience that is signed, and as the place to which the
 * signed text is posted.
 */
async function askForToken({ client_email: iss, private_key, token_uri: aud }: Account): Promise<string> {
  const iat = Math.floor(nowInMs() / 1000);
  const assertion = signedClaims('RS256', private_key, {
    iss,
    aud,
    scope: SCOPE,
    iat,
    exp: iat + HOUR_SECONDS,
  });
  const form = new URLSearchParams({
    grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
    assertion,
  });
  const answer = await askOutside(aud, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: String(form),
  });
  const { access_token } = (await answer.json()) as { access_token?: string };
  if (!answer.ok || !access_token) throw new Error(`Google gave no access for pushes (${answer.status}).`);
  return access_token;
}
