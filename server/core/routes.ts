/**
 * How an area answers requests. Each route names its method, its path (see `apiPath`), the permission it needs, whose
 * records its path names and the rules its input must meet; the handler gets those records and checked values, and
 * returns plain data (or a `Response`):
 *
 *     route('PUT', '/polls/:poll/vote', { can: 'chat.use', sees: { poll: readablePoll }, body: voteRule },
 *       ({ member, poll, body }) => write(() => vote(poll, member, body)));
 */
import { createHash } from 'node:crypto';
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { z } from 'zod';
import { apiPath } from '#shared/api-path.ts';
import { applyRule } from '#shared/rules/form.ts';
import type { ApiKeyAccess } from '#shared/vocabulary/apps.ts';
import type { Permission } from '#shared/vocabulary/membership.ts';
import { inEnglish } from '#shared/words.ts';
import { type Account, accountOfToken, type Member, memberOf, signedOut } from './accounts.ts';
import { API_KEY_PREFIX, holderOfKey, refuseOtherWords } from './api-keys.ts';
import { isLocked } from './database.ts';
import { liveNow, namingChange } from './live-events.ts';
import { isNoRoom } from './no-room.ts';
import { forbidden, Refusal } from './refusal.ts';
import { readJson } from './requests/bodies.ts';
import { holderOfSideSession, SIDE_SESSION_PREFIX, type SideSession } from './side-sessions.ts';
import { nextTurn } from './turns.ts';

/** Smaller ones fit into a few packets anyway, and are not worth compressing. */
export const LARGE_ANSWER = 8 * 1024;
/** From here on another thread compresses it. Handing over a smaller one takes longer than the work itself. */
const HUGE_ANSWER = 128 * 1024;

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** The `:name` segments of a path. */
export type PathValues<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? { [Key in Name]: string } & PathValues<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? { [Key in Name]: string }
    : unknown;

/** What a request has to bring. */
export type Rules<Body, Query, Headers> = {
  body?: z.ZodType<Body>;
  /** How long the body may be, where that is more than usual. */
  maxBytes?: number;
  query?: z.ZodType<Query>;
  /** By their lower-case names. */
  headers?: z.ZodType<Headers>;
};

/** What it brought, once the rules were met. */
export type Input<Body, Query, Headers> = { body: Body; query: Query; headers: Headers; request: Request };

/**
 * Makes of one value in a path what the handler needs: the record of which it is the id, if the person may reach that.
 * Otherwise it throws a `Refusal`. `records.ts` has the usual one; `String` and `Number` are for what is no id.
 */
export type Finder<Found, Who = Member> = (value: string, who: Who, path: Record<string, string>) => Found;

// oxlint-disable-next-line typescript/no-explicit-any -- each finder tells what it finds
type Finders<Path extends string, Who> = { [Name in keyof PathValues<Path>]: Finder<any, Who> };

/** A route with an id in its path that does not say who may reach it is an error already for the compiler. */
type Declared<Path extends string> = keyof PathValues<Path> extends never ? unknown : { sees: object };

/** Changes tell who may make them, in so many words where it is everyone. */
type Permitted<Does extends Method> = Does extends 'GET'
  ? Pick<Access, 'can'>
  : Required<Pick<Access, 'can'>>;

type Given<Sees, Body, Query, Headers> = {
  [Name in keyof Sees]: Sees[Name] extends Finder<infer Found, never> ? Found : never;
} & Input<Body, Query, Headers>;

/** What a route asks of the person. */
type Access = {
  can?: Permission | 'everyone';
  guests?: boolean;
  /** Also scripts with a key of the API get here: with any key, or only with one that may change things. */
  key?: ApiKeyAccess;
  /** So do phones with a session of this kind for another organization. */
  side?: SideSession;
  sees?: Record<string, Finder<unknown, never>>;
};

/** `apartFrom`: what is new in each answer and makes it no other one, such as the time. */
type Answered = { apartFrom?: string };

export type Route = {
  method: Method;
  path: string;
  /** Missing where anyone at all is answered. */
  access?: Access;
  answer: (request: Request, path: Record<string, string>) => Promise<Response>;
};

/**
 * A route for people at work in an organization. Guests, who see only the channels they were invited to, are
 * kept out unless it says `guests: true`.
 */
export function route<
  Does extends Method,
  const Path extends string,
  Sees extends Finders<Path, Member>,
  Body,
  Query,
  Headers,
>(
  method: Does,
  path: Path,
  needs: Permitted<Does> &
    Pick<Access, 'guests' | 'key' | 'side'> & { sees?: Sees } & Declared<Path> &
    Rules<Body, Query, Headers> &
    Answered,
  handle: (given: Given<Sees, Body, Query, Headers> & { member: Member }) => unknown,
): Route {
  const { can = 'everyone', guests = false }: Access = needs;
  const admit = (account: Account): Member => {
    const member = atWork(account);
    if (member.guest && !guests) throw forbidden();
    if (can !== 'everyone' && !member.permissions.includes(can)) throw forbidden();
    return member;
  };
  return apiRoute(method, path, needs, admit, (member, given: Given<Sees, Body, Query, Headers>) =>
    handle({ ...given, member }),
  );
}

/** The person in the organization of their session, as far as it lets them in. */
export function atWork(account: Account): Member {
  const member = memberOf(account);
  if (!member) throw new Refusal(403, 'no_organization', 'Choose an organization first.');
  if (!member.authenticatorMissing) return member;
  throw new Refusal(401, 'mfa_required', 'Confirm this sign-in with your authenticator app first.');
}

/** A route for everyone who is signed in, with or without an organization. */
export function accountRoute<
  const Path extends string,
  Sees extends Finders<Path, Account>,
  Body,
  Query,
  Headers,
>(
  method: Method,
  path: Path,
  needs: Pick<Access, 'key' | 'side'> & { sees?: Sees } & Declared<Path> &
    Rules<Body, Query, Headers> &
    Answered,
  handle: (given: Given<Sees, Body, Query, Headers> & { account: Account }) => unknown,
): Route {
  const admit = (account: Account) => account;
  return apiRoute(
    method,
    path,
    { ...needs, guests: true },
    admit,
    (account, given: Given<Sees, Body, Query, Headers>) => handle({ ...given, account }),
  );
}

/** A route for anyone at all. Its path is the whole path, since these stand outside of `/api/v1`. */
export function openRoute<const Path extends string>(
  method: Method,
  path: Path,
  handle: (request: Request, path: PathValues<Path>) => unknown,
): Route {
  return {
    method,
    path,
    answer: (request, values) => answering(() => handle(request, values as PathValues<Path>)),
  };
}

export const SESSION_COOKIE = 'varno_session';
/** Of a frame in another website's page, which gets no other cookie. */
export const FRAME_COOKIE = 'varno_frame_session';

/** Apps send their token themselves, browsers in a cookie. */
export function bearerToken(request: Request): string | undefined {
  return /^Bearer (\S+)$/i.exec(request.headers.get('authorization') ?? '')?.[1];
}

export function sessionToken(request: Request): string | undefined {
  return bearerToken(request) ?? cookieValue(request, SESSION_COOKIE) ?? cookieValue(request, FRAME_COOKIE);
}

export function cookieValue(request: Request, name: string): string | undefined {
  return new RegExp(`(?:^|; *)${name}=([^;]+)`).exec(request.headers.get('cookie') ?? '')?.[1];
}

function signedIn(request: Request, side?: SideSession): Account {
  const token = sessionToken(request) ?? '';
  const isSide = token.startsWith(SIDE_SESSION_PREFIX);
  const account = isSide ? holderOfSideSession(token, side) : accountOfToken(token);
  if (!account) throw signedOut();
  return account;
}

/** Who asks with a key of the API; nothing for requests without one. */
function keyHolder(request: Request, reach: ApiKeyAccess | undefined): Account | undefined {
  const token = bearerToken(request);
  return token?.startsWith(API_KEY_PREFIX) ? holderOfKey(token, reach) : undefined;
}

/** Other sites cannot add this header, so a request that carries it comes from our own pages. */
export function refuseOtherSites(request: Request): void {
  if (request.headers.get('x-ketto-request') !== '1') {
    throw forbidden('This request did not come from Halvo Varno.');
  }
}

/**
 * Somebody else has signed in, or another organization was chosen, in another window of the browser. Until a page has noticed,
 * it asks for whom it shows: nothing may happen in the other one's name.
 */
function refuseStalePage(request: Request, who: unknown): void {
  const shown = request.headers.get('x-varno-member');
  const { membershipId = shown } = who as Partial<Member>;
  if (!shown || membershipId === shown) return;
  // In an app the page follows the token that it got with another organization. A 401 would end its session.
  const isApp = bearerToken(request) !== undefined;
  if (isApp && request.method === 'GET') return;
  throw new Refusal(isApp ? 409 : 401, 'other_member', 'Somebody else is at work in this browser by now.');
}

function apiRoute<Who, Handed>(
  method: Method,
  path: string,
  needs: Access & Rules<unknown, unknown, unknown> & Answered,
  admit: (account: Account) => Who,
  handle: (who: Who, given: Handed) => unknown,
): Route {
  const { sees = {}, apartFrom, key, side, ...rules } = needs;
  const answer = (request: Request, values: Record<string, string>) =>
    answering(async () => {
      await nextTurn();
      const holder = keyHolder(request, key);
      // No browser adds a key by itself.
      if (!holder && method !== 'GET') refuseOtherSites(request);
      const who = admit(holder ?? signedIn(request, side));
      refuseStalePage(request, who);
      const body = rules.body && (await readJson(request, rules.maxBytes));
      const place = liveNow();
      // Nothing is awaited from here to the handler, so what a person may reach now they may still reach there.
      const found = Object.entries(values).map(([name, value]) => [
        name,
        sees[name]?.(value, who as never, values),
      ]);
      const input = inputOf(request, rules, body);
      const noteWords = holder && refuseOtherWords(holder, new URL(request.url).pathname, input.body);
      const answer = await handle(who, { ...Object.fromEntries(found), ...input } as Handed);
      noteWords?.();
      return method === 'GET' ? unlessKnown(request, answer, place, apartFrom) : answer;
    });
  const named = (request: Request, values: Record<string, string>) =>
    namingChange(request.headers.get('x-varno-change'), () => answer(request, values));
  return { method, path: apiPath(path), access: needs, answer: named };
}

/** Pages read most things again and again. An answer that they have already is not sent another time. */
async function unlessKnown(
  request: Request,
  answer: unknown,
  place: string,
  apartFrom?: string,
): Promise<unknown> {
  if (answer === undefined || answer instanceof Response) return answer;
  const text = JSON.stringify(answer);
  // Once and for all: whatever looks at a long text makes bytes of it.
  const bytes = Buffer.from(text);
  // Left out as it stands there: writing or joining a long answer anew takes longer than all else here.
  const apart = apartFrom ? memberText(answer as Record<string, unknown>, apartFrom) : '';
  const start = bytes.indexOf(apart);
  const told = createHash('sha1')
    .update(bytes.subarray(0, start))
    .update(bytes.subarray(start + Buffer.byteLength(apart)));
  const etag = `"${told.digest('base64url')}"`;
  const headers = { etag, 'cache-control': 'no-store', 'x-varno-place': place };
  // What goes out compressed is marked as weak.
  const isKnown = request.headers.get('if-none-match')?.replace(/^W\//, '') === etag;
  if (isKnown) return new Response(null, { status: 304, headers });
  if (bytes.length < LARGE_ANSWER) return jsonAnswer(text, headers);
  if (!request.headers.get('accept-encoding')?.includes('gzip')) return jsonAnswer(bytes, headers);
  // In one go: as a stream, as all other answers are compressed, it keeps the server busy for several times as long.
  const packed = { ...headers, etag: `W/${etag}`, 'content-encoding': 'gzip', vary: 'accept-encoding' };
  return jsonAnswer(bytes.length < HUGE_ANSWER ? gzipSync(bytes) : await compressed(bytes), packed);
}

const compressed = promisify(gzip);

const memberText = (record: Record<string, unknown>, name: string): string =>
  JSON.stringify({ [name]: record[name] }).slice(1, -1);

/** With its length, by which it is known whether compressing it is worth the time. */
function jsonAnswer(text: string | Uint8Array<ArrayBuffer>, headers: Record<string, string> = {}): Response {
  const length = String(Buffer.byteLength(text));
  return new Response(text, {
    headers: { 'content-type': 'application/json', 'content-length': length, ...headers },
  });
}

const NO_ROOM =
  'There is no room left on the disk of Halvo Varno, so this was not saved. Try again once there is some.';
/** No refusal: pages try again by themselves what they keep for people. */
const HELD = "That didn't go through. Try again in a moment.";

async function answering(handle: () => unknown): Promise<Response> {
  try {
    const answer = await handle();
    if (answer instanceof Response) return answer;
    return answer === undefined ? new Response(null, { status: 204 }) : jsonAnswer(JSON.stringify(answer));
  } catch (error) {
    if (error instanceof Refusal) return refused(error);
    console.error(error);
    if (isNoRoom(error)) return refused(new Refusal(507, 'no_room', NO_ROOM));
    if (isLocked(error)) return refused(new Refusal(503, 'held', HELD));
    return refused(new Refusal(500, 'internal', inEnglish('Something went wrong.')));
  }
}

function refused({ status, code, message, paths }: Refusal): Response {
  const details = paths.map((path) => ({ path }));
  return Response.json({ error: { code, message, details } }, { status });
}

export function checked<Value>(rule: z.ZodType<Value> | undefined, value: unknown): Value {
  if (!rule) return undefined as Value;
  const result = applyRule(rule, value);
  if (result.ok) return result.value;
  const paths = result.failures.map(({ path }) => path);
  throw new Refusal(422, 'invalid', result.failures[0]?.message ?? inEnglish('That is not valid.'), paths);
}

/** `body`: as it was read. */
export const inputOf = <Body, Query, Headers>(
  request: Request,
  rules: Rules<Body, Query, Headers>,
  body: unknown,
): Input<Body, Query, Headers> => ({
  body: checked(rules.body, body),
  query: checked(rules.query, rules.query && Object.fromEntries(new URL(request.url).searchParams)),
  headers: checked(rules.headers, rules.headers && Object.fromEntries(request.headers)),
  request,
});
