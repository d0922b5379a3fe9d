/**
 * Requests of people without an account. Anybody can send any number of them, so they come after the team's, and each
 * network address has a limit of its own: one for everybody would let a single stranger close the door to all others.
 *
 *     const startLimit = limitOfNetwork({ most: 20, withinMs: 600_000, message: 'Too many chats …' });
 *     strangerRoute('POST', '/api/lc/w/:widget/chats', { body: startRule }, ({ request, path, body }) => {
 *       startLimit(request);
 *       …
 */
import { type Limit, limitOfEach } from './limits.ts';
import { readJson } from './requests/bodies.ts';
import { callerAddress, networkOf } from './requests/callers.ts';
import {
  type Input,
  inputOf,
  openRoute,
  type PathValues,
  type Route,
  type Rules,
  refuseOtherSites,
} from './routes.ts';
import { strangersTurn } from './turns.ts';

/** Counts what comes from each network, one each time or `amount`, and throws once it is too much. */
export function limitOfNetwork(limit: Limit): (request: Request, amount?: number) => void {
  const ofNetwork = limitOfEach(limit);
  return (request, amount) => ofNetwork(networkOf(callerAddress(request) ?? ''), amount);
}

/** A school or an office with many people behind one address stays below it. */
const ofAll = limitOfNetwork({
  most: 400,
  withinMs: 10_000,
  message: 'Too many requests come from your network. Wait a moment.',
});

/** The longest message of a visitor takes a quarter of it. */
const MOST_BYTES = 64 * 1024;

/** Like `openRoute`, with its limit, its turn and checked input. Whoever it serves, the handler finds out itself. */
export function strangerRoute<const Path extends string, Body, Query, Headers>(
  method: Route['method'],
  path: Path,
  rules: Rules<Body, Query, Headers>,
  handle: (given: Input<Body, Query, Headers> & { path: PathValues<Path> }) => unknown,
): Route {
  return openRoute(method, path, async (request, values) => {
    ofAll(request);
    await strangersTurn();
    if (method !== 'GET') refuseOtherSites(request);
    const body = rules.body && (await readJson(request, rules.maxBytes ?? MOST_BYTES));
    return handle({ path: values, ...inputOf(request, rules, body) });
  });
}
