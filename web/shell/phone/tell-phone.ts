/** Tells the phone who is signed in, for what it does outside of the pages. */
import type { Me } from '#shared/records/me.ts';
import { DEFAULT_SERVER_URL as server } from '#web/foundation/build-settings.ts';
import { quietly, VarnoShared } from './native-plugins.ts';
import { phoneFetch } from './phone-fetch.ts';
import { retrying } from './retrying.ts';
import { heldToken, noteOrganization } from './session.ts';

/** Again a little later, while the server does not answer. */
export const tellPhone = retrying(async () => {
  const token = heldToken();
  const me = token ? await readMe() : null;
  if (heldToken() !== token) return true;
  const org = me?.organization?.id;
  if (token) noteOrganization(org ?? '');
  const where = { ...(me?.membership && { me: me.membership.id }), ...(org && { org }) };
  await quietly(VarnoShared.setSession({ token, server, ...where }));
  return !token || me !== null;
});

/** `token`: of another session than the one that the phone holds. Nothing without an answer. */
export async function readMe(token?: string): Promise<Me | null> {
  try {
    const headers = token ? { Authorization: `Bearer ${token}` } : undefined;
    const answer = await phoneFetch('/api/v1/me', { headers });
    return answer.ok ? ((await answer.json()) as Me) : null;
  } catch {
    return null;
  }
}
