/**
 * A phone hears of every organization its person belongs to. The one at work here it reaches with the session it holds; for
 * each other one the server gives it a push session, which lets it do little more than that.
 */
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { createStore } from '#web/foundation/store.ts';
import { quietly, VarnoShared } from '../native-plugins.ts';
import { hasArrived, sendToServer } from '../phone-fetch.ts';
import { forgetSecret, keepSecret, readSecret } from '../secrets.ts';
import { heldToken } from '../session.ts';
import { readMe } from '../tell-phone.ts';

const KEY = 'varno.push-sessions';

/** By the id of the organization. */
export type PushSessions = Readonly<Record<string, { token: string; name: string }>>;

const NONE: PushSessions = {};
export const pushSessions = createStore(NONE);

/** Those of the last start, until they are renewed. */
export async function loadPushSessions(): Promise<PushSessions> {
  if (pushSessions.get() !== NONE) return pushSessions.get();
  const token = heldToken();
  const kept = await readSecret(KEY).catch(() => null);
  const isStillNeeded = typeof kept === 'string' && pushSessions.get() === NONE && heldToken() === token;
  if (isStillNeeded) pushSessions.set(keptRecord<PushSessions>(kept) as PushSessions);
  return pushSessions.get();
}

export const pushSessionToken = (organizationId: string): string | undefined =>
  pushSessions.get()[organizationId]?.token;

export async function forgetPushSessions(): Promise<void> {
  pushSessions.set(NONE);
  await Promise.all([quietly(forgetSecret(KEY)), quietly(VarnoShared.setVavados({ vavados: NONE }))]);
}

/**
 * Registers the phone with every other organization. `register` answers the status, 0 without an answer. Answers whether all
 * of them know it now.
 */
export async function renewPushSessions(register: (token: string) => Promise<number>): Promise<boolean> {
  const holder = heldToken();
  const known = await loadPushSessions();
  const me = await readMe();
  if (!me) return false;
  const others = me.organizations.filter(({ id }) => id !== me.organization?.id);
  const renewed: [string, { token: string; name: string }][] = [];
  let failed = 0;
  for (const { id, name } of others) {
    // A phone should not ask for everything at once.
    const { token, isRegistered } = await registerWith(id, known[id]?.token, register);
    if (!isRegistered) failed += 1;
    if (token) renewed.push([id, { token, name }]);
  }
  // Somebody else may have signed in meanwhile, or nobody is any more.
  if (heldToken() !== holder) return false;
  const now = Object.fromEntries(renewed);
  pushSessions.set(now);
  await Promise.all([
    quietly(keepSecret(KEY, JSON.stringify(now))),
    quietly(VarnoShared.setVavados({ vavados: now })),
  ]);
  return failed === 0;
}

type Registered = { token?: string | undefined; isRegistered: boolean };

async function registerWith(
  organizationId: string,
  known: string | undefined,
  register: (token: string) => Promise<number>,
): Promise<Registered> {
  const isOk = (status: number) => status >= 200 && status < 300;
  if (known) {
    const status = await register(known);
    // What the server does not know any more is asked for anew.
    if (status !== 401) return { token: known, isRegistered: isOk(status) };
  }
  const token = await askForSession(organizationId);
  const isRegistered = token !== undefined && isOk(await register(token));
  return { token: isRegistered ? token : undefined, isRegistered };
}

async function askForSession(organizationId: string): Promise<string | undefined> {
  const sent = sendToServer('/me/push-sessions', { method: 'POST', body: { organizationId } });
  if (!(await hasArrived(sent))) return undefined;
  const { access_token } = (await (await sent).json()) as { access_token?: string };
  return access_token;
}
