/**
 * Routes of a place that has keys of its own, such as an open board under `/api/j/{key}`. A key takes the place of the
 * session there, so these routes serve whoever has one. `personOf` tells who that is, or throws a `Refusal`.
 */
import { readJson } from './requests/bodies.ts';
import {
  type Input,
  inputOf,
  openRoute,
  type PathValues,
  type Route,
  type Rules,
  refuseOtherSites,
} from './routes.ts';
import { nextTurn } from './turns.ts';

export const keyedRoutes =
  <Person>(root: `/api/${string}`, personOf: (key: string) => Person) =>
  <const Path extends string, Body, Query, Headers>(
    method: Route['method'],
    path: Path,
    rules: Rules<Body, Query, Headers>,
    handle: (input: Input<Body, Query, Headers> & { person: Person; path: PathValues<Path> }) => unknown,
  ): Route => {
    const answer = async (request: Request, values: { key: string } & PathValues<Path>) => {
      await nextTurn();
      if (method !== 'GET') refuseOtherSites(request);
      // Strangers are not listened to.
      personOf(values.key);
      const body = rules.body && (await readJson(request, rules.maxBytes));
      // Nothing is awaited from here to the handler, so whoever has the key now still has it there.
      return handle({ person: personOf(values.key), path: values, ...inputOf(request, rules, body) });
    };
    return openRoute(method, `${root}/:key${path}`, answer as never);
  };
