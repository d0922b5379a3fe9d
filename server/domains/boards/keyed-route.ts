import type { z } from 'zod';
import { readJson } from '#server/core/requests/bodies.ts';
import { checked, openRoute, type PathValues, type Route, refuseOtherSites } from '#server/core/routes.ts';
import { nextTurn } from '#server/core/turns.ts';
import { type OnBoard, personOfKey } from './people.ts';

/**
 * A route of an open board, under `/api/j/{key}`. Its key takes the place of the session, so that the same pages serve
 * members, visitors and screens on a wall.
 */
export function keyedRoute<const Path extends string, Body, Query, Headers>(
  method: Route['method'],
  path: Path,
  rules: {
    body?: z.ZodType<Body>;
    maxBytes?: number;
    query?: z.ZodType<Query>;
    headers?: z.ZodType<Headers>;
  },
  handle: (input: {
    person: OnBoard;
    path: PathValues<Path>;
    body: Body;
    query: Query;
    headers: Headers;
    request: Request;
  }) => unknown,
): Route {
  const answer = async (request: Request, values: { key: string } & PathValues<Path>) => {
    await nextTurn();
    if (method !== 'GET') refuseOtherSites(request);
    // Strangers are not listened to.
    personOfKey(values.key);
    const body = rules.body && (await readJson(request, rules.maxBytes));
    // Nothing is awaited from here to the handler, so whoever is on the board now is still on it there.
    return handle({
      person: personOfKey(values.key),
      path: values,
      body: checked(rules.body, body),
      query: checked(rules.query, rules.query && Object.fromEntries(new URL(request.url).searchParams)),
      headers: checked(rules.headers, rules.headers && Object.fromEntries(request.headers)),
      request,
    });
  };
  return openRoute(method, `/api/j/:key${path}`, answer as never);
}
