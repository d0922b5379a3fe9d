/**
 * What tests start from. Unit tests ask the real routes on a database of their own, without a port:
 *
 *     const server = openTestServer();
 *     const ann = server.join(server.organization(), 'Ann', 'owner');
 *     const { status, body } = await ann.ask<Me>('GET', '/me');
 *
 * Browser tests use the makers of people and organizations below.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { apiPath } from '#shared/api-path.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { domains } from '../domains/index.ts';
import { startSession } from './accounts.ts';
import { fromNow, moveClock, now } from './clock.ts';
import { insert, openDatabase, run, sql, write } from './database.ts';
import { createApp } from './requests/app.ts';
import { settings } from './settings.ts';

export type TestPerson = {
  name: string;
  userId: string;
  membershipId: string;
  organizationId: string;
  /** Of a session in that organization. */
  token: string;
};

/** Much time passes, in which everybody goes on working and so stays signed in. */
export function passTime(ms: number): void {
  write(() => run(sql`update sessions set lastSeenAt = ${fromNow(ms)}`));
  moveClock(ms);
}

type ExampleMakers = Readonly<
  Record<string, (person: TestPerson, path: Readonly<Record<string, string>>) => string>
>;

/**
 * Records of an area for the test that asks every route (`domains/rights.test.ts`), each under the path that ends with
 * its id. A maker answers the id; `path` has what stands before it. An area gives them in its `examples.ts`.
 */
export type Examples = {
  /** Nobody but the person reaches these, whatever their role. */
  own?: ExampleMakers;
  /** Everyone on the team does. */
  team?: ExampleMakers;
};

export function makeOrganization(name = 'Test company', timezone?: string): string {
  const id = randomUUID();
  write(() => insert('organizations', { id, name, timezone, createdAt: now() }));
  return id;
}

/** Adds someone to an organization: a new person, or the one whose `userId` is given. */
export function makePerson(
  organizationId: string,
  name: string,
  role: MemberRole | 'guest' = 'staff',
  userId = makeUser(name),
): TestPerson {
  const membershipId = randomUUID();
  const guest = role === 'guest';
  write(() =>
    insert('memberships', {
      id: membershipId,
      organizationId,
      userId,
      role: guest ? 'read_only' : role,
      guest,
      createdAt: now(),
    }),
  );
  return { name, userId, membershipId, organizationId, token: startSession(userId, organizationId) };
}

export function makeUser(displayName: string): string {
  const id = randomUUID();
  // The tour would open over every page that a test opens.
  const times = { createdAt: now(), introSeenAt: now() };
  write(() => insert('users', { id, displayName, email: `${id}@test.example`, ...times }));
  return id;
}

export type Answer<Body> = { status: number; body: Body; headers: Headers };
type Ask = <Body = unknown>(method: string, path: string, body?: unknown) => Promise<Answer<Body>>;

/** Requests come from this computer, as those of its browsers do. */
const here = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };

/** `onDisk`: for what other processes do with the database. */
export function openTestServer({ onDisk = false } = {}) {
  settings.data = join(process.env.VARNO_UNIT_DATA ?? '.cache', randomUUID());
  settings.countryList = 'none';
  mkdirSync(settings.data, { recursive: true });
  openDatabase(onDisk ? join(settings.data, 'varno.db') : ':memory:', domains);
  const app = createApp(domains, 'web');

  const asking = (token: string): Ask => {
    let held = token;
    return async <Body>(method: string, path: string, body?: unknown) => {
      const response = await app.request(
        apiPath(path),
        {
          method,
          headers: { authorization: `Bearer ${held}`, 'x-ketto-request': '1' },
          body: body === undefined ? null : JSON.stringify(body),
        },
        here,
      );
      const text = await response.text();
      const answer = (text ? JSON.parse(text) : undefined) as Body;
      // As apps do with the token of another organization.
      if (response.ok && path === '/me/active-organization') {
        held = (answer as { access_token: string }).access_token;
      }
      return { status: response.status, body: answer, headers: response.headers };
    };
  };

  /**
   * Opens the page's stream; each call of the answer waits for the next event that tells more than who is online. `device`:
   * the name of the desktop app whose page it is.
   */
  const listening =
    (token: string) =>
    async (device?: string): Promise<() => Promise<LiveEvent>> => {
      const headers = { authorization: `Bearer ${token}`, ...(device && { 'x-varno-device': device }) };
      const response = await app.request('/api/v1/events', { headers }, here);
      const reader = response.body?.pipeThrough(new TextDecoderStream()).getReader();
      const next = async (): Promise<LiveEvent> => {
        const { value, done = true } = (await reader?.read()) ?? {};
        if (done) throw new Error('The stream of live events has ended.');
        const data = /^event: varno\ndata: (.+)$/m.exec(value ?? '')?.[1];
        const event = data && (JSON.parse(data) as LiveEvent);
        return event && event.type !== 'presence' ? event : next();
      };
      return next;
    };

  return {
    /** Where the clocks never change: what tests say of times holds all year. */
    organization: (name?: string, timezone = 'Atlantic/Reykjavik') => makeOrganization(name, timezone),
    /** A request of anyone, also outside of `/api/v1`. */
    fetch: (path: string, request?: RequestInit) => Promise.resolve(app.request(path, request, here)),
    /** Requests with any session's token. */
    asking,
    join: (organizationId: string, name: string, role?: MemberRole | 'guest', userId?: string) => {
      const person = makePerson(organizationId, name, role, userId);
      return { ...person, ask: asking(person.token), listen: listening(person.token) };
    },
  };
}
