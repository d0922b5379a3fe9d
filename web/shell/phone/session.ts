/**
 * Who is signed in on this phone, and where they work. One token stands for both; pages never see it. Whatever depends on
 * it follows with `onTokenChange`.
 */
import { sleep } from '#web/foundation/sleep.ts';
import { isInFront, whenInFront } from './app-state.ts';
import { quietly } from './native-plugins.ts';
import { forgetSecret, keepSecret, readSecret } from './secrets.ts';

const KEY = 'varno.session';
const MOST_TRIES = 5;
const PAUSE_MS = 300;

type Hearer = (now: string | null, before: string | null) => void;

let token: string | null = null;
let organizationId = '';
let lastWrite: Promise<unknown> = Promise.resolve();
const hearers = new Set<Hearer>();
const known = Promise.withResolvers<void>();

export const heldToken = (): string | null => token;

export const onTokenChange = (hear: Hearer): void => void hearers.add(hear);

/** The organization that the person works in; empty until the server has told. */
export const currentOrganization = (): string => organizationId;

export function noteOrganization(id: string): void {
  organizationId = id;
  if (id) known.resolve();
}

export async function whenOrganizationKnown(): Promise<string> {
  await known.promise;
  return organizationId;
}

/** Holds another token from now on, or none. Ends once the phone keeps it, or cannot. */
export async function holdToken(next: string | null): Promise<void> {
  const before = token;
  token = next;
  for (const hear of hearers) hear(next, before);
  // One write after the other, each with the token of its time: the last one stays.
  lastWrite = keepAfter(lastWrite, next);
  await lastWrite;
}

async function keepAfter(before: Promise<unknown>, next: string | null): Promise<void> {
  await before;
  await keep(next);
}

async function keep(next: string | null): Promise<void> {
  if (next === null) return quietly(forgetSecret(KEY));
  try {
    await keepSecret(KEY, next);
  } catch {
    // Locked phones keep nothing. Nobody waits for the person to come back.
    void whenInFront().then(() => (token === next ? quietly(keepSecret(KEY, next)) : undefined));
  }
  return undefined;
}

/** The token that was held last time. A phone that was only just unlocked needs a moment before it gives it. */
export async function loadToken(): Promise<void> {
  for (let tries = 0; tries < MOST_TRIES && token === null; tries += 1) {
    const found = await readSecret(KEY).then(
      (secret) => ({ secret }),
      () => null,
    );
    if (typeof found?.secret === 'string' && found.secret) token = found.secret;
    else if (found && (await isInFront())) return;
    else {
      await whenInFront();
      await sleep(PAUSE_MS);
    }
  }
}
