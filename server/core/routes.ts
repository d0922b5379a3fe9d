/**
 * How an area answers requests. Each route names its method, its path under `/api/v1`, the rules its input must
 * meet and the permission it needs; the handler gets checked values and returns plain data (or a `Response`).
 */
import { createHash } from 'node:crypto';
import type { z } from 'zod';
import { applyRule } from '#shared/rules/form.ts';
import type { Permission } from '#shared/vocabulary/membership.ts';
import { type Account, accountOfToken, type Member, memberOf } from './accounts.ts';
import { readJson } from './bodies.ts';
import { forbidden, Refusal } from './refusal.ts';
import { nextTurn } from './turns.ts';

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** The `:name` segments of a path. */
export type PathValues<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? { [Key in Name]: string } & PathValues<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? { [Key in Name]: string }
    : unknown;

type Rules<Body, Query, Headers> = {
  body?: z.ZodType<Body>;
  /** How long the body may be, where that is more than usual. */
  maxBytes?: number;
  query?: z.ZodType<Query>;
  /** By their lower-case names. */
  headers?: z.ZodType<Headers>;
};

type Input<Path extends string, Body, Query, Headers> = {
  path: PathValues<Path>;
  body: Body;
  query: Query;
  headers: Headers;
  request: Request;
};

export type Route = {
  method: Method;
  path: string;
  answer: (request: Request, path: Record<string, string>) => Promise<Response>;
};

/**
 * A route for people at work in an organization. Guests, who see only the channels they were invited to, are
 * kept out unless it says `guests: true`; the handler then decides what they may reach.
 */
export function route<const Path extends string, Body, Query, Headers>(
  method: Method,
  path: Path,
  needs: Rules<Body, Query, Headers> & { can?: Permission; guests?: boolean },
  handle: (input: Input<Path, Body, Query, Headers> & { member: Member }) => unknown,
): Route {
  const admit = (account: Account): Member => {
    const member = memberOf(account);
    if (!member) throw new Refusal(403, 'no_organization', 'Choose an organization first.');
    if (member.authenticatorMissing) {
      throw new Refusal(401, 'mfa_required', 'Confirm this sign-in with your authenticator app first.');
    }
    if (member.guest && !needs.guests) throw forbidden();
    if (needs.can && !member.permissions.includes(needs.can)) throw forbidden();
    return member;
  };
  return apiRoute(method, path, needs, admit, (member, input) => handle({ ...input, member }));
}

/** A route for everyone who is signed in, with or without an organization. */
export function accountRoute<const Path extends string, Body, Query, Headers>(
  method: Method,
  path: Path,
  rules: Rules<Body, Query, Headers>,
  handle: (input: Input<Path, Body, Query, Headers> & { account: Account }) => unknown,
): Route {
  const admit = (account: Account) => account;
  return apiRoute(method, path, rules, admit, (account, input) => handle({ ...input, account }));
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

/** Apps send their token themselves, browsers in a cookie. */
export function bearerToken(request: Request): string | undefined {
  return /^Bearer (\S+)$/i.exec(request.headers.get('authorization') ?? '')?.[1];
}

export function sessionToken(request: Request): string | undefined {
  return bearerToken(request) ?? cookieValue(request, SESSION_COOKIE);
}

export function cookieValue(request: Request, name: string): string | undefined {
  return new RegExp(`(?:^|; *)${name}=([^;]+)`).exec(request.headers.get('cookie') ?? '')?.[1];
}

function signedIn(request: Request): Account {
  const token = sessionToken(request);
  const account = token && accountOfToken(token);
  if (!account) throw new Refusal(401, 'signed_out', 'You are signed out. Sign in again.');
  return account;
}

/** Other sites cannot add this header, so a request that carries it comes from our own pages. */
export function refuseOtherSites(request: Request): void {
  if (request.headers.get('x-ketto-request') !== '1') {
    throw forbidden('This request did not come from Halvo Varno.');
  }
}

function apiRoute<Path extends string, Body, Query, Headers, Who>(
  method: Method,
  path: Path,
  rules: Rules<Body, Query, Headers>,
  admit: (account: Account) => Who,
  handle: (who: Who, input: Input<Path, Body, Query, Headers>) => unknown,
): Route {
  const answer = (request: Request, values: Record<string, string>) =>
    answering(async () => {
      await nextTurn();
      if (method !== 'GET') refuseOtherSites(request);
      const who = admit(signedIn(request));
      const answer = await handle(who, {
        path: values as PathValues<Path>,
        body: checked(rules.body, rules.body && (await readJson(request, rules.maxBytes))),
        query: checked(rules.query, rules.query && Object.fromEntries(new URL(request.url).searchParams)),
        headers: checked(rules.headers, rules.headers && Object.fromEntries(request.headers)),
        request,
      });
      return method === 'GET' ? unlessKnown(request, answer) : answer;
    });
  return { method, path: `/api/v1${path}`, answer };
}

/** Pages read most things again and again. An answer that they have already is not sent another time. */
function unlessKnown(request: Request, answer: unknown): unknown {
  if (answer === undefined || answer instanceof Response) return answer;
  const text = JSON.stringify(answer);
  const etag = `"${createHash('sha1').update(text).digest('base64url')}"`;
  const headers = { etag, 'cache-control': 'no-store', 'content-type': 'application/json' };
  const isKnown = request.headers.get('if-none-match') === etag;
  return isKnown ? new Response(null, { status: 304, headers }) : new Response(text, { headers });
}

async function answering(handle: () => unknown): Promise<Response> {
  try {
    const answer = await handle();
    if (answer instanceof Response) return answer;
    return answer === undefined ? new Response(null, { status: 204 }) : Response.json(answer);
  } catch (error) {
    if (error instanceof Refusal) return refused(error);
    console.error(error);
    return refused(new Refusal(500, 'internal', 'Something went wrong.'));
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
  throw new Refusal(422, 'invalid', result.failures[0]?.message ?? 'That is not valid.', paths);
}
